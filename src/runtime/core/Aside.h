#pragma once

#include <ctime>

// Returns the CPU time used by this thread, in milliseconds.
inline double threadMilliseconds() {
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return time.tv_sec * 1e3 + time.tv_nsec / 1e6;
}

// While an Aside exists, gameMilliseconds() doesn't advance. Used by the local server and the test
// driver, which run on the game's thread.
class Aside {
 public:
  Aside() {
    if (depth_++ == 0) began_ = threadMilliseconds();
  }
  ~Aside() {
    if (--depth_ == 0) spent_ += threadMilliseconds() - began_;
  }
  Aside(const Aside&) = delete;

  // Returns the CPU time of this thread, except for work done while an Aside existed.
  static double gameMilliseconds() { return threadMilliseconds() - spent_; }

 private:
  static inline int depth_ = 0;
  static inline double began_ = 0, spent_ = 0;
};
