#include <benchmark/benchmark.h>

#include "runtime/art/Art.h"

// A window with about forty objects, after the first time.
static void createWindow(benchmark::State& state) {
  Art::create("CharacterCreateWindow");
  for (auto _ : state) benchmark::DoNotOptimize(Art::create("CharacterCreateWindow"));
}
BENCHMARK(createWindow)->Unit(benchmark::kMicrosecond);
