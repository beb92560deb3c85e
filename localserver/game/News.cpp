// Pushes about other players, of whom a server for one machine has none: `news KIND` sends a
// sample, to try the ticker and the badges with. Nothing of it is saved.

#include <map>

#include "es/EsConstants.h"
#include "localserver/Switches.h"
#include "plugins/ServerPlugin.h"

namespace localserver {

using namespace EsConstants;

namespace {

struct Sample {
  int dalc, action;
  Json data;
};

std::map<std::string, Sample> samples() {
  constexpr int fern = 9001, itemObtained = 4, globalMessage = 10;
  const Json who = {{CHARACTER_ID, fern}, {CHARACTER_NAME, "Fern"}};
  const auto from = [&](Json data) {
    data.update(who);
    return data;
  };
  const Json friendship = {{FRIEND_CHARID, fern}, {FRIEND_NAME, "Fern"},
                           {FRIEND_LEVEL, 12},    {FRIEND_ONLINE, false},
                           {GUILD_ID, 0},         {CHARACTER_PLAYER_ID, "FERN"}};
  return {
      {"notice",
       {ServerPlugin::GAME_DALC, 2,
        from({{NOTIFICATION_TYPE, globalMessage},
              {NOTIFICATION_DATA, "The <font color='#FFFF00'>Sky Fair</font> opens tonight!"}})}},
      {"find",
       {ServerPlugin::GAME_DALC, 2,
        from({{NOTIFICATION_TYPE, itemObtained}, {NOTIFICATION_DATA, "22,1"}})}},
      {"request", {ServerPlugin::FRIEND_DALC, 2, friendship}},
      {"friend", {ServerPlugin::FRIEND_DALC, 5, friendship}},
      {"online", {ServerPlugin::FRIEND_DALC, 6, who}},  // once she is a friend
      {"mail", {ServerPlugin::MAIL_DALC, 1, Json::object()}},
  };
}

void sendNews(Server& server, std::istream& words) {
  const auto all = samples();
  const auto sample = all.find(readWord<std::string>(words));
  if (sample == all.end())
    throw std::runtime_error("the kinds are notice, find, request, friend, online and mail");
  for (const Ref<Session>& session : server.sessions)
    if (session->player)
      session->push(sample->second.dalc, sample->second.action, sample->second.data);
}

const Switches switches{{"news", sendNews}};

}  // namespace

}  // namespace localserver
