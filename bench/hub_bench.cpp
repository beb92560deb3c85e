#include <benchmark/benchmark.h>

#include "bench/Measures.h"
#include "dalcs/GuildRaidDALC.h"
#include "model/zone/ZoneBook.h"
#include "runtime/core/Loop.h"
#include "tools/Driver.h"
#include "ui/menu/MenuScreen.h"
#include "ui/zone/RevampedZoneWindow.h"

// Measures the main screen at 1280 x 768. A page or window should open within 100 ms the first
// time, and within 16 ms after that. A frame without changes should take less than 1 ms. The times
// don't include the work of the graphics driver.

namespace {

void frame() {
  Loop::step(1000 / Loop::frameRate());
  paintScreen();
}

struct View {
  int from;  // the page from which the view is opened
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

// Defeats two bosses and summons a third, so that the guild zone shows as much as possible.
void wakeBosses(Driver& game) {
  const auto summon = [&](int raid) {
    game.as("Petra").ask(GuildRaidDALC::RAID_SUMMON, {{EsConstants::GUILD_ZONE_RAID_ID, raid}});
    game.wait(50);  // the game receives the change
  };
  const auto defeat = [&](int raid, int health) {
    const std::string answer = game.server().control("strike Petra " + std::to_string(raid) + " " +
                                                     std::to_string(health));
    if (answer != "ok") throw std::runtime_error(answer);
  };

  summon(1);
  defeat(1, 600);
  summon(3);
  defeat(3, 900);
  summon(4);
}

enum Visit { FIRST_VISIT, LATER_VISIT };

// Measures the time until the view is complete, including a wait of 200 ms of game time.
void show(benchmark::State& state, View view, Visit visit) {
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
  if (visit == LATER_VISIT) {
    view.show(menu);
    comeToRest(game);
    goBack();
  }
  for (auto _ : state) {
    view.show(menu);
    game.wait(200);  // lets the pictures load and the opening animation finish
    frame();
    state.PauseTiming();
    goBack();
    state.ResumeTiming();
  }
}

// Measures frames of a page on which the player does nothing.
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
    game.screenshot();  // waits until the graphics driver has drawn the frame
    state.ResumeTiming();
  }
}

#define HUB_BENCHMARK(runs, ...) \
  BENCHMARK_CAPTURE(__VA_ARGS__)->Iterations(runs)->Unit(benchmark::kMillisecond)

HUB_BENCHMARK(1, show, hubStoryFirst, story, FIRST_VISIT);
HUB_BENCHMARK(1, show, hubShopFirst, shop, FIRST_VISIT);
HUB_BENCHMARK(1, show, hubGuildFirst, guild, FIRST_VISIT);
HUB_BENCHMARK(1, show, hubEventsFirst, events, FIRST_VISIT);
HUB_BENCHMARK(1, show, hubZoneWindowFirst, zoneWindow, FIRST_VISIT);
HUB_BENCHMARK(1, show, hubGuildZoneFirst, guildZone, FIRST_VISIT);
HUB_BENCHMARK(20, show, hubStoryAgain, story, LATER_VISIT);
HUB_BENCHMARK(20, show, hubShopAgain, shop, LATER_VISIT);
HUB_BENCHMARK(20, show, hubGuildAgain, guild, LATER_VISIT);
HUB_BENCHMARK(20, show, hubEventsAgain, events, LATER_VISIT);
HUB_BENCHMARK(20, show, hubHomeAgain, home, LATER_VISIT);
HUB_BENCHMARK(20, show, hubZoneWindowAgain, zoneWindow, LATER_VISIT);
HUB_BENCHMARK(100, atRest, hubHome, Page::PAGE_HOME);
HUB_BENCHMARK(100, atRest, hubStory, Page::PAGE_QUEST);
HUB_BENCHMARK(100, atRest, hubGuild, Page::PAGE_GUILD);
HUB_BENCHMARK(100, atRest, hubGuildZone, Page::PAGE_GUILD_ZONE);

}  // namespace
