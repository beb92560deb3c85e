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

// Returns a time in milliseconds. Only differences between two times are meaningful.
inline double milliseconds() {
  using namespace std::chrono;
  return duration<double, std::milli>(steady_clock::now().time_since_epoch()).count();
}

inline double median(std::vector<double> times) {
  std::ranges::nth_element(times, times.begin() + times.size() / 2);
  return times[times.size() / 2];
}

// Returns the physical memory that this process uses.
inline double residentMegabytes() {
  double size = 0, resident = 0;
  std::ifstream("/proc/self/statm") >> size >> resident;
  return resident * sysconf(_SC_PAGESIZE) / (1 << 20);
}

// Returns the heap memory that this process has allocated and not freed.
inline double allocatedMegabytes() {
  const auto heap = mallinfo2();
  return double(heap.uordblks + heap.hblkhd) / (1 << 20);
}

// Paints the screen without waiting for the graphics driver.
inline void paintScreen() {
  Stage& stage = *Droskans::STAGE();
  Painter& painter = Painter::shared();
  painter.beginScreen(stage.stageWidth(), stage.stageHeight());
  stage.paint(painter);
  painter.endScreen();
}

// Draws the screen until its large pictures are finished and uploaded. Otherwise, this work would
// count towards the next measurement.
inline void comeToRest(Driver& game) {
  for (int i = 0; i < 5; ++i) {
    game.wait(200);
    game.screenshot();
  }
}
