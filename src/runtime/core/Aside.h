#pragma once

#include <ctime>

// Returns the CPU time that this thread has used, in milliseconds. Other programs hardly affect it.
inline double threadMilliseconds() {
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return time.tv_sec * 1e3 + time.tv_nsec / 1e6;
}

// While an object of this class exists, gameMilliseconds() doesn't count the thread's work. In
// benchmarks, the server and the script run on the same thread as the game.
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
