#include <benchmark/benchmark.h>

#include "runtime/art/Art.h"

// Creates a window with about forty objects, which was created once before.
static void createWindow(benchmark::State& state) {
  Art::create("CharacterCreateWindow");
  for (auto _ : state) benchmark::DoNotOptimize(Art::create("CharacterCreateWindow"));
}
BENCHMARK(createWindow)->Unit(benchmark::kMicrosecond);
