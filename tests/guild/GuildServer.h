#pragma once

#include <map>

#include "dalcs/GuildDALC.h"
#include "localserver/game/Guilds.h"
#include "model/error/ErrorCode.h"
#include "tests/server/Playground.h"

using namespace EsConstants;

// Runs the server with its guilds, but no game.
struct GuildServer : WithServer {
  static constexpr int SKYWARDENS = 1, MOSSY_PAWS = 2, EMBER_CIRCLE = 3, NIGHT_OWLS = 4;

  // Finds an account, such as "veteran", or a resident, such as "Petra".
  Player& who(const std::string& name) {
    Player* account = server->accounts.withLogin(name + "@local.test");
    return account ? *account : *server->accounts.withName(name);
  }

  // Returns the player's client, and logs the player in if necessary.
  Client& as(const std::string& name) {
    Ref<Client>& client = clients[name];
    if (!client) {
      client = make<Client>(*server);
      client->logIn(who(name));
    }
    client->catchUp();
    return *client;
  }

  Guild guild(int id = SKYWARDENS) { return Guild::find(*server, id).value(); }

  std::map<std::string, Ref<Client>> clients;
};
