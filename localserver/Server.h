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

// Thrown to reject a request. The player sees the message for the error code.
struct Refusal {
  int code;
};

// An action code. Converts implicitly from the constants of the client, such as PetDALC::TRAIN.
struct Action {
  Action(int code) : code(code) {}
  Action(const auto& named) requires requires { named.event; } : code(named.code) {
  }

  int code;
};

// Handles one kind of request. `answer` returns the fields of the reply, or nullptr to send no
// reply. For an empty reply, return Json::object(), because `{}` means nullptr.
//
// If `answer` throws, all its changes to players and shelves are undone. If it returns ACTION_ERROR
// instead, they are saved. To reply with a different action code, include ACTION_TYPE.
struct Answer {
  enum Access { PLAYER, ANYONE };  // ANYONE includes clients that aren't logged in

  int dalc;
  Action action;
  Json (*answer)(Session& session, const ServerObject& request);
  Access access = PLAYER;
};
using Answers = Table<Answer>;
const Answer* findAnswer(int dalc, int action);  // null if not found

// Callbacks that a feature can register. They run within Server::change() or a request.
struct Hook {
  // Called when the server starts, after the starting accounts and residents have been created. Use
  // claimFirstTime() for one-time setup.
  void (*start)(Server& server) = nullptr;
  void (*eachSecond)(Server& server) = nullptr;
  // Called every second for each player who is logged in. An error for one player doesn't affect
  // the others.
  void (*eachSecondFor)(Server& server, Player& player) = nullptr;
  // Adds computed values to the record that players receive when they log in.
  void (*record)(Server& server, Player& player, Json& record) = nullptr;
  // Adds fields to the profile that other players see.
  void (*profile)(Server& server, const Player& player, Json& profile) = nullptr;
  void (*entered)(Server& server, Player& player) = nullptr;  // called after the player logs in
  void (*left)(Server& server, Player& player) = nullptr;     // called after the session ends
  int order = 0;                                              // hooks with a lower number run first
};
using Hooks = Table<Hook>;

// Returns true only for the first call with this name in the lifetime of a database. Use it for
// one-time setup.
bool claimFirstTime(Server& server, const std::string& name);

// Sends an unsolicited message to the player, if they are logged in. During a request, the message
// is sent after the reply.
void push(const Player& player, int dalc, Action action, const Json& data = Json::object());

// Makes a request on behalf of a player, as if their client had sent it. The player needn't be
// logged in. Returns the reply, or throws a Refusal. Call it only within Server::change() or a
// request.
Json actAs(Server& server, Player& player, int dalc, Action action,
           const Json& request = Json::object());

// A group of players who exchange messages, such as the players in a battle. The room exists until
// the last player leaves.
class GameRoom : public Object {
 public:
  GameRoom();
  void enter(Session& session);
  // Called when the player's game confirms that it has entered the room.
  virtual void arrive(Session&) {}
  // Handles a message that a player has sent to the room.
  virtual void play(Session& session, const ServerObject& message) = 0;
  virtual void onLeft(Session& session) = 0;  // called while session.player is still set

  const int zone = 1, id;
  std::vector<Session*> sessions;

 protected:
  // Sends a message on behalf of the plugin that runs the room.
  void send(Session& session, const Json& message) const;

 private:
  std::vector<std::string> userNames() const;
};

// One connected client.
class Session : public Object {
 public:
  Session(Server& server, asio::ip::tcp::socket socket);
  Session(Server& server, Player& player);  // for actAs(), without a connection

  // Sends an unsolicited message. During a request, the message is sent after the reply.
  void push(int dalc, Action action, const Json& data = Json::object());
  Json enterGame(Player& player);  // returns the record for the reply
  void leaveGame();
  void close();
  void leaveRoom();

  Server& server;
  Player* player = nullptr;  // null until the player logs in
  Ref<GameRoom> room;        // null outside of battles
  bool staff = false;        // true if logged in as staff
  // Time when the player joined the queue for live battles. Entering any battle clears it.
  std::optional<double> queuedAt;

 private:
  friend class GameRoom;
  friend class Server;
  friend Json actAs(Server&, Player&, int, Action, const Json&);

  void onMessage(const ServerObject& message);
  void handle(const ServerObject& message);
  void handleInRoom(int operation, const ServerObject& message);
  void logIn(const ServerObject& message);
  void forget(Player& leaving);
  void request(const ServerObject& request);
  void rejectIfPlanned(int dalc, int action);
  void delayNextGuess();
  Json answer(int dalc, int action, const ServerObject& request);
  void send(const std::string& plugin, ServerObject data, const GameRoom* room = nullptr);

  Ref<MessageSocket> socket_;
  bool connected_ = false;  // true after a successful logIn()
  int wrongPasswords_ = 0;
};

// The game server, with its content host and web services.
class Server : public Object {
 public:
  explicit Server(Settings settings);
  ~Server() override;

  int gamePort() const { return acceptor_.local_endpoint().port(); }
  ContentHost& content() { return content_; }
  int contentPort() const { return content_.port(); }

  // Runs a script command, such as "drop". Returns "ok" or an error message. See Switch.
  std::string control(const std::string& line);

  // Runs `work` and saves its changes to players and shelves, or undoes them if it throws. Timers
  // must call this. Requests and battle moves already run within a change. A nested call becomes
  // part of the outer change.
  void change(const std::function<void()>& work);
  // Calls `repair` if the current change is undone. Use it to undo anything that isn't stored in
  // players or shelves.
  void onRollback(std::function<void()> repair);

  // Reads a file of data/accounts, such as the description of a starting account.
  Json readAccountFile(const std::string& name) const;
  void addAccount(const std::string& file);  // does nothing if the account exists

  const Settings settings;
  StaticData data;
  Accounts accounts;
  WebServices web{*this};
  std::vector<Ref<Session>> sessions;
  bool battlesEnabled = true;
  bool residentsAwake = settings.residentsAwake;
  bool silent = false;  // true to ignore all requests
  bool open = false;    // true to accept other users of this machine and reject platform logins
  std::vector<std::string> startingLogins;  // the command "open" changes their passwords
  struct PlannedRefusal {
    int code = 0, dalc = 0, action = 0;  // dalc 0 means any request
  } refusal;
  // The next request with this DALC and action closes the connection instead of getting a reply.
  std::pair<int, int> cutAfter;

 private:
  friend class Session;

  void accept();
  void onAccepted(const asio::error_code& error, asio::ip::tcp::socket socket);
  void dismissStranger();
  void completePlayers();
  void reportDiskError(const std::string& reason);
  void runEach(void (*Hook::*hook)(Server&));
  void runEachForPlayers();
  void doChore(const std::string& name, const std::function<void()>& chore);
  void settle();
  int attempt(const std::function<void()>& work);  // returns the error code or 0
  void sendPushes();

  asio::ip::tcp::acceptor acceptor_;
  ContentHost content_;
  bool answering_ = false;  // true while pushes have to wait for the reply
  std::vector<std::pair<Ref<Session>, ServerObject>> pushes_;
  std::vector<std::function<void()>> repairs_;
  double diskErrorReported_ = -INFINITY;  // time of the last report
};

}  // namespace localserver
