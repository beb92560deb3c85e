#include <GLES2/gl2.h>
#include <algorithm>
#include <benchmark/benchmark.h>
#include <numeric>

#include "bench/Measures.h"
#include "runtime/core/Census.h"
#include "runtime/core/Loop.h"
#include "tools/Driver.h"
#include "ui/assets/AssetLoader.h"
#include "ui/dialog/DialogManager.h"

// Plays whole battles automatically against the local server. The times include the server's work.

namespace {

// Returns the number of objects in memory, without cached files.
int countObjects() {
  AssetLoader::clearCache();
  return watchedObjects();
}

void startBattle(Driver& game, const std::string& node) {
  game.account("veteran").state()["cha21"] = 60;  // energy
  if (const std::string answer = game.server().control("fight veteran " + node); answer != "ok")
    throw std::runtime_error(answer);
}

// Measures every frame of a battle at 1280 x 768. The "own" times are the CPU time of the game's
// thread, and the "slowest" times also include waiting for the graphics card. The argument is how
// often the button for the battle speed is clicked.
void battleFrames(benchmark::State& state) {
  for (auto _ : state) {
    Driver game(1280, 768);
    Painter::shared().setFrameBudget(Painter::PLAYER_FRAME_BUDGET);
    game.login("veteran");
    comeToRest(game);
    startBattle(game, "3 1 9");
    std::vector<double> own;
    double slowest = 0, slowestOfWipe = 0, ownOfWipe = 0;
    bool started = false;
    while (!game.has("RevampedVictoryWindow") && !game.has("BattleRevivePopup")) {
      const bool wiping = game.has("TransitionScreen") || !game.has("BattleScreen");
      if (!wiping && !std::exchange(started, true)) {
        for (int i = 0; i < state.range(); ++i)
          game.click(game.find("battleSpeedBtn").toGlobal({}));
        game.click(game.find("autoPlayBtn").toGlobal({}));
      }
      game.wait(0);
      const double start = milliseconds();
      const double before = threadMilliseconds();
      Loop::step(FRAME);
      Window::current()->refresh();
      if (const double spent = threadMilliseconds() - before; wiping)
        ownOfWipe = std::max(ownOfWipe, spent);
      else
        own.push_back(spent);
      glFinish();
      double& worst = wiping ? slowestOfWipe : slowest;
      worst = std::max(worst, milliseconds() - start);
    }
    own.pop_back();  // the frame that opens the last window
    std::ranges::sort(own);
    state.counters["frames"] = own.size();
    state.counters["own_median_ms"] = own[own.size() / 2];
    state.counters["own_mean_ms"] = std::reduce(own.begin(), own.end()) / own.size();
    state.counters["own_99_ms"] = own[own.size() * 99 / 100];
    state.counters["own_max_ms"] = own.back();
    state.counters["own_max_wipe_ms"] = ownOfWipe;
    state.counters["slowest_ms"] = slowest;
    state.counters["slowest_wipe_ms"] = slowestOfWipe;
  }
}
BENCHMARK(battleFrames)->Arg(0)->Arg(2)->Iterations(1)->Unit(benchmark::kSecond);

void twoHundredBattles(benchmark::State& state) {
  for (auto _ : state) {
    Driver game(1280, 768);
    Painter::shared().setFrameBudget(Painter::PLAYER_FRAME_BUDGET);
    game.login("veteran");
    int afterTen = 0;
    for (int battle = 1; battle <= 200; ++battle) {
      startBattle(game, std::to_string(battle % 3 + 1) + " 0 " + std::to_string(battle % 5 + 1));
      game.click("autoPlayBtn");
      game.wait(3000);
      Window::current()->refresh();
      game.until("RevampedVictoryWindow");
      game.wait(3000);
      Window::current()->refresh();
      DialogManager::clearDialogs({.keep = [&](DisplayObject* window) {
        return window == &game.find("RevampedVictoryWindow");
      }});
      game.click("nextBtn");
      game.untilGone("BattleScreen");
      game.wait(5000);
      DialogManager::clearDialogs();
      game.wait(1000);
      if (battle == 10) afterTen = countObjects();
    }
    state.counters["resident_MB"] = residentMegabytes();
    state.counters["objects_after_10"] = afterTen;
    state.counters["objects_after_200"] = countObjects();
    const std::vector<std::string> flaws = game.unseenFlaws();
    state.counters["errors"] = flaws.size();
    if (!flaws.empty()) state.SetLabel(flaws.front());
  }
}
BENCHMARK(twoHundredBattles)->Iterations(1)->Unit(benchmark::kSecond);

}  // namespace
