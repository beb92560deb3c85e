#pragma once

#include <algorithm>
#include <chrono>
#include <fstream>
#include <malloc.h>
#include <unistd.h>
#include <vector>

#include "Droskans.h"
#include "runtime/core/Aside.h"
#include "runtime/render/Painter.h"
#include "tools/Driver.h"

constexpr double FRAME = 1000.0 / 30;

// Since some moment in the past.
inline double milliseconds() {
  using namespace std::chrono;
  return duration<double, std::milli>(steady_clock::now().time_since_epoch()).count();
}

inline double median(std::vector<double> times) {
  std::ranges::nth_element(times, times.begin() + times.size() / 2);
  return times[times.size() / 2];
}

// What the process takes from the machine.
inline double residentMegabytes() {
  double size = 0, resident = 0;
  std::ifstream("/proc/self/statm") >> size >> resident;
  return resident * sysconf(_SC_PAGESIZE) / (1 << 20);
}

// What it has allocated and not freed.
inline double allocatedMegabytes() {
  const auto heap = mallinfo2();
  return double(heap.uordblks + heap.hblkhd) / (1 << 20);
}

// Up to where the graphics driver has all that it is to draw.
inline void paintScreen() {
  Stage& stage = *Droskans::STAGE();
  Painter& painter = Painter::shared();
  painter.beginScreen(stage.stageWidth(), stage.stageHeight());
  stage.paint(painter);
  painter.endScreen();
}

// Draws the screen until its large pictures have come from the workers and have their textures, as
// they have for a player who looks at it. Else they would count towards whatever is timed next.
inline void comeToRest(Driver& game) {
  for (int i = 0; i < 5; ++i) {
    game.wait(200);
    game.screenshot();
  }
}
