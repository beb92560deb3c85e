/*
 * Both benchmarks first fill the server with players or guilds and then log in, so that this
 * preparation isn't measured. Each iteration opens a window, lets showRows wait until its list has
 * the expected number of rows, and closes all dialogs again. The expected number must be exact,
 * because the wait compares for equality.
 */
#include <benchmark/benchmark.h>

#include "es/EsConstants.h"
#include "localserver/game/Guilds.h"
#include "localserver/game/Record.h"
#include "tools/Driver.h"
#include "ui/dialog/DialogManager.h"
#include "ui/guild/join/RevampedGuildJoinWindow.h"
#include "ui/guild/options/GuildRosterWindow.h"
#include "ui/utility/Layout.h"
#include "ui/utility/RowList.h"

// Opens the longest guild lists and waits for the server's answer. With `drawn`, the time includes
// drawing.

namespace {

using namespace EsConstants;
using namespace localserver;

constexpr int MEMBERS = 30, GUILDS = 200;

Player& addPlayer(Server& server) {
  return server.accounts.createWithoutLogin([&](int id) {
    return newPlayer(server, id, {{CHARACTER_NAME, "Keeper" + std::to_string(id)}});
  });
}

// Waits until the window lists this many rows, and draws them if the benchmark's argument says so.
void showRows(benchmark::State& state, Driver& game, const char* window, int count) {
  const std::string path = std::string(window) + "/RowList";
  // The list may not exist yet, so has() is asked before find(). A list with too many rows doesn't
  // count as complete either.
  const auto isComplete = [&] {
    return game.has(path) && dynamic_cast<RowList&>(game.find(path)).count() == count;
  };
  if (!game.waitFor(1000, isComplete)) state.SkipWithError("the list is not complete");
  const bool drawn = state.range(0) != 0;
  if (drawn) game.screenshot();
}

void guildRosterOpens(benchmark::State& state) {
  Driver game;
  Server& server = game.server();
  const Guild guild = *Guild::of(server, game.account("veteran"));
  constexpr int HIGHEST_LEVEL = 10;  // makes room for all members
  // The level must rise before the loop below admits anyone. The loop counts existing members too,
  // so it only adds those that are missing from 30.
  server.change([&] { guild.state()[GUILD_HALL_LEVEL] = HIGHEST_LEVEL; });
  while (guild.size() < MEMBERS) server.change([&] { guild.admit(addPlayer(server)); });
  game.login("veteran");

  constexpr int OTHER_MEMBERS = MEMBERS - 1;  // the list doesn't contain the player
  for (auto _ : state) {
    DialogManager::showDialog(make<GuildRosterWindow>());
    showRows(state, game, "GuildRosterWindow", OTHER_MEMBERS);
    DialogManager::clearDialogs();
  }
}

void guildSearchShows(benchmark::State& state) {
  Driver game;
  Server& server = game.server();
  for (int i = 0; i < GUILDS; ++i)
    server.change([&] {
      // Each guild gets a new player as its founder. The names run from "Club0" to "Club199", so
      // that one search finds them all.
      Guild::found(server, addPlayer(server),
                   {{GUILD_NAME, "Club" + std::to_string(i)},
                    {GUILD_INITIALS, std::to_string(i)},
                    {GUILD_LOCATION, "EU"}});
    });
  game.login("staff");
  for (auto _ : state) {
    DialogManager::showDialog(make<RevampedGuildJoinWindow>());
    // The text must be in the field before the click starts the search. A further guild that
    // matches "club" would make the count differ from GUILDS.
    dynamic_cast<TextField&>(game.find("searchTxt")).setText("club");
    Util::click(&game.find("searchBtn"));
    showRows(state, game, "RevampedGuildJoinWindow", GUILDS);
    DialogManager::clearDialogs();
  }
}

// The difference between the runs with 0 and 1 shows what drawing the list costs.
BENCHMARK(guildRosterOpens)->ArgName("drawn")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(guildSearchShows)->ArgName("drawn")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

}  // namespace
