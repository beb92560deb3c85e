#include <benchmark/benchmark.h>

#include "bench/Measures.h"
#include "dalcs/ChatDALC.h"
#include "localserver/Wire.h"
#include "model/character/CurrentPlayer.h"
#include "model/friend/FriendData.h"
#include "model/utility/SaveState.h"
#include "tools/Driver.h"
#include "ui/dialog/DialogManager.h"
#include "ui/friend/FriendWindow.h"
#include "ui/utility/Layout.h"

// Measures the chat at 1280 x 768. With 50 messages a second for ten minutes, no frame should take
// more than 33 ms, and the memory should stay constant. A list of 200 friends should open in less
// than 50 ms. The times don't include the work of the graphics driver. Without a graphics card,
// LP_NO_RAST=1 skips this work and saves a quarter of an hour.

namespace {

using localserver::toServerObject;

void frame() {
  Loop::step(1000 / Loop::frameRate());
  if (Droskans::STAGE()->takeChanged()) paintScreen();
}

void hearLine(int number) {
  std::string text = "Line " + std::to_string(number);
  for (int i = 0; i < number % 7; ++i) text += " and some more words";
  ChatDALC::parse(toServerObject(
      {{"act0", 1}, {"cha0", 100 + number % 40}, {"cha1", "Keeper"}, {"chat0", text}}));
}

void flood(benchmark::State& state) {
  Driver game(1280, 768);
  game.login("veteran");
  Droskans::SAVE_STATE().setAgeVerified(true);
  Droskans::SAVE_STATE().setChatTosVerified(true);
  game.click("Chat");
  int lines = 0;
  while (lines < 60) hearLine(lines++);
  game.wait(1000);
  game.screenshot();

  constexpr int firstMinute = 1800;
  double worst = 0, memory = 0;
  int frames = 0, slow = 0;
  Painter::shared().setFrameBudget(Painter::PLAYER_FRAME_BUDGET);
  for (auto _ : state) {
    const double start = threadMilliseconds();
    for (++frames; lines < 60 + frames * 50 / 30;) hearLine(lines++);
    frame();
    const double took = threadMilliseconds() - start;
    worst = std::max(worst, took);
    slow += took > 33;
    if (frames == firstMinute) memory = allocatedMegabytes();
  }
  state.counters["worstFrameMs"] = worst;
  state.counters["framesOver33"] = slow;
  state.counters["grownKB"] = (allocatedMegabytes() - memory) * 1024;
}

void openFriends(benchmark::State& state) {
  Driver game(1280, 768);
  game.login("veteran");
  for (int id = 100; id < 300; ++id)
    player().addFriendData(
        FriendData::fromEsObject(toServerObject({{"fre0", id},
                                                 {"fre1", "Keeper" + std::to_string(id)},
                                                 {"cha35", ""},
                                                 {"fre2", 1},
                                                 {"gui0", 0},
                                                 {"fre3", id % 3 == 0}})));
  // Draw the home page completely first. Otherwise, its pictures would arrive in the measured
  // frame.
  Painter::shared().setFrameBudget(INFINITY);
  game.wait(700);
  game.screenshot();
  Painter::shared().setFrameBudget(Painter::PLAYER_FRAME_BUDGET);
  for (auto _ : state) {
    const auto window = make<FriendWindow>();
    DialogManager::showDialog(window);
    frame();
    state.PauseTiming();
    window->remove();
    game.screenshot();
    state.ResumeTiming();
  }
}

BENCHMARK(flood)->Name("chatFlood")->Iterations(18000)->Unit(benchmark::kMillisecond);
BENCHMARK(openFriends)->Name("chatFriendsFirst")->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(openFriends)->Name("chatFriendsAgain")->Iterations(20)->Unit(benchmark::kMillisecond);

}  // namespace
