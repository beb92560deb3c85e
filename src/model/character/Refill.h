#pragma once

#include "runtime/core/Loop.h"

// Counts down to the next point. now() returns milliseconds, which are negative until the point is
// available.
class RefillClock {
 public:
  double now() const { return value_ + (Loop::now() - setAt_); }
  void set(double value) {
    value_ = value;
    setAt_ = Loop::now();
  }

 private:
  double value_ = 0, setAt_ = 0;
};

// A resource that the server refills one point at a time. The client simulates the refill between
// updates.
class Refill {
 public:
  struct Kind {
    int (*max)();
    int (*cooldown)();  // milliseconds per point
    Name change, secondsChange, millisecondsChange;
  };

  // `owner` dispatches the events. The countdown stops when `owner` is destroyed.
  Refill(Dispatcher* owner, const Kind& kind) : owner_(owner), kind_(kind) {}

  int amount() const { return amount_; }
  // Doesn't affect the countdown.
  void setAmount(int amount);
  int seconds() const { return seconds_; }
  double milliseconds() const { return clock_.now(); }
  // Sets the clock, which restarts the countdown.
  void setMilliseconds(double milliseconds);

 private:
  void addPoint();
  void countDown();
  void tick();

  Dispatcher* owner_;
  const Kind kind_;
  int amount_ = 0, seconds_ = 0;
  RefillClock clock_;
  Ref<Timer> timer_;
};
