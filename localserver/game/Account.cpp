#include <cstdio>

#include "es/EsConstants.h"
#include "localserver/game/Record.h"
#include "plugins/ServerPlugin.h"
#include "runtime/net/Hash.h"

namespace localserver {

using namespace EsConstants;

namespace {

constexpr int WRONG_NAME_OR_PASSWORD = 1, EMAIL_IN_USE = 3, CREATION_ERROR = 4,
              INCORRECT_PASSWORD = 28;

Json enter(Session& session, Player* player) {
  if (!player) throw Refusal{WRONG_NAME_OR_PASSWORD};
  Json record = playerRecord(session.server, *player);
  session.enterGame(*player);
  return record;
}

Json logInByEmail(Session& session, const ServerObject& request) {
  return enter(session, session.server.accounts.find(request.getString(CHARACTER_EMAIL),
                                                     request.getString(CHARACTER_PASSWORD)));
}

// There is no platform here that could vouch for the user, so the token of the first log-in is what
// opens the account from then on.
Json logInByPlatform(Session& session, const ServerObject& request) {
  const std::string& id = request.getString(USER_ID);
  if (id.empty()) throw Refusal{WRONG_NAME_OR_PASSWORD};
  const std::string login = std::to_string(request.getInteger(USER_PLATFORM)) + "/" + id;
  const std::string& token = request.getString(USER_TOKEN);
  Server& server = session.server;
  if (!server.accounts.exists(login))
    server.accounts.create(login, token, [&](int id) { return newPlayer(server, id); });
  return enter(session, server.accounts.find(login, token));
}

Json create(Session& session, const ServerObject& request) {
  Server& server = session.server;
  const std::string& email = request.getString(CHARACTER_EMAIL);
  if (request.getString(ADMIN_PASSWORD) != server.settings.adminPassword)
    throw Refusal{INCORRECT_PASSWORD};
  if (email.find('@') == std::string::npos) throw Refusal{CREATION_ERROR};
  if (server.accounts.exists(email)) throw Refusal{EMAIL_IN_USE};
  return enter(session, &server.accounts.create(email, request.getString(CHARACTER_PASSWORD),
                                                [&](int id) { return newPlayer(server, id); }));
}

Json logOut(Session& session, const ServerObject&) {
  session.leaveGame();
  return Json::object();
}

Json saveConfig(Session& session, const ServerObject& request) {
  Json& state = session.player->state;
  state[CHARACTER_GLOBAL_CHAT_ENABLED] = request.getBoolean(CHARACTER_GLOBAL_CHAT_ENABLED);
  state[CHARACTER_CHAT_CHANNEL] = request.getInteger(CHARACTER_CHAT_CHANNEL);
  state[CHARACTER_FRIEND_REQUESTS_ENABLED] = request.getBoolean(CHARACTER_FRIEND_REQUESTS_ENABLED);
  state[CHARACTER_BATTLE_SPEED] = request.getInteger(CHARACTER_BATTLE_SPEED);
  return nullptr;
}

Json takeErrorReport(Session&, const ServerObject& request) {
  std::fprintf(stderr, "client error: %s\n", request.dump().c_str());
  return nullptr;
}

Json logInStaff(Session& session, const ServerObject& request) {
  const std::string expected =
      md5(session.server.settings.adminPassword + session.server.settings.hashSalt);
  if (!session.player->state.at(CHARACTER_ADMIN) || request.getString(ADMIN_PASSWORD) != expected)
    throw Refusal{INCORRECT_PASSWORD};
  session.staff = true;
  return Json::object();
}

Json getXmls(Session& session, const ServerObject&) {
  return {{XMLS, session.server.data.batch()}};
}

Json disconnect(Session& session, const ServerObject&) {
  session.leaveGame();
  return nullptr;
}

Json needsNoAnswer(Session&, const ServerObject&) { return nullptr; }

const Answers answers{
    {ServerPlugin::CHARACTER_DALC, 1, logInByPlatform, Answers::ANYONE},
    {ServerPlugin::CHARACTER_DALC, 2, logInByEmail, Answers::ANYONE},
    {ServerPlugin::CHARACTER_DALC, 3, create, Answers::ANYONE},
    {ServerPlugin::CHARACTER_DALC, 4, logOut},
    {ServerPlugin::CHARACTER_DALC, 7, saveConfig},
    {ServerPlugin::CHARACTER_DALC, 29, needsNoAnswer},  // the steps of the tutorial
    {ServerPlugin::CHARACTER_DALC, 34, takeErrorReport, Answers::ANYONE},
    {ServerPlugin::ADMIN_DALC, 1, logInStaff},
    {ServerPlugin::XML_DALC, 1, getXmls, Answers::ANYONE},
    {ServerPlugin::GAME_DALC, 4, needsNoAnswer},  // a sign of life
    {ServerPlugin::GAME_DALC, 5, disconnect, Answers::ANYONE},
    {ServerPlugin::GAME_DALC, 7, needsNoAnswer},  // a move in a battle that is over
    {ServerPlugin::FRIEND_DALC, 6, needsNoAnswer},
    {ServerPlugin::FRIEND_DALC, 13, needsNoAnswer},
};

}  // namespace

}  // namespace localserver
