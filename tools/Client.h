#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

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

// Connects a player to a server in this process, without running the game. Stores all received
// messages, and stops the clock while it waits for the server.
class Client : public Object {
 public:
  explicit Client(localserver::Server& server);

  // Logs in and returns the server's reply.
  ServerObject enter(const std::string& email, const std::string& password = "pets");
  // Logs in a resident, or any other player whose password is unknown.
  ServerObject enter(localserver::Player& player);
  // Disconnects, and waits until the server has noticed it.
  void leave();
  // Waits until everything that the server has sent so far has arrived.
  void catchUp();

  // Sends a request and waits until the server has finished it. Returns the first message received
  // in the meantime.
  ServerObject ask(int dalc, int action, ServerObject request = {});
  // Sends a BattleAction to the player's current battle. Returns the same as ask().
  ServerObject move(int action, ServerObject request = {});

  // Plays the battle automatically to its end. Returns true if the player has won.
  bool playOut();
  // Returns the player's mail from this sender, newest first.
  std::vector<ServerObject> lettersFrom(const std::string& sender);

  // Removes and returns the oldest unread message of this kind that contains these values. Lists in
  // the message may contain further elements. For messages of a battle, `dalc` is
  // ServerPlugin::BATTLE_PLUGIN.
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
