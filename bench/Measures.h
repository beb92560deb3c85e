#pragma once

#include <fstream>
#include <malloc.h>
#include <unistd.h>

#include "runtime/core/Aside.h"
#include "tools/Driver.h"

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

// Draws the screen until its large pictures have come from the workers and have their textures, as
// they have for a player who looks at it. Else they would count towards whatever is timed next.
inline void comeToRest(Driver& game) {
  for (int i = 0; i < 5; ++i) {
    game.wait(200);
    game.screenshot();
  }
}
