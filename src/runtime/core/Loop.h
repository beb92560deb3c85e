#pragma once

#include <functional>

#include "runtime/core/Dispatcher.h"

// Events of Loop::phases(), in the order in which they are dispatched. `input` is dispatched once
// per step, and the others once per frame.
namespace event {
inline constexpr Name input{"input"}, beforeFrame{"beforeFrame"}, tweens{"tweens"}, clips{"clips"},
    frame{"frame"}, layout{"layout"}, render{"render"};
}

// The program's only clock, and everything that is scheduled on it. Time passes only in step() and
// skip(), so tests can control it.
class Loop {
 public:
  // Returns the milliseconds since the program started.
  static double now();
  // Returns the milliseconds since 1970. The value advances together with now().
  static double wallClock();
  static void setWallClock(double milliseconds);

  static double frameRate();
  static void setFrameRate(double framesPerSecond);

  static Dispatcher& phases();

  // Advances the clock, running every timer and frame when it is due.
  static void step(double milliseconds);
  // Advances the clock without running any frames, for example after the machine was asleep.
  // Overdue timers run once in the next step.
  static void skip(double milliseconds);
  // Returns the milliseconds until the next timer or frame is due.
  static double idle();
  // Delays the next frame and all frames after it.
  static void delayFrames(double milliseconds);

  // Calls a function once after a delay. Don't use a delay of 0 for a function that schedules
  // itself again, because no frame would ever run.
  static void later(double seconds, const Object* owner, std::function<void()> call);
  // Calls a function at the start of the next frame.
  static void nextFrame(const Object* owner, std::function<void()> call);
};

// Advances the loop in real time.
class RealTime {
 public:
  RealTime();
  // Advances the loop to the present. Returns false after a long pause, for example if the machine
  // was asleep.
  bool catchUp();
  // Returns Loop::idle() minus the time since the last catchUp().
  double idle() const;

 private:
  double before_;
};

// Calls a function at regular intervals until it is stopped or its owner is destroyed.
class Timer : public Object {
 public:
  // Starts a timer. It repeats forever if `times` is 0.
  static Ref<Timer> every(double milliseconds, const Object* owner, std::function<void()> call,
                          int times = 0);
  static Ref<Timer> once(double milliseconds, const Object* owner, std::function<void()> call) {
    return every(milliseconds, owner, std::move(call), 1);
  }

  void stop();
  // Starts a new interval now and resets the number of calls to 0.
  void restart();
  void setPeriod(double milliseconds) { period_ = milliseconds; }
  bool running() const { return running_; }

 private:
  friend class Loop;
  friend class TimerQueue;
  template <class T, class... A>
  friend Ref<T> make(A&&... arguments);

  Timer(double milliseconds, const Object* owner, std::function<void()> call, int times)
      : owner_(owner), call_(std::move(call)), period_(milliseconds), times_(times) {}

  Bond owner_;
  std::function<void()> call_;
  double period_;
  int times_;
  int fired_ = 0;
  bool running_ = false;
  unsigned run_ = 0;  // number of restarts, used to ignore outdated queue entries
};
