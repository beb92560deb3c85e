#pragma once

#include "dalcs/EventDALC.h"
#include "dalcs/MailDALC.h"
#include "es/BattleAction.h"
#include "localserver/game/EventBoard.h"
#include "localserver/game/EventPrizes.h"
#include "tests/server/Playground.h"

using namespace EsConstants;

// One player speaks to the server over the wire.
struct EventServer : WithServer {
  EventServer() { connect(); }

  void start(const std::string& database) {
    server = make<Server>(Settings::apart(database));
    connect();
  }
  void stop() { client = nullptr, server = nullptr; }
  void connect() {
    client = make<Client>(*server);
    client->enter(login);
  }

  Player& me() { return *server->accounts.named(login); }
  EventRun run(int type) { return EventRun::current(*server, kindOf(type)).value(); }
  int own(int type, std::string_view key) { return run(type).standingOf(me()).at(key); }

  ServerObject ask(const DALCAction& action, int type, Json keys = Json::object()) {
    keys[EVENT_TYPE] = type;
    client->catchUp();
    return client->ask(ServerPlugin::EVENT_DALC, action.code, toServerObject(keys));
  }
  // Lets the computer play the battle that has begun; gives whether it was won.
  bool playOut() {
    for (int turn = 0; turn < 2000; ++turn) {
      if (const auto end = client->heard(ServerPlugin::BATTLE_PLUGIN, BattleAction::COMPLETE))
        return end->at(BATTLE_PLAYER_INDEX) == 0;
      const bool fallen =
          client->heard(ServerPlugin::BATTLE_PLUGIN, BattleAction::REVIVE).has_value();
      client->move(fallen ? BattleAction::CONCEDE : BattleAction::AUTO_PLAY);
    }
    throw std::runtime_error("the battle does not end");
  }
  std::vector<ServerObject> mail() {
    std::vector<ServerObject> letters;
    client->catchUp();
    const ServerObject box = client->ask(ServerPlugin::MAIL_DALC, MailDALC::GET_MESSAGES.code);
    for (const ServerObject& letter : box.getObjects(MESSAGES_LIST))
      if (letter.getString(MESSAGE_SUBJECT).ends_with("has ended")) letters.push_back(letter);
    return letters;
  }

  std::string login = "veteran@local.test";
  Ref<Client> client;
};
