#include <benchmark/benchmark.h>

#include "bench/Measures.h"
#include "model/zone/ZoneBook.h"
#include "runtime/core/Loop.h"
#include "tools/Driver.h"
#include "tools/Script.h"
#include "ui/menu/MenuScreen.h"
#include "ui/zone/RevampedZoneWindow.h"

// The main screen at 1280 x 768. A page or window should be there within 100 ms the first time and
// 16 ms after that; at rest a frame should take less than 1 ms. The time is our own: up to where
// the graphics driver has all that it is to draw.

namespace {

void frame() {
  Loop::step(1000 / Loop::frameRate());
  paintScreen();
}

struct View {
  int from;  // the page on which it is asked for
  void (*show)(MenuScreen&);
};
constexpr View story{Page::PAGE_HOME, [](MenuScreen&menu) { menu.setPage(Page::PAGE_QUEST); }},
    shop{Page::PAGE_HOME, [](MenuScreen&menu) { menu.setPage(Page::PAGE_SHOP); }},
    guild{Page::PAGE_HOME, [](MenuScreen&menu) { menu.setPage(Page::PAGE_GUILD); }},
    events{Page::PAGE_HOME, [](MenuScreen&menu) { menu.setPage(Page::PAGE_EVENTS); }},
    home{Page::PAGE_QUEST, [](MenuScreen&menu) { menu.setPage(Page::PAGE_HOME); }},
    guildZone{Page::PAGE_GUILD, [](MenuScreen&menu) { menu.setPage(Page::PAGE_GUILD_ZONE); }},
    zoneWindow{Page::PAGE_QUEST,
               [](MenuScreen&) { RevampedZoneWindow::open(ZoneBook::lookup(1)); }};

// So that no boss is locked and still, and one's time runs.
void wakeBosses(Driver& game) {
  for (const char* line : {"as Petra ask 20 0 {\"guz02\": 1}", "server strike Petra 1 600",
                           "as Petra ask 20 0 {\"guz02\": 3}", "server strike Petra 3 900",
                           "as Petra ask 20 0 {\"guz02\": 4}"})
    Script(game).run(line);
}

void show(benchmark::State& state, View view, bool firstTime) {
  Driver game(1280, 768);
  Painter::shared().setFrameBudget(Painter::PLAYER_FRAME_BUDGET);
  game.login("veteran");
  MenuScreen& menu = *MenuScreen::current();
  const auto goBack = [&] {
    menu.clearZoneWindow();
    menu.setPage(view.from);
    comeToRest(game);
  };
  goBack();
  if (!firstTime) {
    view.show(menu);
    comeToRest(game);
    goBack();
  }
  for (auto _ : state) {
    view.show(menu);
    game.wait(200);  // for its pictures, and until it has slid into sight
    frame();
    state.PauseTiming();
    goBack();
    state.ResumeTiming();
  }
}

void atRest(benchmark::State& state, int page) {
  Driver game(1280, 768);
  Painter::shared().setFrameBudget(Painter::PLAYER_FRAME_BUDGET);
  game.login("veteran");
  if (page == Page::PAGE_GUILD_ZONE) wakeBosses(game);
  MenuScreen::current()->setPage(page);
  comeToRest(game);
  for (auto _ : state) {
    frame();
    state.PauseTiming();
    game.screenshot();
    state.ResumeTiming();
  }
}

#define HUB_BENCHMARK(runs, ...) \
  BENCHMARK_CAPTURE(__VA_ARGS__)->Iterations(runs)->Unit(benchmark::kMillisecond)

HUB_BENCHMARK(1, show, hubStoryFirst, story, true);
HUB_BENCHMARK(1, show, hubShopFirst, shop, true);
HUB_BENCHMARK(1, show, hubGuildFirst, guild, true);
HUB_BENCHMARK(1, show, hubEventsFirst, events, true);
HUB_BENCHMARK(1, show, hubZoneWindowFirst, zoneWindow, true);
HUB_BENCHMARK(1, show, hubGuildZoneFirst, guildZone, true);
HUB_BENCHMARK(20, show, hubStoryAgain, story, false);
HUB_BENCHMARK(20, show, hubShopAgain, shop, false);
HUB_BENCHMARK(20, show, hubGuildAgain, guild, false);
HUB_BENCHMARK(20, show, hubEventsAgain, events, false);
HUB_BENCHMARK(20, show, hubHomeAgain, home, false);
HUB_BENCHMARK(20, show, hubZoneWindowAgain, zoneWindow, false);
HUB_BENCHMARK(100, atRest, hubHome, Page::PAGE_HOME);
HUB_BENCHMARK(100, atRest, hubStory, Page::PAGE_QUEST);
HUB_BENCHMARK(100, atRest, hubGuild, Page::PAGE_GUILD);
HUB_BENCHMARK(100, atRest, hubGuildZone, Page::PAGE_GUILD_ZONE);

}  // namespace
