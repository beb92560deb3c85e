#pragma once

#include <ctime>

// Returns the CPU time used by this thread, in milliseconds.
inline double threadMilliseconds() {
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return time.tv_sec * 1e3 + time.tv_nsec / 1e6;
}

// While an Aside exists, gameMilliseconds() doesn't advance. In `drive` and the tests, this leaves
// out the work of the local server and the test driver, which run on the game's thread there.
class Aside {
 public:
  Aside() {
    if (depth_ == 0) began_ = threadMilliseconds();
    ++depth_;
  }
  ~Aside() {
    --depth_;
    if (depth_ == 0) spent_ += threadMilliseconds() - began_;
  }
  Aside(const Aside&) = delete;

  // Returns the CPU time of this thread, except for work done while an Aside existed.
  static double gameMilliseconds() { return threadMilliseconds() - spent_; }

 private:
  static inline int depth_ = 0;
  static inline double began_ = 0;  // when the outermost Aside was created
  static inline double spent_ = 0;  // total time of all Asides
};
