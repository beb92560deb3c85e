#include <GLES2/gl2.h>
#include <algorithm>
#include <benchmark/benchmark.h>
#include <chrono>

#include "model/bundles/BundleBook.h"
#include "model/item/ItemBook.h"
#include "tools/Driver.h"
#include "ui/dialog/DialogManager.h"
#include "ui/shop/RevampedShopItemsRecievedPage.h"

// Every frame of a ten-fold summon at 1280 x 768, from the closed crystal to the finished summary,
// with pets that were never drawn before. None may take longer than the 33 ms that it lasts.
static void RevealOfTen(benchmark::State& state) {
  using Clock = std::chrono::steady_clock;
  constexpr double frame = 1000.0 / 30;
  constexpr int frames = 27 * 30;
  Driver game(1280, 768);
  Painter::shared().setPatience(Painter::PLAYERS_PATIENCE);
  game.login("veteran");
  Window::current()->refresh();
  ItemList items;
  for (int i = 0; i < 10; ++i)
    items.push_back(make<ItemData>(
        ItemBook::lookup(31 + i, i % 3 == 2 ? ItemRef::ITEM_TYPE_SHARD : ItemRef::ITEM_TYPE_PET)));

  double worst = 0, sum = 0;
  int late = 0;
  for (auto _ : state) {
    for (int i = 0; i < frames; ++i) {
      const auto start = Clock::now();
      if (i == 0)
        DialogManager::showDialog(
            make<RevampedShopItemsRecievedPage>(BundleBook::lookup(4), items, 10));
      game.wait(frame);
      Window::current()->refresh();
      glFinish();
      const double took = std::chrono::duration<double, std::milli>(Clock::now() - start).count();
      if (i == 0) state.counters["first_ms"] = took;
      worst = std::max(worst, took);
      sum += took;
      late += took > frame;
    }
  }
  state.counters["worst_ms"] = worst;
  state.counters["mean_ms"] = sum / frames;
  state.counters["late_frames"] = late;
}
BENCHMARK(RevealOfTen)->Iterations(1)->Unit(benchmark::kMillisecond);
