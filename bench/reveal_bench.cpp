#include <GLES2/gl2.h>
#include <algorithm>
#include <benchmark/benchmark.h>

#include "bench/Measures.h"
#include "model/bundles/BundleBook.h"
#include "model/item/ItemBook.h"
#include "runtime/core/Loop.h"
#include "tools/Driver.h"
#include "ui/dialog/DialogManager.h"
#include "ui/shop/RevampedShopItemsRecievedPage.h"

namespace {

void doNothing() {}

// Calls `action` at the start of the next frame. Returns the time until the frame is drawn,
// excluding the wait for downloads.
double timeFrame(Driver& game, const std::function<void()>& action = doNothing) {
  game.wait(0);  // finishes downloads
  const double start = milliseconds();
  action();
  Loop::step(FRAME);
  Window::current()->refresh();
  glFinish();
  return milliseconds() - start;
}

// Returns ten different prizes. Every third one is a badge, and the others are pets.
ItemList prizes() {
  constexpr int firstPet = 31;
  ItemList items;
  for (int i = 0; i < 10; ++i) {
    const bool isBadge = i % 3 == 2;
    const int type = isBadge ? ItemRef::ITEM_TYPE_SHARD : ItemRef::ITEM_TYPE_PET;
    items.push_back(make<ItemData>(ItemBook::lookup(firstPet + i, type)));
  }
  return items;
}

// Measures every frame while ten pets are summoned at 1280 x 768, from the closed crystal to the
// summary. The pets have never been drawn before. No frame should take longer than 33 ms.
void RevealOfTen(benchmark::State& state) {
  Driver game(1280, 768);
  Painter::shared().setFrameBudget(Painter::PLAYER_FRAME_BUDGET);
  game.login("veteran");
  constexpr int GOLDEN_CHEST = 4;
  const Record<BundleRef> bundle = BundleBook::lookup(GOLDEN_CHEST);
  comeToRest(game);
  const ItemList items = prizes();

  using Reveal = RevampedShopItemsRecievedPage;
  constexpr int FRAMES_UNTIL_SUMMARY = 27 * 30;  // 27 seconds
  const auto openReveal = [&] {
    const int chest = Reveal::getChestType(bundle->crystalType);
    const PurchasedOffer offer{.bundle = bundle, .qty = 10};
    DialogManager::showDialog(make<Reveal>(items, chest, offer));
  };

  std::vector<double> times;
  for (auto _ : state) {
    const double before = threadMilliseconds();
    times = {timeFrame(game, openReveal)};
    state.counters["first_own_ms"] = threadMilliseconds() - before;
    while (times.size() < FRAMES_UNTIL_SUMMARY) times.push_back(timeFrame(game));
  }
  state.counters["first_ms"] = times[0];
  state.counters["late_frames"] = std::ranges::count_if(times, [](double t) { return t > FRAME; });
  state.counters["median_ms"] = median(times);
  state.counters["worst_ms"] = std::ranges::max(times);
}
BENCHMARK(RevealOfTen)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
