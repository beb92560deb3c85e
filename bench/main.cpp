#include <benchmark/benchmark.h>
#include <cstdlib>
#include <string>
#include <thread>

#include "ui/utility/Memory.h"

int main(int count, char** arguments) {
  Util::tuneMemory();
  // Without a graphics card, all cores draw, as in a player's game. The Driver would use only one.
  setenv("LP_NUM_THREADS", std::to_string(std::thread::hardware_concurrency()).c_str(), 0);
  benchmark::Initialize(&count, arguments);
  if (benchmark::ReportUnrecognizedArguments(count, arguments)) return 1;
  benchmark::RunSpecifiedBenchmarks();
}
