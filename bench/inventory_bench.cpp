/*
 * Times how the inventory window and the upgrade window cope with a crowded list when they open,
 * change a dropdown choice or scroll. Each benchmark takes a function that creates its window, so
 * the same three bodies serve both windows. A Hoard must exist before that function is called,
 * because it logs in and fills the character that the windows read.
 */
#include <benchmark/benchmark.h>

#include "bench/Measures.h"
#include "model/character/Character.h"
#include "model/equipment/EquipmentData.h"
#include "runtime/core/Loop.h"
#include "tools/Driver.h"
#include "ui/character/CharacterInventoryWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dropdown/RevampedDropdown.h"
#include "ui/equipment/EquipmentUpgradeWindow.h"
#include "ui/utility/RowList.h"

// Measures the equipment lists of a player who has 2,000 pieces. The times don't include drawing.

namespace {

constexpr int PIECES = 2000;

using Create = Ref<BasicWindow> (*)();

Ref<BasicWindow> inventory() { return make<RevampedCharacterInventoryWindow>(); }

Ref<BasicWindow> upgrade() {
  // Takes the last piece of equipment, so the list must not be empty.
  return make<RevampedEquipmentUpgradeWindow>(Character::current()->equipment().back());
}

struct Hoard {
  Hoard() {
    game.login("veteran");
    // The remainder keeps the looked-up ids between 1 and 24, so i = 24 uses id 1 again, while
    // 1000 + i differs for each piece.
    for (int i = 0; i < PIECES; ++i)
      Character::current()->addItem(
          make<EquipmentData>(EquipmentBook::lookup(i % 24 + 1), 1000 + i, i % 59));
  }

  // Runs one step after showing the window. That step counts towards the time in itemsOpen, but
  // the other benchmarks call this before their loops.
  static Ref<BasicWindow> open(Create create) {
    const Ref<BasicWindow> window = create();
    DialogManager::showDialog(window);
    Loop::step(FRAME);
    return window;
  }

  Driver game;
};

void itemsOpen(benchmark::State& state, Create create) {
  Hoard hoard;
  for (auto _ : state) hoard.open(create)->remove();
}

void itemsFilterOrSort(benchmark::State& state, Create create, int choices) {
  Hoard hoard;
  hoard.open(create);
  auto& dropdown = dynamic_cast<RevampedDropdown&>(hoard.game.find("ItemBrowser/dropdown"));
  for (auto _ : state) {
    // Moves to a different choice in each iteration and wraps around: with 3 choices, index 2 is
    // followed by 0.
    dropdown.setIndex((dropdown.selectedIndex() + 1) % choices);
    Loop::step(FRAME);
  }
}

// Scrolls to a new row in every frame. The numbers of iterations below are less than the numbers of
// rows, so that the list never reaches its end.
void itemsScroll(benchmark::State& state, Create create) {
  Hoard hoard;
  hoard.open(create);
  ScrollBar& bar = dynamic_cast<RowList&>(hoard.game.find("ItemBrowser/RowList")).scrollBar();
  for (auto _ : state) {
    bar.tweenTo(bar.scrollPosition() + 1, 0);
    Loop::step(FRAME);
  }
}

BENCHMARK_CAPTURE(itemsOpen, inventory, inventory)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(itemsOpen, upgrade, upgrade)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(itemsFilterOrSort, inventory, inventory, 3)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(itemsFilterOrSort, upgrade, upgrade, 8)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(itemsScroll, inventory, inventory)
    ->Iterations(190)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(itemsScroll, upgrade, upgrade)->Iterations(600)->Unit(benchmark::kMillisecond);

}  // namespace
