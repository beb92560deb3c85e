#pragma once

#include "dalcs/GuildDALC.h"
#include "localserver/game/Guilds.h"
#include "model/error/ErrorCode.h"
#include "tests/server/Playground.h"

using namespace EsConstants;

// Runs the server with its guilds, but no game.
struct GuildServer : WithServer {
  static constexpr int SKYWARDENS = 1, MOSSY_PAWS = 2, EMBER_CIRCLE = 3, NIGHT_OWLS = 4;

  Guild guild(int id = SKYWARDENS) { return Guild::find(*server, id).value(); }
};
