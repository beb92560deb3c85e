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

  // The object's remaining listeners still run, its parents do not hear the event.
  void stop() { stopped_ = true; }

  Name type;
  bool bubbles;
  Dispatcher* target = nullptr;   // where it happened
  Dispatcher* current = nullptr;  // whose listeners run now

 private:
  friend class Dispatcher;
  bool stopped_ = false;
};

// What runs when an event arrives: a member function of its owner or any callable. It takes the
// event as the type it expects, or nothing.
class Handler {
 public:
  template <class C, class B, class... E>
  requires std::derived_from<C, B> Handler(C* owner, void (B::*method)(E...)) {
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

  // Calls something else first, and still counts as the same method.
  Handler after(void (*first)()) const {
    Handler both = *this;
    both.call_ = [first, call = call_](Event& event) { first(), call(event); };
    return both;
  }

  void operator()(Event& event) const { call_(event); }
  bool sameMethod(const Handler& other) const {
    return method_ != Method{} && method_ == other.method_;
  }

 private:
  using Method = std::array<char, 2 * sizeof(void*)>;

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
  Method method_{};
};

// Whatever raises events. Listeners run in the order in which they were added; one added to it
// while it raises an event does not hear that, one removed meanwhile is skipped, and an error in
// one does not keep the others from running. A listener ends with its owner.
class Dispatcher : public Object {
 public:
  // The same member function of the same owner counts once for each type.
  template <class C, class B, class... E>
  void on(Name type, C* owner, void (B::*method)(E...)) {
    addListener(type, owner, Handler(owner, method), false);
  }
  void on(Name type, const Object* owner, Handler handler) {
    addListener(type, owner, std::move(handler), false);
  }
  template <class C, class B, class... E>
  void once(Name type, C* owner, void (B::*method)(E...)) {
    addListener(type, owner, Handler(owner, method), true);
  }
  void once(Name type, const Object* owner, Handler handler) {
    addListener(type, owner, std::move(handler), true);
  }

  template <class C, class B, class... E>
  void off(Name type, C* owner, void (B::*method)(E...)) {
    Handler handler(owner, method);
    removeListener(type, owner, &handler);
  }
  // Every listener of this owner for the type.
  void off(Name type, const Object* owner) { removeListener(type, owner, nullptr); }

  bool has(Name type) const;

  void dispatch(Event& event);
  void dispatch(Event&& event) { dispatch(event); }
  void dispatch(Name type) {
    if (has(type)) dispatch(Event(type));
  }

 protected:
  // Where a bubbling event goes next.
  virtual Dispatcher* eventParent() const { return nullptr; }

 private:
  struct Listener {
    Name type;
    Bond owner;
    Handler handler;
    bool once;
    bool removed = false;
  };

  void addListener(Name type, const Object* owner, Handler handler, bool once);
  void removeListener(Name type, const Object* owner, const Handler* handler);
  void runListeners(Event& event);
  void forgetEnded();

  std::vector<std::unique_ptr<Listener>> listeners_;
  int running_ = 0;
};
