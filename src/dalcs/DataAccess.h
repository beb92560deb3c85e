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

// A message from the server, either an answer or a push, as listeners receive it.
class DALCEvent : public Event {
 public:
  DALCEvent(Name type, const ServerObject& esob) : Event(type), esob(esob) {}
  DALCEvent(Name type, ServerObject&& esob) = delete;
  DALCEvent(const DALCEvent&) = delete;  // keep a copy of the message instead

  // Returns the error code, or 0 if the request succeeded.
  int error() const;

  const ServerObject& esob;  // the whole message
};

class DataAccess;

// A request that has just been sent, to be passed to ask(). Its answer can't arrive before the next
// iteration of the event loop.
struct Request {
  DataAccess* access;
  int answer;       // action code of the answer
  unsigned number;  // local id, not sent to the server
};

// A kind of message: the id of its data-access class, its action code, and the event that is
// dispatched for it, if any.
struct DALCAction {
  constexpr DALCAction(int dalc, int code) : dalc(dalc), code(code) {}
  constexpr DALCAction(int dalc, int code, Name event) : dalc(dalc), code(code), event(event) {}

  // Explicit, so that listeners are always registered for the action and not just for its name.
  constexpr explicit operator Name() const { return event.value(); }

  int dalc;
  int code;
  std::optional<Name> event;
};

// The connection between a feature and the server.
class DataAccess : public Dispatcher {
 public:
  // `first` is called with each message before any listeners.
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

  // Returns the class with this id, or null.
  static DataAccess* find(int id);

  // Sends a complete request. Tests can replace this function.
  static inline void (*transport)(const ServerObject& request) = ServerPlugin::send;

  // Adds the action code and the id of the class to the request and sends it.
  Request send(const DALCAction& action, ServerObject request, const DALCAction& answer);
  void parse(const ServerObject& message);

 private:
  void learn(const DALCAction& action) {
    if (action.event) events_.insert_or_assign(action.code, *action.event);
  }

  const int id_;
  void (*const first_)(int action, const ServerObject& message);
  std::map<int, Name> events_;  // by action code
};

// Base class of the data-access classes. Declare one like this:
//
//   class PetDALC : public DALC<PetDALC, ServerPlugin::PET_DALC> {
//    public:
//     static constexpr Action SAVE_SKIN{6, "SAVE_SKIN"}, TRAIN{14, "TRAIN"};
//     static inline DataAccess access{CLASS_ID};
//
//     static constexpr Sender<PetData> doTraining{TRAIN, EsConstants::PET_UID};
//     static constexpr Sender<PetData, int> doSaveSkin{SAVE_SKIN, EsConstants::PET_UID,
//                                                      EsConstants::PET_SKIN};
//   };
//   using PetDALCEvent = PetDALC;
//
// and use it like this:
//
//   PetDALC::on(PetDALCEvent::TRAIN, this, &PetWindow::onTrain);
//   ask(PetDALC::doTraining(pet), this, &PetWindow::onTrained);
template <class T, int id>
class DALC {
 public:
  static constexpr int CLASS_ID = id;

  // An action of this class.
  struct Action : DALCAction {
    constexpr Action(int code) : DALCAction(CLASS_ID, code) {}
    constexpr Action(int code, Name event) : DALCAction(CLASS_ID, code, event) {}
  };

  // These functions work like those of Dispatcher. The event is an action or the name of a local
  // event.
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

  // Dispatches a local event, which doesn't come from the server.
  static void raise(const auto& event, const ServerObject& esob = {}) {
    T::access.dispatch(DALCEvent(Name(event), esob));
  }
  // Handles a message as if the server had sent it.
  static void parse(const ServerObject& message) { T::access.parse(message); }

 protected:
  static Request send(const DALCAction& action, ServerObject request = {}) {
    return send(action, std::move(request), action);
  }
  // Used for the few requests whose answer has another action code.
  static Request send(const DALCAction& action, ServerObject request, const DALCAction& answer) {
    return T::access.send(action, std::move(request), answer);
  }

  // A request that contains only its arguments. Construct it with the action and the key of each
  // argument.
  template <class... V>
  class Sender {
   public:
    template <class... K>
    constexpr Sender(const DALCAction& action, K... keys) : action_(action), keys_{keys...} {
      static_assert(sizeof...(K) == sizeof...(V));
    }

    Request operator()(const V&... values) const {
      ServerObject request;
      // Write each value under the key with the same index.
      [[maybe_unused]] auto key = keys_.begin();
      (put(request, *key++, values), ...);
      return send(action_, std::move(request));
    }

   private:
    DALCAction action_;
    std::array<std::string_view, sizeof...(V)> keys_;
  };

 private:
  // Writes a record as its id, or -1 if it is null. Writes a record without an id as an object.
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
    else if constexpr (std::is_pointer_v<V>) {
      if (value)
        put(to, key, *value);
      else
        put(to, key, -1);
    } else if constexpr (requires { value.uid(); })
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

// Options for ask(). The handlers can take a DALCEvent& parameter.
struct AskOptions {
  // Shows the loading window until the answer arrives. The session ends if there is no answer
  // within a minute.
  bool loading = true;
  // Keeps the loading window open after a success, so that the handler or a push can close it.
  bool keepLoading = false;
  // Returns true if a message is the answer. Only needed if other messages have the same action
  // code. Not called for errors.
  std::function<bool(const ServerObject&)> accepts{};
  // Updates the player's record after a success. Called before the handler, even if the owner no
  // longer exists.
  std::optional<Handler> apply{};
  // Shows the standard dialog after an error. If this is false, `failed` has to inform the player.
  bool showError = true;
  // Called after an error.
  std::optional<Handler> failed{};
};

// Waits for the answer to a request, and then calls the handler. After an error, shows a message
// instead. If the owner no longer exists, only `apply` is called.
void ask(Request request, const Object* owner, Handler handler, AskOptions options = {});
template <class C, class B, class... E>
void ask(Request request, C* owner, void (B::*method)(E...), AskOptions options = {}) {
  ask(request, static_cast<const Object*>(owner), Handler(owner, method), std::move(options));
}

// Functions of the user interface, set by Droskans::create().
struct AskHooks {
  std::function<void(bool shown)> loading = [](bool) {};
  // `awaited` is true if the player saw the loading window.
  std::function<void(int code, bool awaited)> showErrorCode = [](int, bool) {};
};
AskHooks& askHooks();

// Called when the connection has closed, because there won't be any more answers.
void forgetRequests();
