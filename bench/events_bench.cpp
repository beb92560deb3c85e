#include <benchmark/benchmark.h>

#include "dalcs/LeaderboardDALC.h"
#include "model/event/EventRef.h"
#include "tools/Driver.h"
#include "ui/basicwindow/BasicWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/pvp/PvPLists.h"

using namespace EsConstants;

namespace {

// Returns the server's reply with a ranking of a thousand players.
ServerObject longLeaderboard() {
  localserver::Json reply = {
      {ACTION_TYPE, LeaderboardDALC::GET_LEADERBOARD.code}, {EVENT_RANK, 7}, {EVENT_POINTS, 9}};
  for (int i = 1; i <= 1000; ++i)
    reply[LEADERBOARD_LIST].push_back({{CHARACTER_ID, i},
                                       {CHARACTER_NAME, "Keeper" + std::to_string(i)},
                                       {LEADERBOARD_VALUE, 5000 - i},
                                       {LEADERBOARD_RANK, i}});
  return localserver::toServerObject(reply);
}

// Measures the time from opening the window to the first frame that shows the ranking.
void leaderboardOpen(benchmark::State& state) {
  Driver game;
  game.login("veteran");
  const ServerObject reply = longLeaderboard();
  // The window requests the ranking when it opens. The prepared reply takes the place of the
  // server's, which would be short.
  game.server().control("silence on");

  for (auto _ : state) {
    const auto board = make<PvPLeaderboardContent>(EventRef::EVENT_TYPE_PVP);
    const auto window =
        make<BasicContentWrapperWindow>(BasicWindowOptions{.tweenOut = false}, board);
    DialogManager::showDialog(window);
    LeaderboardDALC::parse(reply);
    game.screenshot();
    window->remove();
  }
}

BENCHMARK(leaderboardOpen)->Iterations(20)->Unit(benchmark::kMillisecond);

}  // namespace
