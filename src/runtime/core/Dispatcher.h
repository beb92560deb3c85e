#pragma once

#include <array>
#include <cstring>
#include <functional>
#include <memory>
#include <type_traits>
#include <vector>

#include "runtime/core/Name.h"
#include "runtime/core/Object.h"

class Dispatcher;

class Event {
 public:
  explicit Event(Name type, bool bubbles = false) : type(type), bubbles(bubbles) {}
  virtual ~Event() = default;

  // Stops the event from bubbling to the object's parents. The object's other listeners still run.
  void stop() { stopped_ = true; }

  Name type;
  bool bubbles;
  Dispatcher* target = nullptr;   // the object that dispatched the event
  Dispatcher* current = nullptr;  // the object whose listeners are running

 private:
  friend class Dispatcher;
  bool stopped_ = false;
};

// An event handler. It wraps a member function or any other callable that takes either the event or
// no argument.
class Handler {
 public:
  template <class C, class B, class... E>
  requires std::derived_from<C, B> Handler(C* owner, void (B::*method)(E...)) {
    // Keep the pointer's bytes for sameMethod(), because pointers of different types can't be
    // compared.
    static_assert(sizeof(method) <= sizeof(method_));
    std::memcpy(method_.data(), &method, sizeof(method));

    call_ = [owner, method](Event& event) {
      if constexpr (sizeof...(E) == 0)
        (owner->*method)();
      else
        (owner->*method)(as<E>(event)...);
    };
  }

  template <class F>
  requires(!std::is_same_v<std::decay_t<F>, Handler>) Handler(F callable) {
    if constexpr (std::is_invocable_v<F>)
      call_ = [callable = std::move(callable)](Event&) mutable { callable(); };
    else
      call_ = typed(std::move(callable), &F::operator());
  }

  // Returns a copy of this handler that calls `first` before it runs.
  Handler after(void (*first)()) const {
    Handler both = *this;
    both.call_ = [first, call = call_](Event& event) {
      first();
      call(event);
    };
    return both;
  }

  void operator()(Event& event) const { call_(event); }
  // True if both handlers wrap the same member function.
  bool sameMethod(const Handler& other) const {
    const bool hasMethod = method_ != Method{};
    return hasMethod && method_ == other.method_;
  }

 private:
  using Method = std::array<char, 2 * sizeof(void*)>;

  // Wraps a callable whose parameter has the type E.
  template <class F, class R, class E>
  static std::function<void(Event&)> typed(F callable, R (F::*)(E) const) {
    return [callable = std::move(callable)](Event& event) { callable(as<E>(event)); };
  }

  template <class E>
  static E as(Event& event) {
    if constexpr (std::is_same_v<E, Event&>)
      return event;
    else
      return dynamic_cast<E>(event);
  }

  std::function<void(Event&)> call_;
  Method method_{};  // only zeros if the handler doesn't wrap a member function
};

// Dispatches events to its listeners in the order in which they were added. A listener added during
// an event doesn't receive that event, and a removed listener is skipped. If a listener throws, the
// others still run. Listeners are removed when their owner is destroyed.
class Dispatcher : public Object {
 public:
  // Has no effect if this member function is already registered for the type.
  template <class C, class B, class... E>
  void on(Name type, C* owner, void (B::*method)(E...)) {
    addListener(type, owner, Handler(owner, method), Calls::EVERY_TIME);
  }
  void on(Name type, const Object* owner, Handler handler) {
    addListener(type, owner, std::move(handler), Calls::EVERY_TIME);
  }
  template <class C, class B, class... E>
  void once(Name type, C* owner, void (B::*method)(E...)) {
    addListener(type, owner, Handler(owner, method), Calls::ONCE);
  }
  void once(Name type, const Object* owner, Handler handler) {
    addListener(type, owner, std::move(handler), Calls::ONCE);
  }

  template <class C, class B, class... E>
  void off(Name type, C* owner, void (B::*method)(E...)) {
    Handler handler(owner, method);
    removeListener(type, owner, &handler);
  }
  // Removes all of the owner's listeners for this type.
  void off(Name type, const Object* owner) { removeListener(type, owner, nullptr); }

  bool has(Name type) const;

  void dispatch(Event& event);
  void dispatch(Event&& event) { dispatch(event); }
  void dispatch(Name type) {
    if (has(type)) dispatch(Event(type));
  }

 protected:
  // Returns the next object that a bubbling event reaches, or null.
  virtual Dispatcher* eventParent() const { return nullptr; }

 private:
  enum class Calls { EVERY_TIME, ONCE };

  struct Listener {
    Name type;
    Bond owner;
    Handler handler;
    Calls calls;
    bool removed = false;

    bool active() const { return !removed && owner.alive(); }
  };

  void addListener(Name type, const Object* owner, Handler handler, Calls calls);
  // Removes all of the owner's listeners for this type if `handler` is null.
  void removeListener(Name type, const Object* owner, const Handler* handler);
  void runListeners(Event& event);
  void forgetEnded();

  std::vector<std::unique_ptr<Listener>> listeners_;
  int running_ = 0;  // number of events that are being dispatched
};
