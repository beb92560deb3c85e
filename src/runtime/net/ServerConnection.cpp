/*
 * Connects to a server in two steps: it downloads an XML file that names the host and port, then
 * opens a socket to them. The socket's events come back to handlers here, which update the
 * connection's state and dispatch events to the program. Every outgoing message passes through
 * send(), which counts it, and each DONE from the server counts one as handled. forget() returns
 * everything to the unconnected state, and connecting, closing, failing and destruction all go
 * through it.
 */
#include "runtime/net/ServerConnection.h"

#include <pugixml.hpp>

#include "runtime/net/InterceptEvents.h"
#include "runtime/net/MessageSocket.h"
#include "runtime/net/Protocol.h"
#include "runtime/net/WebRequest.h"

using namespace Protocol;

static constexpr std::size_t MAX_FRAME = 32 * 1024 * 1024;

ServerConnection::ServerConnection() = default;
// Pending network handlers can keep the socket alive longer than this object, whose address its
// events capture. Closing the socket stops those events.
ServerConnection::~ServerConnection() { forget(); }

void ServerConnection::connect(const std::string& settingsAddress) {
  forget();

  const auto onReply = [this](const WebReply& reply) { onSettings(reply); };
  // The request must be secure. Otherwise, an attacker could replace the server's address in this
  // file and receive the passwords.
  settings_ = WebRequest::get(settingsAddress, this, onReply, {.secure = true, .service = true});
}

void ServerConnection::onSettings(const WebReply& reply) {
  settings_ = nullptr;
  pugi::xml_document document;
  // The result of parsing isn't needed: a missing element or attribute gives an empty host or port
  // 0, which the check below rejects.
  document.load_buffer(reply.body.data(), reply.body.size());
  const pugi::xml_node server = document.document_element();
  const std::string host = server.attribute("host").value();
  const int port = server.attribute("port").as_int();

  const bool validPort = port >= 1 && port <= 65535;
  if (!reply.ok() || host.empty() || !validPort) return reportOutcome();

  // Passwords are sent over this connection, so only connections within this machine may be
  // unencrypted.
  const bool secure = !isThisMachine(host) || server.attribute("secure").as_bool();
  // The attribute only matters on this machine: another host is encrypted even with
  // secure="false".
  openSocket(host, port, secure);
}

void ServerConnection::openSocket(const std::string& host, int port, bool secure) {
  MessageSocket::Events events{.opened = [this] { onOpened(); },
                               .message = [this](const ServerObject& object) { onMessage(object); },
                               .closed = [this] { onClosed(); }};
  // This must happen before the socket is made, because the socket can't change its events later.
  if (interceptEvents) events = interceptEvents(*this, events);

  socket_ = make<MessageSocket>(events, MAX_FRAME);
  if (secure)
    socket_->openEncrypted(host, port);
  else
    socket_->open(host, port);
}

void ServerConnection::onOpened() {
  // Set this first: the event reports it, and a handler that logs in at once would otherwise have
  // its message dropped by send().
  connected_ = true;
  reportOutcome();
}

// Reports whether connect() was successful.
void ServerConnection::reportOutcome() { dispatch(ConnectionResponseEvent(connected_)); }

// With 3 messages sent and 2 handled, this is still true. After a failed attempt both pointers are
// null and the counts are 0, so it is false.
bool ServerConnection::busy() const {
  const bool connecting = settings_ || (socket_ && !connected_);
  return connecting || handled_ < sent_;
}

void ServerConnection::forget() {
  if (settings_) settings_->cancel();
  if (socket_) socket_->close();
  settings_ = nullptr;
  socket_ = nullptr;
  connected_ = false;
  sent_ = handled_ = 0;
  rooms_.clear();
}

void ServerConnection::close() {
  // Read this before forget() clears it. The event comes last, so that its handlers find the old
  // connection gone and can connect again.
  const bool wasConnected = connected_;
  forget();
  if (wasConnected) dispatch(event::connectionClosed);
}

// A socket that closes before the greeting is a failed connect(), so it is reported as an
// unsuccessful response and not as connectionClosed.
void ServerConnection::onClosed() {
  if (connected_) {
    close();
  } else {
    forget();
    reportOutcome();
  }
}

// Without a connection the message is dropped, not queued. It isn't counted either, since no DONE
// would ever follow and busy() would stay true.
void ServerConnection::send(const ServerObject& message) {
  if (!connected_) return;
  ++sent_;
  socket_->send(message);
}

void ServerConnection::login(const std::string& userName, const ServerObject& variables) {
  send(ServerObject()
           .setInteger(OPERATION, LOGIN)
           .setString(USER, userName)
           .setObject(DATA, variables));
}

void ServerConnection::sendToPlugin(const std::string& plugin, const ServerObject& parameters) {
  send(ServerObject()
           .setInteger(OPERATION, PLUGIN)
           .setString(PLUGIN_NAME, plugin)
           .setObject(DATA, parameters));
}

void ServerConnection::sendToRoom(const Room& room, const std::string& plugin,
                                  const ServerObject& parameters) {
  send(ServerObject()
           .setInteger(OPERATION, PLUGIN)
           .setString(PLUGIN_NAME, plugin)
           .setInteger(ZONE, room.zoneId)
           .setInteger(ROOM, room.id)
           .setObject(DATA, parameters));
}

// The room stays in `rooms_` until the server answers with LEAVE.
void ServerConnection::leaveRoom(int zoneId, int id) {
  send(ServerObject().setInteger(OPERATION, LEAVE).setInteger(ZONE, zoneId).setInteger(ROOM, id));
}

// The pointer stays valid while other rooms are added, but not after this room is left or the
// connection is forgotten.
const Room* ServerConnection::room(int zoneId, int id) const {
  const auto room = rooms_.find({zoneId, id});
  return room == rooms_.end() ? nullptr : &room->second;
}

void ServerConnection::onMessage(const ServerObject& message) {
  switch (message.getInteger(OPERATION)) {
    case LOGIN:
      dispatch(LoginResponseEvent(message.getBoolean(SUCCESS), message.getObject(DATA)));
      break;
    case PLUGIN: {
      const bool roomLevel = message.has(ROOM);
      // The event only refers to the plugin's name, so a handler that needs it after the dispatch
      // must copy it.
      dispatch(
          PluginMessageEvent(message.getString(PLUGIN_NAME), roomLevel, message.getObject(DATA)));
      break;
    }
    case ROOM_IN:
      enterRoom(message);
      break;
    case LEAVE:
      rooms_.erase({message.getInteger(ZONE), message.getInteger(ROOM)});
      break;
    case DONE:
      ++handled_;
      break;
  }
}

// Remembers a room that the server has put this client into, and confirms it.
void ServerConnection::enterRoom(const ServerObject& message) {
  const Room room{message.getInteger(ZONE), message.getInteger(ROOM), message.getStrings(USERS)};
  // Entering the same room again replaces its list of users.
  rooms_[{room.zoneId, room.id}] = room;

  send(ServerObject()
           .setInteger(OPERATION, ROOM_IN)
           .setInteger(ZONE, room.zoneId)
           .setInteger(ROOM, room.id));
}
