#include <benchmark/benchmark.h>

#include "runtime/art/Art.h"

// Creates a window with about forty objects. Its drawings have already been loaded.
static void createWindow(benchmark::State& state) {
  Art::create("CharacterCreateWindow");
  for (auto _ : state) benchmark::DoNotOptimize(Art::create("CharacterCreateWindow"));
}
BENCHMARK(createWindow)->Unit(benchmark::kMicrosecond);
