#include <benchmark/benchmark.h>

#include "bench/Measures.h"
#include "localserver/game/Mail.h"
#include "tools/Driver.h"
#include "ui/dialog/DialogManager.h"
#include "ui/mail/MailWindow.h"

// Sends 200 letters, each with nine gold coins.
static void fillInbox(localserver::Server& server) {
  const localserver::Letter letter{.sender = "The Oracle",
                                   .subject = "Greetings",
                                   .text = "All is well.",
                                   .items = {{localserver::CURRENCY, localserver::GOLD, 9}}};
  const localserver::Player& veteran = *server.accounts.withLogin("veteran@local.test");
  server.change([&] {
    for (int i = 0; i < 200; ++i) localserver::sendMail(server, veteran, letter);
  });
}

// An inbox of 200 messages at 1280 x 768 should open within 50 ms. The time includes the server's
// answer, but not the work of the graphics driver.
static void inboxOf200(benchmark::State& state) {
  Driver game(1280, 768);
  Painter::shared().setFrameBudget(Painter::PLAYER_FRAME_BUDGET);
  fillInbox(game.server());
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
