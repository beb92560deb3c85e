#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "dalcs/DataAccess.h"
#include "es/EsConstants.h"
#include "localserver/Server.h"
#include "runtime/net/ServerConnection.h"

// Runs the loop until the condition is true, without advancing the game's clock. Returns false if
// the condition doesn't become true in time.
bool until(const std::function<bool()>& condition);

std::string contentAddress(const localserver::Server& server);

inline int errorOf(const ServerObject& reply) {
  return reply.getInteger(EsConstants::ACTION_ERROR, 0);
}

// Rejects the next request of this kind with this error code. Without a kind, rejects the next
// request to which the client expects a reply.
void refuseNext(localserver::Server& server, const DALCAction& request, int error);
void refuseNext(localserver::Server& server, int error);
// Handles the next request of this kind, but closes the connection instead of replying.
void dropNextReply(localserver::Server& server, const DALCAction& request);
// Sends a message to all players who are logged in.
void pushToAll(localserver::Server& server, const DALCAction& message,
               const localserver::Json& data = localserver::Json::object());

// Connects a player to a server in this process, without running the game. Stores all received
// messages, and stops the clock while it waits for the server.
class Client : public Object {
 public:
  explicit Client(localserver::Server& server);

  // Logs in and returns the server's reply.
  ServerObject logIn(const std::string& email, const std::string& password = "pets");
  // Logs in a resident, or any other player whose password is unknown.
  ServerObject logIn(localserver::Player& player);
  // Disconnects, and waits until the server has noticed it.
  void leave();
  // Waits until everything that the server has sent so far has arrived.
  void catchUp();

  // Sends a request, waits until the server has finished it, and returns the reply. Throws an
  // exception if the request is rejected.
  ServerObject ask(const DALCAction& request,
                   const localserver::Json& values = localserver::Json::object());
  // Sends a request that may be rejected. Returns the error code, or 0 if it succeeds.
  int errorFor(const DALCAction& request,
               const localserver::Json& values = localserver::Json::object());
  // Sends a request whose codes are only known as numbers. Returns the first message received
  // until the server has finished it, even if that is an error.
  ServerObject ask(int dalc, int action, ServerObject request = {});
  // Sends a BattleAction to the player's current battle. Returns the same as ask().
  ServerObject move(int action, ServerObject request = {});

  // Plays the battle automatically to its end. Returns true if the player has won.
  bool playOut();
  // Returns the player's mail from this sender, newest first.
  std::vector<ServerObject> lettersFrom(const std::string& sender);

  // Removes and returns the oldest unread message of this kind that contains these values. Lists in
  // the message may contain further elements.
  std::optional<localserver::Json> heard(
      const DALCAction& message, const localserver::Json& values = localserver::Json::object());
  // Does the same for codes that are only known as numbers. For messages of a battle, `dalc` is
  // ServerPlugin::BATTLE_PLUGIN, and `action` a BattleAction.
  std::optional<localserver::Json> heard(
      int dalc, int action, const localserver::Json& values = localserver::Json::object());

  Ref<ServerConnection> connection = make<ServerConnection>();
  bool connected = false, loggedIn = false, closed = false;
  ServerObject login;
  std::vector<ServerObject> messages;  // received since the last request or move
  std::vector<ServerObject> unread;    // messages that heard() hasn't returned yet

 private:
  void onMessage(const PluginMessageEvent& event);
  ServerObject firstAnswer();

  localserver::Server& server_;
  Room room_;
};
