#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "es/EsConstants.h"
#include "localserver/Server.h"
#include "runtime/net/ServerConnection.h"

// Turns the loop without letting time pass until the condition holds; false when it never does.
bool until(const std::function<bool()>& condition);

std::string contentAddress(const localserver::Server& server);

inline int errorOf(const ServerObject& reply) {
  return reply.getInteger(EsConstants::ACTION_ERROR, 0);
}

// A player without a game, who speaks to a server of this process over the wire and keeps what it
// hears: the client of the server's tests, and the other players of a script. No time passes while
// it waits for the server.
class Client : public Object {
 public:
  explicit Client(localserver::Server& server);

  // The log-in as a player makes it. Gives its reply.
  ServerObject enter(const std::string& email, const std::string& password = "pets");
  // The same for a resident, or for anybody else without the password.
  ServerObject enter(localserver::Player& player);
  // The connection ends, and the server has noticed.
  void leave();
  // All that the server has sent so far has arrived.
  void catchUp();

  // Sends a request and gives the first message that came before the server was done with it.
  ServerObject ask(int dalc, int action, ServerObject request = {});
  // The same for a BattleAction, in the room of the battle that it was last called into.
  ServerObject move(int action, ServerObject request = {});

  // Lets the computer play the battle that has begun; gives whether it was won.
  bool playOut();
  // What lies in the player's mailbox from that sender, the newest first.
  std::vector<ServerObject> lettersFrom(const std::string& sender);

  // The oldest message of that class and action that holds all of these keys and values; of a list
  // it need only hold the elements that are named. Each is found once. The actions of a battle have
  // the class ServerPlugin::BATTLE_PLUGIN.
  std::optional<localserver::Json> heard(
      int dalc, int action, const localserver::Json& values = localserver::Json::object());

  Ref<ServerConnection> connection = make<ServerConnection>();
  bool connected = false, loggedIn = false, closed = false;
  ServerObject login;
  std::vector<ServerObject> messages;  // since the last request or move
  std::vector<ServerObject> unread;    // all that heard() has not found yet

 private:
  void onMessage(const PluginMessageEvent& event);
  ServerObject firstAnswer();

  localserver::Server& server_;
  Room room_;
};
