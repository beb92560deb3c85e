#pragma once

#include <map>
#include <string>
#include <utility>
#include <vector>

#include "runtime/core/Dispatcher.h"
#include "runtime/net/ServerObject.h"

namespace event {
inline constexpr Name connectionResponse{"connectionResponse"}, loginResponse{"loginResponse"},
    connectionClosed{"connectionClosed"}, pluginMessage{"pluginMessage"};
}  // namespace event

class ConnectionResponseEvent : public Event {
 public:
  explicit ConnectionResponseEvent(bool successful)
      : Event(event::connectionResponse), successful(successful) {}
  bool successful;
};

class LoginResponseEvent : public Event {
 public:
  LoginResponseEvent(bool successful, ServerObject esob)
      : Event(event::loginResponse), successful(successful), esob(std::move(esob)) {}
  bool successful;
  const ServerObject esob;
};

class PluginMessageEvent : public Event {
 public:
  PluginMessageEvent(const std::string& plugin, bool roomLevel, ServerObject parameters)
      : Event(event::pluginMessage),
        plugin(plugin),
        roomLevel(roomLevel),
        parameters(std::move(parameters)) {}
  const std::string& plugin;  // the server plugin that sent the message
  bool roomLevel;             // true if the plugin belongs to a room
  const ServerObject parameters;
};

// A room on the server that this client has entered.
struct Room {
  int zoneId = 0;
  int id = 0;
  std::vector<std::string> users;
};

class MessageSocket;
class WebRequest;
struct WebReply;

// A connection to a multiplayer server, whose plugins answer requests. close() dispatches
// connectionClosed immediately. All other events are dispatched by the loop.
class ServerConnection : public Dispatcher {
 public:
  ServerConnection();
  ~ServerConnection() override;

  // Reads the address of the game server from a settings file and connects to it. The file's root
  // element has the attributes "host" and "port". A previous connection is dropped without an
  // event.
  void connect(const std::string& settingsAddress);
  bool connected() const { return connected_; }
  void close();
  // True while connecting, and until the server has finished handling all messages.
  bool busy() const;
  // The number of messages sent on this connection, and how many of them the server has handled.
  // Messages are handled in order.
  int sent() const { return sent_; }
  int handled() const { return handled_; }

  void login(const std::string& userName, const ServerObject& variables);
  void sendToPlugin(const std::string& plugin, const ServerObject& parameters);
  void sendToRoom(const Room& room, const std::string& plugin, const ServerObject& parameters);
  void leaveRoom(int zoneId, int id);
  // Returns null if this client isn't in the room.
  const Room* room(int zoneId, int id) const;

 private:
  void onSettings(const WebReply& reply);
  void openSocket(const std::string& host, int port, bool secure);
  void onOpened();
  void onMessage(const ServerObject& message);
  void enterRoom(const ServerObject& message);
  void onClosed();
  void reportOutcome();
  void send(const ServerObject& message);
  void forget();

  Ref<WebRequest> settings_;
  Ref<MessageSocket> socket_;
  bool connected_ = false;
  int sent_ = 0, handled_ = 0;
  std::map<std::pair<int, int>, Room> rooms_;  // by the ids of their zone and room
};
