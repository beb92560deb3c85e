#pragma once

#include <ctime>

// What this thread has worked so far, in milliseconds; a busy machine changes little about it.
inline double threadMilliseconds() {
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return time.tv_sec * 1e3 + time.tv_nsec / 1e6;
}

// While it lives, the thread works on something that a player's game doesn't have to do: in a
// benchmark, server and script share its thread.
class Aside {
 public:
  Aside() {
    if (depth_++ == 0) began_ = threadMilliseconds();
  }
  ~Aside() {
    if (--depth_ == 0) spent_ += threadMilliseconds() - began_;
  }
  Aside(const Aside&) = delete;

  // The thread's time without that.
  static double gameMilliseconds() { return threadMilliseconds() - spent_; }

 private:
  static inline int depth_ = 0;
  static inline double began_ = 0, spent_ = 0;
};
