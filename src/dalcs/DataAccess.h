#pragma once

#include <array>
#include <functional>
#include <initializer_list>
#include <map>
#include <optional>
#include <string_view>
#include <vector>

#include "es/ServerObject.h"
#include "plugins/ServerPlugin.h"
#include "runtime/core/Dispatcher.h"

// A reply or a push of the server, as the listeners of a data-access class get it.
class DALCEvent : public Event {
 public:
  DALCEvent(Name type, const ServerObject& esob) : Event(type), esob(esob) {}
  DALCEvent(Name type, ServerObject&& esob) = delete;
  DALCEvent(const DALCEvent&) = delete;  // keep a copy of the message instead

  // The code of a refusal; 0 for anything else.
  int error() const;

  const ServerObject& esob;  // the whole message
};

class DataAccess;

// A request that was just sent, for ask(). The answer never comes before the next turn of the loop.
struct Request {
  DataAccess* access;
  int answer;       // the action code under which the server answers
  unsigned number;  // tells it from the others; it is not sent
};

// One action of a data-access class: its code, and what a message with that code raises, if
// anything. Listeners name the action itself.
struct DALCAction {
  constexpr DALCAction(int code) : code(code) {}
  constexpr DALCAction(int code, Name event) : code(code), event(event) {}

  // By the name alone, nobody would know which messages raise it.
  constexpr explicit operator Name() const { return event.value(); }

  int code;
  std::optional<Name> event;
};

// One feature's way to the server. It knows the events of the actions that were sent or listened
// to.
class DataAccess : public Dispatcher {
 public:
  // `first` sees each message before all listeners, also when there are none.
  explicit DataAccess(int id, void (*first)(int action, const ServerObject& message) = nullptr);

  template <class... A>
  void on(const DALCAction& action, A&&... listener) {
    learn(action);
    Dispatcher::on(Name(action), std::forward<A>(listener)...);
  }
  template <class... A>
  void once(const DALCAction& action, A&&... listener) {
    learn(action);
    Dispatcher::once(Name(action), std::forward<A>(listener)...);
  }
  using Dispatcher::on, Dispatcher::once;

  // The class with this id, or none.
  static DataAccess* find(int id);

  // What takes the finished requests; tests put their own here.
  static inline void (*transport)(const ServerObject& request) = ServerPlugin::send;

  // Adds the action code and the class's id.
  Request send(const DALCAction& action, ServerObject request, const DALCAction& answer);
  void parse(const ServerObject& message);

 private:
  void learn(const DALCAction& action) {
    if (action.event) events_.insert_or_assign(action.code, *action.event);
  }

  const int id_;
  void (*const first_)(int action, const ServerObject& message);
  std::map<int, Name> events_;  // by the codes of their actions
};

// The static face of a data-access class. One is declared like this:
//
//   class PetDALC : public DALC<PetDALC> {
//    public:
//     static constexpr DALCAction SAVE_SKIN{6, "SAVE_SKIN"}, TRAIN{14, "TRAIN"};
//     static inline DataAccess access{ServerPlugin::PET_DALC};
//
//     static constexpr Sender<PetData> doTraining{TRAIN, EsConstants::PET_UID};
//     static constexpr Sender<PetData, int> doSaveSkin{SAVE_SKIN, EsConstants::PET_UID,
//                                                      EsConstants::PET_SKIN};
//   };
//   using PetDALCEvent = PetDALC;
//
// and used like this:
//
//   PetDALC::on(PetDALCEvent::TRAIN, this, &PetWindow::onTrain);
//   ask(PetDALC::doTraining(pet), this, &PetWindow::onTrained);
template <class T>
class DALC {
 public:
  // As the functions of Dispatcher, for an action or for an event that no server sends.
  template <class... A>
  static void on(const auto& event, A&&... listener) {
    T::access.on(event, std::forward<A>(listener)...);
  }
  template <class... A>
  static void once(const auto& event, A&&... listener) {
    T::access.once(event, std::forward<A>(listener)...);
  }
  template <class... A>
  static void off(const auto& event, A&&... listener) {
    T::access.off(Name(event), std::forward<A>(listener)...);
  }

  // Raises a local event that no server sent.
  static void raise(const auto& event, const ServerObject& esob = {}) {
    T::access.dispatch(DALCEvent(Name(event), esob));
  }
  // Takes a message as if the server had sent it.
  static void parse(const ServerObject& message) { T::access.parse(message); }

 protected:
  static Request send(const DALCAction& action, ServerObject request = {}) {
    return send(action, std::move(request), action);
  }
  // For the few requests that are answered under another action code.
  static Request send(const DALCAction& action, ServerObject request, const DALCAction& answer) {
    return T::access.send(action, std::move(request), answer);
  }

  // A request that only carries its arguments: the action, then the key of each argument.
  template <class... V>
  class Sender {
   public:
    template <class... K>
    constexpr Sender(const DALCAction& action, K... keys) : action_(action), keys_{keys...} {
      static_assert(sizeof...(K) == sizeof...(V));
    }

    Request operator()(const V&... values) const {
      ServerObject request;
      [[maybe_unused]] auto key = keys_.begin();
      (put(request, *key++, values), ...);
      return send(action_, std::move(request));
    }

   private:
    DALCAction action_;
    std::array<std::string_view, sizeof...(V)> keys_;
  };

 private:
  // A record is written as its number (-1 for none), or else as an object of its own.
  template <class V>
  static void put(ServerObject& to, std::string_view key, const V& value) {
    if constexpr (std::is_same_v<V, int> || std::is_enum_v<V>)
      to.setInteger(key, value);
    else if constexpr (std::is_same_v<V, std::int64_t>)
      to.setLong(key, value);
    else if constexpr (std::is_same_v<V, double>)
      to.setNumber(key, value);
    else if constexpr (std::is_same_v<V, bool>)
      to.setBoolean(key, value);
    else if constexpr (std::is_same_v<V, std::string_view>)
      to.setString(key, value);
    else if constexpr (std::is_same_v<V, std::vector<int>>)
      to.setIntegers(key, value);
    else if constexpr (std::is_pointer_v<V>)
      value ? put(to, key, *value) : put(to, key, -1);
    else if constexpr (requires { value.uid(); })
      to.setInteger(key, value.uid());
    else if constexpr (requires { value.id(); })
      to.setInteger(key, value.id());
    else {
      ServerObject object;
      value.toEsObject(object);
      to.setObject(key, object);
    }
  }
};

// The handlers may take a DALCEvent&.
struct AskOptions {
  // Show the loading window until the answer is there. A minute without one ends the session.
  bool loading = true;
  // After a success the loading window stays: the handler fades it out, or a push follows.
  bool keepLoading = false;
  // Tells the answer from pushes and other answers under the same action. Refusals are not tested.
  std::function<bool(const ServerObject&)> accepts{};
  // What a success changes in the player's record. Runs before the handler, even without an owner.
  std::optional<Handler> apply{};
  // Show the standard dialog for a refusal. Without it, `failed` tells the player.
  bool showError = true;
  // Runs after a refusal.
  std::optional<Handler> failed{};
};

// Tells the answer to a request, if one comes: nothing is sent twice. The class's own listeners
// hear it first. An error is shown to the player; anything else goes to the handler, which may take
// a DALCEvent&. Nothing but `apply` runs once the owner is gone.
void ask(Request request, const Object* owner, Handler handler, AskOptions options = {});
template <class C, class B, class... E>
void ask(Request request, C* owner, void (B::*method)(E...), AskOptions options = {}) {
  ask(request, static_cast<const Object*>(owner), Handler(owner, method), std::move(options));
}

// Set by Droskans::create.
struct AskHooks {
  std::function<void(bool shown)> loading = [](bool) {};
  // `awaited`: the player saw that they had to wait.
  std::function<void(int code, bool awaited)> showErrorCode = [](int, bool) {};
};
AskHooks& askHooks();

// The connection is gone: no answer comes any more.
void forgetRequests();
