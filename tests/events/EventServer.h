#pragma once

#include "dalcs/EventDALC.h"
#include "es/BattleAction.h"
#include "localserver/game/EventBoard.h"
#include "localserver/game/EventPrizes.h"
#include "tests/server/Playground.h"

using namespace EsConstants;

struct EventServer : WithServer {
  EventServer() { connect(); }

  void start(const std::string& database) {
    server = make<Server>(Settings::isolated(database));
    connect();
  }
  void stop() { client = nullptr, server = nullptr; }
  void connect() {
    client = make<Client>(*server);
    client->logIn(login);
  }

  Player& me() { return *server->accounts.withLogin(login); }
  EventRun run(int type) { return EventRun::current(*server, kindOf(type)).value(); }
  int own(int type, std::string_view key) { return run(type).standingOf(me()).at(key); }

  ServerObject ask(const DALCAction& action, int type, Json keys = Json::object()) {
    keys[EVENT_TYPE] = type;
    client->catchUp();
    return client->ask(ServerPlugin::EVENT_DALC, action.code, toServerObject(keys));
  }
  std::vector<ServerObject> mail() { return client->lettersFrom("Master of Games"); }

  std::string login = "veteran@local.test";
  Ref<Client> client;
};
