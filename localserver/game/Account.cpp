#include "dalcs/CharacterDALC.h"
#include "dalcs/FriendDALC.h"
#include "dalcs/GameDALC.h"
#include "dalcs/XmlDALC.h"
#include "es/EsConstants.h"
#include "localserver/Log.h"
#include "localserver/Switches.h"
#include "localserver/game/Payments.h"
#include "localserver/game/Record.h"
#include "model/error/ErrorCode.h"
#include "runtime/net/Hash.h"

namespace localserver {

using namespace EsConstants;

namespace {

// Logs the player in, and returns the reply. `player` is null if the login or password is wrong.
Json enter(Session& session, const ServerObject& request, Player* player) {
  if (!player) throw Refusal{ErrorCode::PASSWORD_OR_USERNAME_INCORRECT};

  player->state()["_platform"] = request.getInteger(USER_PLATFORM, -1);
  creditWebPayments(session.server, *player);
  return session.enterGame(*player);
}

Json logInByEmail(Session& session, const ServerObject& request) {
  const std::string& email = request.getString(CHARACTER_EMAIL);
  // Platform users have logins such as "7/rowan", and the token of a test user isn't secret.
  if (email.find('@') == email.npos) throw Refusal{ErrorCode::PASSWORD_OR_USERNAME_INCORRECT};

  Player* player = session.server.accounts.find(email, request.getString(CHARACTER_PASSWORD));
  return enter(session, request, player);
}

const Player& playerWithLogin(Server& server, const std::string& login) {
  const Player* player = server.accounts.withLogin(login);
  if (!player) throw std::runtime_error("the log-in " + login + " is missing or damaged");
  return *player;
}

// Sets up one of the test users in platformUsers.json. Does nothing for other users.
//
// The file contains either the login of an existing player, or the starting state of a new one.
void addPlatformUser(Server& server, const std::string& login, const std::string& token) {
  const Json user = server.readAccountFile("../platformUsers.json").value(login, Json());
  if (user.is_string()) server.accounts.link(login, token, playerWithLogin(server, user));
  if (user.is_object()) {
    const Json state = stateLike(server, user);
    server.accounts.create(login, token, [&](int id) { return newPlayer(server, id, state); });
  }
}

struct PlatformLogin {
  std::string name, token;
  Player* player;  // null for a new user
};

// Returns the user with this id on a platform. Sets up the test users when they first log in.
//
// There is no real platform to check the token, so the first token that a user sends becomes their
// password.
PlatformLogin identify(Session& session, int platform, const std::string& id,
                       const std::string& token) {
  // Reject platform logins on an open server, because anybody could create an account or take over
  // a test user.
  if (session.server.open) throw Refusal{ErrorCode::LOGIN_ERROR};
  constexpr std::size_t MAX_LENGTH = 200;
  if (id.size() > MAX_LENGTH) throw Refusal{ErrorCode::BAD_CLIENT_DATA};
  if (id.empty()) throw Refusal{ErrorCode::PASSWORD_OR_USERNAME_INCORRECT};

  const std::string name = std::to_string(platform) + "/" + id;
  Accounts& accounts = session.server.accounts;
  if (!accounts.exists(name)) addPlatformUser(session.server, name, token);

  const bool isNewUser = !accounts.exists(name);
  if (isNewUser) return {name, token, nullptr};

  Player* player = accounts.find(name, token);
  if (!player) throw Refusal{ErrorCode::PASSWORD_OR_USERNAME_INCORRECT};
  return {name, token, player};
}

PlatformLogin readUser(Session& session, const ServerObject& request) {
  return identify(session, request.getInteger(USER_PLATFORM), request.getString(USER_ID),
                  request.getString(USER_TOKEN));
}

PlatformLogin readLink(Session& session, const ServerObject& request) {
  return identify(session, request.getInteger(LINK_PLATFORM), request.getString(LINK_ID),
                  request.getString(LINK_TOKEN));
}

Json logInByPlatform(Session& session, const ServerObject& request) {
  Server& server = session.server;
  PlatformLogin user = readUser(session, request);
  if (!user.player)
    user.player = &server.accounts.create(user.name, user.token,
                                          [&](int id) { return newPlayer(server, id); });
  return enter(session, request, user.player);
}

// Describes a player, so that the user can choose between two.
Json describeChoice(const Player& player, int platform) {
  return {{CHARACTER_ID, player.id},
          {CHARACTER_NAME, player.state().at(CHARACTER_NAME)},
          {USER_PLATFORM, platform}};
}

// Links two logins to one player. If both already have a player, returns both players, so that the
// user can choose one. If neither has a player, there is nothing to link.
Json linkPlatform(Session& session, const ServerObject& request) {
  const PlatformLogin user = readUser(session, request), link = readLink(session, request);
  const bool mustChoose = user.player && link.player && user.player != link.player;
  if (mustChoose)
    return {{USER_DATA, describeChoice(*user.player, request.getInteger(USER_PLATFORM))},
            {LINK_DATA, describeChoice(*link.player, request.getInteger(LINK_PLATFORM))}};

  Accounts& accounts = session.server.accounts;
  if (link.player)
    accounts.link(user.name, user.token, *link.player);
  else if (user.player)
    accounts.link(link.name, link.token, *user.player);
  return Json::object();
}

// Lets the user choose one of the two players that linkPlatform() has returned. From now on, both
// logins lead to that player.
Json choosePlayer(Session& session, const ServerObject& request) {
  const PlatformLogin user = readUser(session, request), link = readLink(session, request);
  const int chosenId = request.getInteger(CHARACTER_ID);
  const Player* chosen = nullptr;
  if (user.player && user.player->id == chosenId) chosen = user.player;
  if (link.player && link.player->id == chosenId) chosen = link.player;
  if (!chosen) throw Refusal{ErrorCode::INVALID_PLAYER};

  Accounts& accounts = session.server.accounts;
  accounts.link(user.name, user.token, *chosen);
  accounts.link(link.name, link.token, *chosen);
  return Json::object();
}

Json create(Session& session, const ServerObject& request) {
  Server& server = session.server;
  const std::string& email = request.getString(CHARACTER_EMAIL);
  if (request.getString(ADMIN_PASSWORD) != server.settings.adminPassword)
    throw Refusal{ErrorCode::INCORRECT_PASSWORD};
  if (email.find('@') == std::string::npos) throw Refusal{ErrorCode::CREATION_ERROR};
  if (server.accounts.exists(email)) throw Refusal{ErrorCode::EMAIL_IN_USE};

  Player& player = server.accounts.create(email, request.getString(CHARACTER_PASSWORD),
                                          [&](int id) { return newPlayer(server, id); });
  return enter(session, request, &player);
}

Json logOut(Session& session, const ServerObject&) {
  session.leaveGame();
  return Json::object();
}

Json saveConfig(Session& session, const ServerObject& request) {
  Json& state = session.player->state();
  state[CHARACTER_GLOBAL_CHAT_ENABLED] = request.getBoolean(CHARACTER_GLOBAL_CHAT_ENABLED);
  state[CHARACTER_CHAT_CHANNEL] = request.getInteger(CHARACTER_CHAT_CHANNEL);
  state[CHARACTER_FRIEND_REQUESTS_ENABLED] = request.getBoolean(CHARACTER_FRIEND_REQUESTS_ENABLED);
  state[CHARACTER_BATTLE_SPEED] = request.getInteger(CHARACTER_BATTLE_SPEED);
  return nullptr;
}

Json takeErrorReport(Session&, const ServerObject& request) {
  logLine("client error: " + request.dump());
  return nullptr;
}

Json getXmls(Session& session, const ServerObject&) {
  return {{XMLS, session.server.data.batch()}};
}

Json disconnect(Session& session, const ServerObject&) {
  session.leaveGame();
  return nullptr;
}

// For requests that only notify the server.
Json needsNoAnswer(Session&, const ServerObject&) { return nullptr; }

// Reads a password from the rest of the line. Throws an exception if it can't be typed into the
// login form.
std::string readPassword(std::istream& words) {
  std::string password;
  std::getline(words >> std::ws, password);
  const bool canBeTyped = isName(password);  // the form accepts the same characters as for names
  if (!canBeTyped)
    throw std::runtime_error("a password has 1 to 45 characters: letters, digits, - and _");
  return password;
}

// Throws an exception if friends who play on this server know the password.
void requireSecret(const Server& server, const std::string& password) {
  const std::string published = server.readAccountFile("newcomer.json").at("password");
  if (password == published || password == server.settings.adminPassword)
    throw std::runtime_error("your friends know this password, so choose another one");
}

void setPassword(Server& server, const std::string& login, const std::string& password) {
  const Player& player = playerWithLogin(server, login);
  server.accounts.link(login, md5(password + server.settings.hashSalt), player);
}

// password LOGIN NEW: changes a password. Example: password robin@isles.example n3w
void changePassword(Server& server, std::istream& words) {
  const std::string login = readWord<std::string>(words);
  const std::string password = readPassword(words);
  if (server.open) requireSecret(server, password);
  setPassword(server, login, password);
}

// open NEW: gives all starting accounts this password, and lets in other users of this machine.
void openToOthers(Server& server, std::istream& words) {
  const std::string password = readPassword(words);
  requireSecret(server, password);
  // Check all logins first, so that either all passwords change or none.
  for (const std::string& login : server.startingLogins) playerWithLogin(server, login);
  for (const std::string& login : server.startingLogins) setPassword(server, login, password);
  server.open = true;
}

const Switches switches{{"password", changePassword}, {"open", openToOthers}};

const Answers answers{
    {ServerPlugin::CHARACTER_DALC, CharacterDALC::LOGIN_PLATFORM, logInByPlatform, Answer::ANYONE},
    {ServerPlugin::CHARACTER_DALC, CharacterDALC::LOGIN_EMAIL, logInByEmail, Answer::ANYONE},
    {ServerPlugin::CHARACTER_DALC, CharacterDALC::CREATE, create, Answer::ANYONE},
    {ServerPlugin::CHARACTER_DALC, CharacterDALC::LOGOUT, logOut},
    {ServerPlugin::CHARACTER_DALC, CharacterDALC::SAVE_CONFIG, saveConfig},
    {ServerPlugin::CHARACTER_DALC, CharacterDALC::LINK_PLATFORM, linkPlatform, Answer::ANYONE},
    {ServerPlugin::CHARACTER_DALC, CharacterDALC::SELECT_PLATFORM, choosePlayer, Answer::ANYONE},
    {ServerPlugin::CHARACTER_DALC, CharacterDALC::SEND_ERROR_REPORT, takeErrorReport,
     Answer::ANYONE},
    {ServerPlugin::XML_DALC, XmlDALC::GET_XMLS, getXmls, Answer::ANYONE},
    {ServerPlugin::GAME_DALC, GameDALC::IDLE, needsNoAnswer},  // keeps the connection alive
    {ServerPlugin::GAME_DALC, GameDALC::DISCONNECT, disconnect, Answer::ANYONE},
    {ServerPlugin::GAME_DALC, GameDALC::ORPHAN_REQUEST,
     needsNoAnswer},  // a move in a battle that is over
    {ServerPlugin::FRIEND_DALC, FriendDALC::FRIEND_LOGIN, needsNoAnswer},
    {ServerPlugin::FRIEND_DALC, FriendDALC::CHECK_FRIENDS_ACHIEVEMENT, needsNoAnswer},
};

}  // namespace

}  // namespace localserver
