#include <benchmark/benchmark.h>
#include <cstdlib>
#include <string>
#include <thread>

#include "ui/utility/Memory.h"

int main(int count, char** arguments) {
  Util::tuneMemory();
  // Without a graphics card, draw with all cores, as a player's game does. The Driver uses only one
  // by default.
  setenv("LP_NUM_THREADS", std::to_string(std::thread::hardware_concurrency()).c_str(), 0);
  benchmark::Initialize(&count, arguments);
  if (benchmark::ReportUnrecognizedArguments(count, arguments)) return 1;
  benchmark::RunSpecifiedBenchmarks();
}
