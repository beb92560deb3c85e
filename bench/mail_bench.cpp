#include <benchmark/benchmark.h>

#include "bench/Measures.h"
#include "tools/Driver.h"
#include "ui/dialog/DialogManager.h"
#include "ui/mail/MailWindow.h"

// An inbox of 200 messages at 1280 x 768 should open within 50 ms. The time includes the server's
// answer, but not the work of the graphics driver.
static void inboxOf200(benchmark::State& state) {
  Driver game(1280, 768);
  Painter::shared().setFrameBudget(Painter::PLAYER_FRAME_BUDGET);
  for (int i = 0; i < 200; ++i)
    game.server().control(
        R"(mail veteran {"mes14": 1, "ite4": [{"ite1": 1, "ite2": 3, "ite3": 9}]})");
  game.login("veteran");
  comeToRest(game);
  for (auto _ : state) {
    DialogManager::showDialog(make<MailWindow>());
    game.wait(100);
    paintScreen();
    state.PauseTiming();
    if (!game.has("InboxMessageTile")) state.SkipWithError("the inbox is empty");
    DialogManager::clearDialogs();
    game.screenshot();
    state.ResumeTiming();
  }
}
BENCHMARK(inboxOf200)->Name("inboxOf200First")->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(inboxOf200)->Iterations(20)->Unit(benchmark::kMillisecond);
