/*
 * Plays the part of a game client for scripts and tests that hold the local server as an object.
 * The constructor connects and logs in the connection, then logIn() picks a player, and ask() and
 * move() send requests and wait for the answer. Waiting means running until(), which steps the
 * loop and the network. onMessage() files what arrives twice: in `messages` for the request that
 * is being answered, and in `unread`, where heard() finds it later.
 */
#include "tools/Client.h"

#include <algorithm>

#include "dalcs/MailDALC.h"
#include "es/BattleAction.h"
#include "plugins/ServerPlugin.h"
#include "runtime/net/Hash.h"

using namespace EsConstants;
using localserver::Json;

namespace {

constexpr int LOG_IN = 2;

// Throws when time runs out, so code after a call can rely on the condition.
void await(const std::function<bool()>& condition) {
  if (!until(condition)) throw std::runtime_error("the server does not answer");
}

// Declared early because contains() and the two functions below call each other for nested values.
bool contains(const Json& whole, const Json& part);

// True if the list contains all wanted elements, in any order. An empty list only matches another.
bool listContains(const Json& list, const Json& wantedElements) {
  // Without this line, an empty wanted list would match every list, because all_of() is true for
  // no elements.
  if (wantedElements.empty()) return list.empty();
  // Extra elements are allowed, and one element may satisfy several wanted ones: [1, 1] matches
  // [1, 2].
  return std::ranges::all_of(wantedElements, [&](const Json& wanted) {
    return std::ranges::any_of(list, [&](const Json& each) { return contains(each, wanted); });
  });
}

// True if the object contains all wanted values. A wanted null means that the key must be missing.
bool objectContains(const Json& object, const Json& wantedValues) {
  // A missing key is read as null, which is why a wanted null matches it. Keys that aren't wanted
  // are ignored: {"a": 1} matches {"a": 1, "b": 2}.
  for (const auto& [key, wanted] : wantedValues.items())
    if (!contains(object.value(key, Json()), wanted)) return false;
  return true;
}

bool contains(const Json& whole, const Json& part) {
  if (part.is_array() && whole.is_array()) return listContains(whole, part);
  if (part.is_object() && whole.is_object()) return objectContains(whole, part);
  // Plain values, and values of different kinds, must be equal.
  return whole == part;
}

// Returns the actions in a message from a battle, which can contain one or several. Adds the
// DALC_ID by which heard() finds them, because the server doesn't send one.
std::vector<ServerObject> battleActionsIn(const ServerObject& message) {
  // A message without a list is itself the only action.
  std::vector<ServerObject> actions{message};
  if (message.has(MESSAGE_LIST)) actions = message.getObjects(MESSAGE_LIST);
  for (ServerObject& action : actions) action.setInteger(DALC_ID, ServerPlugin::BATTLE_PLUGIN);
  return actions;
}

}  // namespace

bool until(const std::function<bool()>& condition) {
  // The loop is stepped before each test, so the condition sees what has just been delivered.
  // Gives up after 5000 rounds and returns false instead of throwing.
  for (int i = 0; i < 5000; ++i) {
    Loop::step(0);
    if (condition()) return true;
    Network::wait(1);
  }
  return false;
}

std::string contentAddress(const localserver::Server& server) {
  return "http://127.0.0.1:" + std::to_string(server.contentPort()) + "/";
}

void refuseNext(localserver::Server& server, const DALCAction& request, int error) {
  // Assigns the whole refusal, so it replaces one that is still pending.
  server.refusal = {.code = error, .dalc = request.dalc, .action = request.code};
}

void refuseNext(localserver::Server& server, int error) { server.refusal = {.code = error}; }

void dropNextReply(localserver::Server& server, const DALCAction& request) {
  server.cutAfter = {request.dalc, request.code};
}

void pushToAll(localserver::Server& server, const DALCAction& message, const Json& data) {
  // Use a copy, because a session disappears from the list if its connection has dropped.
  const std::vector<Ref<localserver::Session>> sessions = server.sessions;
  // Skips connections on which no player has logged in yet.
  for (const Ref<localserver::Session>& session : sessions)
    if (session->player) session->push(message.dalc, message, data);
}

// The handlers are registered before connect(), so that no response is missed. This login concerns
// only the connection. A player is logged in afterwards by logIn().
Client::Client(localserver::Server& server) : server_(server) {
  connection->on(event::connectionResponse, this,
                 [this](ConnectionResponseEvent& event) { connected = event.successful; });
  connection->on(event::loginResponse, this, [this](LoginResponseEvent& event) {
    loggedIn = event.successful;
    login = event.esob;
  });
  connection->on(event::connectionClosed, this, [this] { closed = true; });
  connection->on(event::pluginMessage, this,
                 [this](PluginMessageEvent& event) { onMessage(event); });
  connection->connect(contentAddress(server) + "ServerWeb.xml?v=1");
  await([&] { return connected; });
  connection->login("Login", ServerObject());
  await([&] { return loggedIn; });
}

ServerObject Client::logIn(const std::string& email, const std::string& password) {
  // A rejected log-in doesn't throw here. The caller gets the reply with the error.
  return ask(ServerPlugin::CHARACTER_DALC, LOG_IN,
             ServerObject()
                 .setString(CHARACTER_EMAIL, email)
                 .setString(CHARACTER_PASSWORD, md5(password + server_.settings.hashSalt)));
}

ServerObject Client::logIn(localserver::Player& player) {
  const std::string email = "script" + std::to_string(player.id) + "@local.test";
  // Gives the player a known account, derived from the id, so that any player can be logged in
  // without the real password. The default password of logIn() must be the one hashed here, with
  // the salt appended in the same way.
  server_.accounts.link(email, md5("pets" + server_.settings.hashSalt), player);
  return logIn(email);
}

void Client::leave() {
  if (closed) return;
  // Counted before closing, because the wait below ends when the server has dropped a session.
  const std::size_t before = server_.sessions.size();
  connection->close();
  await([&] { return server_.sessions.size() < before; });
}

// Waits for an answer to a harmless request. What the server sent before that answer has then been
// received too.
void Client::catchUp() {
  connection->leaveRoom(0, 0);  // the room doesn't exist, but the server confirms the request
  await([&] { return !connection->busy(); });
}

ServerObject Client::ask(const DALCAction& request, const Json& values) {
  const ServerObject reply = ask(request.dalc, request.code, localserver::toServerObject(values));
  // An error of 0 means success. Use errorFor() instead if a rejection is expected.
  if (const int error = errorOf(reply))
    throw std::runtime_error("the server rejects " + values.dump() + " with error " +
                             std::to_string(error));
  return reply;
}

int Client::errorFor(const DALCAction& request, const Json& values) {
  return errorOf(ask(request.dalc, request.code, localserver::toServerObject(values)));
}

ServerObject Client::ask(int dalc, int action, ServerObject request) {
  connection->sendToPlugin(std::string(EsPlugins::SERVER_PLUGIN),
                           request.setInteger(DALC_ID, dalc).setInteger(ACTION_TYPE, action));
  return firstAnswer();
}

ServerObject Client::move(int action, ServerObject request) {
  // onMessage() sets the room when the server announces a battle.
  if (!room_.id) throw std::runtime_error("this player is not in a battle");
  connection->sendToRoom(room_, std::string(EsPlugins::BATTLE_PLUGIN),
                         request.setInteger(ACTION_TYPE, action));
  return firstAnswer();
}

// Returns true if the player has won.
bool Client::playOut() {
  constexpr int maxMoves = 2000;
  for (int i = 0; i < maxMoves; ++i) {
    // Looks for the end before each move, so that no move is sent to a battle that is over.
    if (const auto end = heard(ServerPlugin::BATTLE_PLUGIN, BattleAction::COMPLETE)) {
      const int winner = end->at(BATTLE_PLAYER_INDEX);
      return winner == 0;  // the enemies have index 1
    }
    // The server offers to revive the team if it has lost.
    const bool fallen = heard(ServerPlugin::BATTLE_PLUGIN, BattleAction::REVIVE).has_value();
    // heard() removes the offer, so the team concedes once per offer. The loop then continues
    // until the end of the battle is announced.
    move(fallen ? BattleAction::CONCEDE : BattleAction::AUTO_PLAY);
  }
  throw std::runtime_error("the battle does not end");
}

std::vector<ServerObject> Client::lettersFrom(const std::string& sender) {
  catchUp();
  auto letters =
      ask(ServerPlugin::MAIL_DALC, MailDALC::GET_MESSAGES.code).getObjects(MESSAGES_LIST);
  std::erase_if(letters, [&](const ServerObject& letter) {
    return letter.getString(MESSAGE_SENDER_NAME) != sender;
  });
  return letters;
}

ServerObject Client::firstAnswer() {
  // Forgets older messages, so that the first one left belongs to this request. Call this directly
  // after sending, before the loop runs again, or the answer itself would be dropped. `unread`
  // keeps its messages.
  messages.clear();
  await([&] { return !connection->busy(); });
  // The object is empty if the request finished without a message.
  return messages.empty() ? ServerObject() : messages.front();
}

void Client::onMessage(const PluginMessageEvent& event) {
  const ServerObject& message = event.parameters;
  messages.push_back(message);

  // Both ids are needed to address the room in move().
  const bool announcesBattle = message.has(ROOM_ID) && message.has(ROOM_ZONE_ID);
  if (announcesBattle) room_ = {message.getInteger(ROOM_ZONE_ID), message.getInteger(ROOM_ID), {}};

  const bool isFromBattle = event.roomLevel;
  if (isFromBattle) {
    // Stores the actions one by one, so that heard() can find and remove each of them separately.
    for (const ServerObject& action : battleActionsIn(message)) unread.push_back(action);
  } else {
    unread.push_back(message);
  }
}

std::optional<Json> Client::heard(const DALCAction& message, const Json& values) {
  return heard(message.dalc, message.code, values);
}

// Marks the message as read by removing it, so that each message is returned only once.
std::optional<Json> Client::heard(int dalc, int action, const Json& values) {
  // Takes the oldest match among the messages that have already arrived, and doesn't wait for new
  // ones. A missing id counts as 0.
  const auto found = std::ranges::find_if(unread, [&](const ServerObject& message) {
    const bool isSameKind =
        message.getInteger(DALC_ID, 0) == dalc && message.getInteger(ACTION_TYPE, 0) == action;
    return isSameKind && contains(message.json(), values);
  });
  if (found == unread.end()) return {};

  // Copied first, because erase() invalidates `found`.
  const Json message = found->json();
  unread.erase(found);
  return message;
}
