#pragma once

#include <asio/ip/tcp.hpp>
#include <cmath>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "localserver/Accounts.h"
#include "localserver/ContentHost.h"
#include "localserver/Settings.h"
#include "localserver/StaticData.h"
#include "localserver/Table.h"
#include "localserver/WebServices.h"
#include "runtime/net/MessageSocket.h"

namespace localserver {

class Server;
class Session;

// A request that is refused. The player sees the text of the error code.
struct Refusal {
  int code;
};

// The code of an action, given by its name in the client's class: PetDALC::TRAIN.
struct Action {
  Action(int code) : code(code) {}
  Action(const auto& named) requires requires { named.event; } : code(named.code) {
  }

  int code;
};

// A request that the server answers. The function gets the player's session and the request and
// returns what the reply holds, or nullptr for no reply. `return {};` is nullptr, too: the player
// waits a minute for an answer. The function may throw a Refusal; then, as after any other
// exception, all its changes to players and shelves are taken back. A reply with ACTION_ERROR takes
// nothing back. One under another action code holds "act0" itself.
struct Answer {
  enum Access { PLAYER, ANYONE };  // ANYONE: also before the player's log-in

  int dalc;
  Action action;
  Json (*answer)(Session& session, const ServerObject& request);
  Access access = PLAYER;
};
using Answers = Table<Answer>;
const Answer* findAnswer(int dalc, int action);  // or none

// What a feature does besides answering. Each runs within Server::change(), or within the request
// that causes it.
struct Hook {
  // When the server starts, with all starting accounts and residents there. See claimFirstTime().
  void (*start)(Server& server) = nullptr;
  void (*eachSecond)(Server& server) = nullptr;
  // The same for each player who is logged in, so that what fails for one goes on for the others.
  void (*eachSecondFor)(Server& server, Player& player) = nullptr;
  // At a log-in: adds to its reply what is computed.
  void (*record)(Server& server, Player& player, Json& record) = nullptr;
  // Adds to what others see of a player.
  void (*profile)(Server& server, const Player& player, Json& profile) = nullptr;
  void (*entered)(Server& server, Player& player) = nullptr;  // has a session now
  void (*left)(Server& server, Player& player) = nullptr;     // has none any more
  int order = 0;                                              // the lower goes first
};
using Hooks = Table<Hook>;

// True once in the life of a database for each name: for what is set up once.
bool claimFirstTime(Server& server, const std::string& name);

// Sends a message that nobody asked for, if the player is logged in. During a request it follows
// the reply.
void push(const Player& player, int dalc, Action action, const Json& data = Json::object());

// Makes a request in the name of a player, logged in or not, under the rules that hold for a
// client. Gives the reply or throws the Refusal. Call it within Server::change() or a request.
Json actAs(Server& server, Player& player, int dalc, Action action,
           const Json& request = Json::object());

// A place on the server where some players hear what others don't: a battle runs in one. It lasts
// while somebody is in it.
class GameRoom : public Object {
 public:
  GameRoom();
  void enter(Session& session);
  // The player's game has heard that it is in here.
  virtual void arrive(Session&) {}
  // Takes what a player sends to the room.
  virtual void play(Session& session, const ServerObject& message) = 0;
  virtual void onLeft(Session& session) = 0;  // which still has its player

  const int zone = 1, id;
  std::vector<Session*> sessions;

 protected:
  // From the plugin that runs the room.
  void send(Session& session, const Json& message) const;

 private:
  std::vector<std::string> userNames() const;
};

// One connected client.
class Session : public Object {
 public:
  Session(Server& server, asio::ip::tcp::socket socket);
  Session(Server& server, Player& player);  // for actAs(): nobody hears it

  // Sends a message that nobody asked for. During a request it follows the reply.
  void push(int dalc, Action action, const Json& data = Json::object());
  Json enterGame(Player& player);  // gives the record for the reply
  void leaveGame();
  void close();
  void leaveRoom();

  Server& server;
  Player* player = nullptr;  // none before the player's log-in
  Ref<GameRoom> room;        // none outside battles
  bool staff = false;        // after the staff log-in
  std::optional<double>
      queuedAt;  // for a live battle; any battle takes the player out of the queue

 private:
  friend class GameRoom;
  friend class Server;
  friend Json actAs(Server&, Player&, int, Action, const Json&);

  void onMessage(const ServerObject& message);
  void handle(const ServerObject& message);
  void logIn(const ServerObject& message);
  void request(const ServerObject& request);
  Json answer(int dalc, int action, const ServerObject& request);
  void send(const std::string& plugin, ServerObject data, const GameRoom* room = nullptr);

  Ref<MessageSocket> socket_;
  bool connected_ = false;  // after the library's log-in
  int wrongPasswords_ = 0;
};

// The game server of one machine, with the host of its content.
class Server : public Object {
 public:
  explicit Server(Settings settings);
  ~Server() override;

  int gamePort() const { return acceptor_.local_endpoint().port(); }
  ContentHost& content() { return content_; }
  int contentPort() const { return content_.port(); }

  // Makes something go wrong, or happen. Takes a line, which begins with the name of one of the
  // Switches, and gives one back: "ok" or what is wrong.
  std::string control(const std::string& line);

  // Runs what changes players or shelves, and saves that or, after an exception, takes it back.
  // Answers and moves in rooms run like this by themselves; what a timer does has to ask for it.
  // Within another change it is part of that one.
  void change(const std::function<void()>& work);
  // For what the running change does outside the records: called after it has been taken back.
  void onRollback(std::function<void()> repair);

  // A file of data/accounts: who starts with what.
  Json readAccountFile(const std::string& name) const;
  void addAccount(const std::string& file);  // unless it is there

  const Settings settings;
  StaticData data;
  Accounts accounts;
  WebServices web{*this};
  std::vector<Ref<Session>> sessions;
  bool battlesEnabled = true;
  bool residentsAwake = settings.residentsAwake;
  bool silent = false;  // requests are taken, and nothing is answered
  bool onlyForItsUser = false;
  struct PlannedRefusal {
    int code = 0, dalc = 0, action = 0;  // dalc 0: whatever comes next
  } refusal;
  std::pair<int, int> cutAfter;  // class and action

 private:
  friend class Session;

  void accept();
  void dismissStranger();
  void completePlayers();
  void tellOfTrouble(const std::string& reason);
  void runEach(void (*Hook::*hook)(Server&));
  void runEachForPlayers();
  void doChore(const std::string& name, const std::function<void()>& chore);
  void settle();
  int attempt(const std::function<void()>& work);  // gives the error code
  void sendPushes();

  asio::ip::tcp::acceptor acceptor_;
  ContentHost content_;
  bool answering_ = false;  // pushes wait for the reply
  std::vector<std::pair<Ref<Session>, ServerObject>> pushes_;
  std::vector<std::function<void()>> repairs_;
  double toldOfTrouble_ = -INFINITY;  // when
};

}  // namespace localserver
