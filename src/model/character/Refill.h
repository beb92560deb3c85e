#pragma once

#include "runtime/core/Loop.h"

// A clock of the server that runs on here: milliseconds since a point fell due, below 0 before.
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

// What the server refills by a point at a time. Between its messages the refill is counted down
// here, so that players see the amount grow and the seconds to the next point.
class Refill {
 public:
  struct Kind {
    int (*max)();
    int (*cooldown)();  // milliseconds for each point
    Name change, secondsChange, millisecondsChange;
  };

  // The events are raised on the owner, and the countdown ends with it.
  Refill(Dispatcher* owner, const Kind& kind) : owner_(owner), kind_(kind) {}

  int amount() const { return amount_; }
  // Leaves the countdown as it is.
  void setAmount(int amount);
  int seconds() const { return seconds_; }
  double milliseconds() const { return clock_.now(); }
  // Begins the countdown anew, from the amount as it is by now.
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
