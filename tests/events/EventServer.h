#pragma once

#include "dalcs/EventDALC.h"
#include "es/BattleAction.h"
#include "localserver/game/EventBoard.h"
#include "localserver/game/EventPrizes.h"
#include "localserver/game/Guilds.h"
#include "model/event/EventRef.h"
#include "tests/server/Playground.h"

using namespace EsConstants;

// Plays events without the game, as the veteran by default.
struct EventServer : WithServer {
  // The types of events
  static constexpr int GAUNTLET = EventRef::EVENT_TYPE_PVP, TITANS = EventRef::EVENT_TYPE_BOSS_PVP,
                       ARENA = EventRef::EVENT_TYPE_ARENA,
                       GUILD_ARENA = EventRef::EVENT_TYPE_ARENA_GUILD,
                       DUNGEON = EventRef::EVENT_TYPE_DAILY_DUNGEON;

  EventServer() { connect(); }

  void playAs(const std::string& name) {
    login = name + "@local.test";
    connect();
  }
  void reconnect() {
    client->leave();
    connect();
  }
  void connect() {
    client = make<Client>(*server);
    client->logIn(login);
  }
  Player& me() { return *server->accounts.withLogin(login); }
  // Returns a value of the player's account.
  int owned(std::string_view key) { return me().state().at(key); }

  // Sends a request for an event of this type, and returns the reply. Throws an exception if the
  // request is rejected.
  ServerObject ask(const DALCAction& request, int type, Json values = Json::object()) {
    values[EVENT_TYPE] = type;
    client->catchUp();
    return client->ask(request, values);
  }
  // Sends a request that may be rejected. Returns the error code, or 0 if it succeeds.
  int errorFor(const DALCAction& request, int type, Json values = Json::object()) {
    values[EVENT_TYPE] = type;
    client->catchUp();
    return client->errorFor(request, values);
  }
  void saveTeam(int type, int team, const std::vector<int>& uids) {
    ask(EventDALC::EVENT_SAVE_TEAM, type, {{TEAM_ID, team}, {TEAM_PET_UIDS, uids}});
  }

  // Returns the current run of this type.
  EventRun run(int type) { return EventRun::current(*server, kindOf(type)).value(); }
  // Returns a value of the player's standing in the current run, such as EVENT_POINTS.
  int standing(int type, std::string_view key) { return run(type).standingOf(me()).at(key); }
  void setStanding(int type, std::string_view key, int value) {
    server->change([&] { run(type).editStanding(me())[key] = value; });
  }

  // Ends all runs that have begun.
  void skipEightDays() { tellServer("clock +" + std::to_string(8 * 24 * 3600)); }
  // The server checks every second which rewards it has to pay.
  static void letServerPay() { Loop::step(2000); }
  // Returns the letters with the results of events, newest first.
  std::vector<ServerObject> mail() { return client->lettersFrom("Master of Games"); }

  std::string login = "veteran@local.test";
  Ref<Client> client;
};
