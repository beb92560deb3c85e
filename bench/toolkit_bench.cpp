/*
 * Times the life of small windows on a bare stage, without a game or a login. Each benchmark
 * passes a function that creates one kind of window to openAndClose(), which shows it, runs one
 * step and removes it. Painting is optional, and only the last benchmark includes it.
 */
#include <benchmark/benchmark.h>

#include "runtime/core/Loop.h"
#include "tests/BareStage.h"
#include "ui/basicwindow/BasicTabbedWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/RevampedDialogWindow.h"
#include "ui/utility/Panel.h"

// Opens a window, lays it out, draws it for the first time and closes it.

namespace {

Ref<Panel> content() {
  const auto panel = make<Panel>();
  panel->setSize(500, 300);
  panel->addRevampedBackground();
  return panel;
}

Ref<BasicWindow> plain() {
  const auto window = make<BasicWindow>(BasicWindowOptions{.title = "Pet roster"});
  window->setContent(content());
  return window;
}

Ref<BasicWindow> tabbed() {
  BasicTabbedWindowOptions options;
  options.title = "Quests";
  // Each tab gets a panel of its own from content().
  for (const char* label : {"Quests", "Daily", "Achievements", "Events"})
    options.allTabs.push_back({make<RevampedTab>(label), content()});
  return make<BasicTabbedWindow>(options);
}

Ref<BasicWindow> question() {
  return make<RevampedDialogWindow>(RevampedDialogWindow::TYPE_YES_NO, "Reconnect",
                                    "You have been disconnected from the server.");
}

void openAndClose(benchmark::State& state, Ref<BasicWindow> (*create)(), bool drawn) {
  BareStage program;
  Painter& painter = Painter::shared();
  for (auto _ : state) {
    // Creating the window is inside the loop, so its construction is timed as well.
    const Ref<BasicWindow> window = create();
    DialogManager::showDialog(window);
    Loop::step(34);
    if (drawn) {
      painter.beginPicture(800, 480);
      program.stage->paint(painter);
      // Keeps the compiler from discarding the finished picture as unused.
      benchmark::DoNotOptimize(painter.endPicture());
    }
    // Without this, windows would pile up on the stage and later iterations would measure more
    // than one.
    window->remove();
  }
}

BENCHMARK_CAPTURE(openAndClose, plain, plain, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(openAndClose, tabbed, tabbed, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(openAndClose, question, question, false)->Unit(benchmark::kMillisecond);
// Uses the plain window again, so the difference from the first benchmark is the cost of painting.
BENCHMARK_CAPTURE(openAndClose, drawn, plain, true)->Unit(benchmark::kMillisecond);

}  // namespace
