#include <benchmark/benchmark.h>

#include "dalcs/LeaderboardDALC.h"
#include "model/event/EventRef.h"
#include "tools/Driver.h"
#include "ui/basicwindow/BasicWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/pvp/PvPLists.h"

using namespace EsConstants;

namespace {

// Measures the time from the request to the first frame that shows the ranking. The reply contains
// a thousand players.
void leaderboardOpen(benchmark::State& state) {
  Driver game;
  game.login("veteran");
  localserver::Json reply = {
      {ACTION_TYPE, LeaderboardDALC::GET_LEADERBOARD.code}, {EVENT_RANK, 7}, {EVENT_POINTS, 9}};
  for (int i = 1; i <= 1000; ++i)
    reply[LEADERBOARD_LIST].push_back({{CHARACTER_ID, i},
                                       {CHARACTER_NAME, "Keeper" + std::to_string(i)},
                                       {LEADERBOARD_VALUE, 5000 - i},
                                       {LEADERBOARD_RANK, i}});
  const ServerObject message = localserver::toServerObject(reply);
  game.server().control("silence on");
  for (auto _ : state) {
    const auto board = make<PvPLeaderboardContent>(EventRef::EVENT_TYPE_PVP);
    const auto window =
        make<BasicContentWrapperWindow>(BasicWindowOptions{.tweenOut = false}, board);
    DialogManager::showDialog(window);
    LeaderboardDALC::parse(message);
    game.screenshot();
    window->remove();
  }
}

BENCHMARK(leaderboardOpen)->Iterations(20)->Unit(benchmark::kMillisecond);

}  // namespace
