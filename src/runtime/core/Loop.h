#pragma once

#include <functional>

#include "runtime/core/Dispatcher.h"

// What one turn of the loop raises on Loop::phases(), in this order. "frame" reaches every
// listener, whether it is on the stage or not.
namespace event {
inline constexpr Name input{"input"}, beforeFrame{"beforeFrame"}, tweens{"tweens"}, clips{"clips"},
    frame{"frame"}, layout{"layout"}, render{"render"};
}

// The one clock of the program and all that runs on it. It moves only when it is stepped, so a test
// decides how time passes.
class Loop {
 public:
  // Milliseconds since the start.
  static double now();
  // Milliseconds since 1970, from the same clock.
  static double wallClock();
  static void setWallClock(double milliseconds);

  static double frameRate();
  static void setFrameRate(double framesPerSecond);

  static Dispatcher& phases();

  // Lets time pass: every timer and every frame that falls due on the way runs at its own time.
  static void step(double milliseconds);
  // Lets time pass without frames, as after the machine slept; timers that fell due run once.
  static void skip(double milliseconds);
  // Milliseconds until something falls due.
  static double idle();
  // The next frame and those after it come so much later.
  static void delayFrames(double milliseconds);

  // Calls once, later: never within this call. With 0 seconds, a call that asks for itself again
  // lets no frame pass any more: nextFrame does.
  static void later(double seconds, const Object* owner, std::function<void()> call);
  // Calls at the next frame, before its listeners.
  static void nextFrame(const Object* owner, std::function<void()> call);
};

// Moves the loop on as the machine's own time goes by.
class RealTime {
 public:
  RealTime();
  // False after a pause, such as a sleep of the machine.
  bool catchUp();
  // Loop::idle(), less what has gone by since the last catchUp.
  double idle() const;

 private:
  double before_;
};

// A call that repeats while its owner lives. It starts by itself.
class Timer : public Object {
 public:
  // `times` 0 repeats for ever.
  static Ref<Timer> every(double milliseconds, const Object* owner, std::function<void()> call,
                          int times = 0);
  static Ref<Timer> once(double milliseconds, const Object* owner, std::function<void()> call) {
    return every(milliseconds, owner, std::move(call), 1);
  }

  void stop();
  // Begins a full period from now, with the count at 0.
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
  unsigned run_ = 0;  // tells a restarted timer's entries in the queue from its old ones
};
