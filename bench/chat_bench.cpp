#include <benchmark/benchmark.h>

#include "bench/Measures.h"
#include "dalcs/ChatDALC.h"
#include "es/EsConstants.h"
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

using namespace EsConstants;
using localserver::toServerObject;

void frame() {
  Loop::step(1000 / Loop::frameRate());
  if (Droskans::STAGE()->takeChanged()) paintScreen();
}

// Receives a message of the global chat. Its length and its sender depend on its number.
void receiveMessage(int number) {
  std::string text = "Line " + std::to_string(number);
  for (int i = 0; i < number % 7; ++i) text += " and some more words";
  ChatDALC::parse(toServerObject({{ACTION_TYPE, ChatDALC::GLOBAL_MESSAGE.code},
                                  {CHARACTER_ID, 100 + number % 40},
                                  {CHARACTER_NAME, "Keeper"},
                                  {CHAT_MESSAGE, text}}));
}

// Each iteration is a frame in which the messages of a thirtieth of a second arrive.
void flood(benchmark::State& state) {
  Driver game(1280, 768);
  game.login("veteran");
  Droskans::SAVE_STATE().setAgeVerified(true);
  Droskans::SAVE_STATE().setChatTosVerified(true);
  game.click("Chat");
  constexpr int messagesAtStart = 60;
  int messages = 0;
  for (; messages < messagesAtStart; ++messages) receiveMessage(messages);
  game.wait(1000);
  game.screenshot();

  constexpr int framesPerSecond = 30, messagesPerSecond = 50;
  constexpr int firstMinute = 60 * framesPerSecond;  // by then, the chat has reached its full size
  constexpr double limit = 33;                       // milliseconds for a frame
  double worst = 0, memory = 0;
  int frames = 0, slow = 0;
  Painter::shared().setFrameBudget(Painter::PLAYER_FRAME_BUDGET);
  for (auto _ : state) {
    const double start = threadMilliseconds();
    ++frames;
    const int messagesSoFar = messagesAtStart + frames * messagesPerSecond / framesPerSecond;
    for (; messages < messagesSoFar; ++messages) receiveMessage(messages);
    frame();
    const double took = threadMilliseconds() - start;
    worst = std::max(worst, took);
    if (took > limit) ++slow;
    if (frames == firstMinute) memory = allocatedMegabytes();
  }
  state.counters["worstFrameMs"] = worst;
  state.counters["framesOver33"] = slow;
  state.counters["grownKB"] = (allocatedMegabytes() - memory) * 1024;
}

void addFriend(int id) {
  const bool online = id % 3 == 0;
  player().addFriendData(
      FriendData::fromEsObject(toServerObject({{FRIEND_CHARID, id},
                                               {FRIEND_NAME, "Keeper" + std::to_string(id)},
                                               {CHARACTER_PLAYER_ID, ""},
                                               {FRIEND_LEVEL, 1},
                                               {GUILD_ID, 0},
                                               {FRIEND_ONLINE, online}})));
}

// Opens the window of a player with 200 friends.
void openFriends(benchmark::State& state) {
  Driver game(1280, 768);
  game.login("veteran");
  for (int id = 100; id < 300; ++id) addFriend(id);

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
