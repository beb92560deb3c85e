#include <benchmark/benchmark.h>
#include <cstdlib>
#include <string>
#include <thread>

#include "ui/utility/Memory.h"

int main(int count, char** arguments) {
  Util::tuneMemory();
  // Without a graphics card all cores fill the pixels, as they do for a player. The driver of the
  // tests would leave it to one.
  setenv("LP_NUM_THREADS", std::to_string(std::thread::hardware_concurrency()).c_str(), 0);
  benchmark::Initialize(&count, arguments);
  if (benchmark::ReportUnrecognizedArguments(count, arguments)) return 1;
  benchmark::RunSpecifiedBenchmarks();
}
