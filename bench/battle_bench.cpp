#include <GLES2/gl2.h>
#include <algorithm>
#include <benchmark/benchmark.h>
#include <numeric>

#include "bench/Measures.h"
#include "es/EsConstants.h"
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

struct Node {
  int isle, difficulty, id;
};

void startBattle(Driver& game, const Node& node) {
  game.account("veteran").state()[EsConstants::CHARACTER_ENERGY] = 60;
  const std::string command = "fight veteran " + std::to_string(node.isle) + " " +
                              std::to_string(node.difficulty) + " " + std::to_string(node.id);
  const std::string answer = game.server().control(command);
  if (answer != "ok") throw std::runtime_error(answer);
}

// The times of several frames, in milliseconds.
struct FrameTimes {
  std::vector<double> own;    // CPU time of the game's thread
  std::vector<double> total;  // includes waiting for the graphics card
};

void showFrame(FrameTimes& times) {
  const double start = milliseconds();
  const double ownStart = threadMilliseconds();
  Loop::step(FRAME);
  Window::current()->refresh();
  times.own.push_back(threadMilliseconds() - ownStart);
  glFinish();
  times.total.push_back(milliseconds() - start);
}

double largest(const std::vector<double>& times) {
  return times.empty() ? 0 : std::ranges::max(times);
}

void startAutoPlay(Driver& game, int clicksOnSpeed) {
  for (int i = 0; i < clicksOnSpeed; ++i) game.click(game.find("battleSpeedBtn").toGlobal({}));
  game.click(game.find("autoPlayBtn").toGlobal({}));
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
    startBattle(game, {.isle = 3, .difficulty = 1, .id = 9});

    FrameTimes wipe;  // the transition to the battle
    FrameTimes battle;
    bool started = false;
    while (!game.has("RevampedVictoryWindow") && !game.has("BattleRevivePopup")) {
      const bool wiping = game.has("TransitionScreen") || !game.has("BattleScreen");
      if (!wiping && !started) {
        startAutoPlay(game, state.range());
        started = true;
      }
      game.wait(0);  // lets the server finish, so that its work isn't measured
      showFrame(wiping ? wipe : battle);
    }

    std::vector<double> own = battle.own;
    own.pop_back();  // the frame that opens the last window
    std::ranges::sort(own);
    state.counters["frames"] = own.size();
    state.counters["own_median_ms"] = own[own.size() / 2];
    state.counters["own_mean_ms"] = std::reduce(own.begin(), own.end()) / own.size();
    state.counters["own_99_ms"] = own[own.size() * 99 / 100];
    state.counters["own_max_ms"] = own.back();
    state.counters["own_max_wipe_ms"] = largest(wipe.own);
    state.counters["slowest_ms"] = largest(battle.total);
    state.counters["slowest_wipe_ms"] = largest(wipe.total);
  }
}
BENCHMARK(battleFrames)->Arg(0)->Arg(2)->Iterations(1)->Unit(benchmark::kSecond);

// Plays the battle automatically, and returns to the main screen.
void playBattle(Driver& game, const Node& node) {
  startBattle(game, node);
  game.click("autoPlayBtn");
  game.wait(3000);
  Window::current()->refresh();

  game.until("RevampedVictoryWindow");
  game.wait(3000);
  Window::current()->refresh();

  // Close all other windows, because they could cover the button.
  const DisplayObject& victory = game.find("RevampedVictoryWindow");
  DialogManager::clearDialogs({.keep = [&](DisplayObject* window) { return window == &victory; }});
  game.click("nextBtn");
  game.untilGone("BattleScreen");
  game.wait(5000);
  DialogManager::clearDialogs();
  game.wait(1000);
}

// Looks for memory leaks and hidden errors. The number of objects should be the same after 10 and
// after 200 battles.
void twoHundredBattles(benchmark::State& state) {
  for (auto _ : state) {
    Driver game(1280, 768);
    Painter::shared().setFrameBudget(Painter::PLAYER_FRAME_BUDGET);
    game.login("veteran");
    int afterTen = 0;
    for (int battle = 1; battle <= 200; ++battle) {
      playBattle(game, {.isle = battle % 3 + 1, .difficulty = 0, .id = battle % 5 + 1});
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
