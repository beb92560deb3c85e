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

void showRows(benchmark::State& state, Driver& game, const char* window, int count) {
  const std::string path = std::string(window) + "/RowList";
  const auto isComplete = [&] {
    return game.has(path) && dynamic_cast<RowList&>(game.find(path)).count() == count;
  };
  if (!game.waitFor(1000, isComplete)) state.SkipWithError("the list is not complete");
  if (state.range(0)) game.screenshot();
}

void guildRosterOpens(benchmark::State& state) {
  Driver game;
  Server& server = game.server();
  const Guild guild = *Guild::of(server, game.account("veteran"));
  server.change([&] { guild.state()[GUILD_HALL_LEVEL] = 10; });
  while (guild.size() < MEMBERS) server.change([&] { guild.admit(addPlayer(server)); });
  game.login("veteran");
  for (auto _ : state) {
    DialogManager::showDialog(make<GuildRosterWindow>());
    showRows(state, game, "GuildRosterWindow", MEMBERS - 1);
    DialogManager::clearDialogs();
  }
}

void guildSearchShows(benchmark::State& state) {
  Driver game;
  Server& server = game.server();
  for (int i = 0; i < GUILDS; ++i)
    server.change([&] {
      Guild::found(server, addPlayer(server),
                   {{GUILD_NAME, "Club" + std::to_string(i)},
                    {GUILD_INITIALS, std::to_string(i)},
                    {GUILD_LOCATION, "EU"}});
    });
  game.login("staff");
  for (auto _ : state) {
    DialogManager::showDialog(make<RevampedGuildJoinWindow>());
    dynamic_cast<TextField&>(game.find("searchTxt")).setText("club");
    Util::click(&game.find("searchBtn"));
    showRows(state, game, "RevampedGuildJoinWindow", GUILDS);
    DialogManager::clearDialogs();
  }
}

BENCHMARK(guildRosterOpens)->ArgName("drawn")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(guildSearchShows)->ArgName("drawn")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

}  // namespace
