#include <GLES2/gl2.h>
#include <algorithm>
#include <benchmark/benchmark.h>
#include <filesystem>
#include <fstream>
#include <numeric>
#include <set>

#include "bench/Measures.h"
#include "runtime/core/Census.h"
#include "runtime/core/Loop.h"
#include "runtime/storage/Files.h"
#include "tools/Script.h"

// Plays all tours five times in one process, at 1280 x 768. After the first round, the memory
// should stay constant and below 400 MB, including the local server and the graphics driver.
// Without a graphics card, LP_NO_RAST=1 skips the time for drawing.

namespace {

std::vector<std::filesystem::path> allTours() {
  const std::filesystem::directory_iterator folder(Files::project("tests/tours"));
  std::vector<std::filesystem::path> tours(begin(folder), end(folder));
  std::erase_if(tours, [](const auto& tour) { return tour.stem() == "monkey"; });  // random
  std::ranges::sort(tours);
  return tours;
}

// Plays a tour and returns its peak memory in MB, measured after each command.
double playAndMeasureMemory(const std::filesystem::path& tour, std::set<std::string>& failed) {
  int framesLeft = 0;  // must outlive the game, whose timer uses it
  Driver game(1280, 768);
  Painter::shared().setFrameBudget(Painter::PLAYER_FRAME_BUDGET);
  // A tour normally draws only its screenshots. Draw a few frames after each command, to fill the
  // caches as in a player's game.
  Timer::every(250, Window::current(), [&] {
    if (framesLeft == 0) return;
    --framesLeft;
    Window::current()->refresh();
    glFinish();
  });
  Script script(game);
  std::ifstream lines(tour);
  double most = 0;
  for (std::string line; std::getline(lines, line);) {
    if (line.empty() || line.front() == '#') continue;
    framesLeft = 8;
    try {
      script.run(line);
    } catch (const std::exception&) {
      failed.insert(tour.stem().string() + " stopped at '" + line + "'. ");
      break;
    }
    most = std::max(most, residentMegabytes());
  }
  return most;
}

void everyTourFiveTimes(benchmark::State& state) {
  std::set<std::string> failed;
  for (auto _ : state) {
    for (const std::string round : {"1", "2", "3", "4", "5"}) {
      double most = 0;
      for (const auto& tour : allTours()) most = std::max(most, playAndMeasureMemory(tour, failed));
      state.counters["most_MB_" + round] = most;
      state.counters["kept_MB_" + round] = allocatedMegabytes();
      state.counters["objects_" + round] = watchedObjects();
    }
  }
  state.counters["failed_tours"] = failed.size();
  state.SetLabel(std::accumulate(failed.begin(), failed.end(), std::string()));
}
BENCHMARK(everyTourFiveTimes)->Iterations(1)->Unit(benchmark::kSecond);

}  // namespace
