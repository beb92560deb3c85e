#include "model/character/Refill.h"

#include <algorithm>

#include "runtime/core/Numbers.h"

void Refill::setAmount(int amount) {
  amount_ = amount;
  owner_->dispatch(kind_.change);
}

void Refill::setMilliseconds(double milliseconds) {
  clock_.set(milliseconds);
  countDown();
  owner_->dispatch(kind_.millisecondsChange);
}

// The part of a second by which a point comes early is added to the wait for the next one. Without
// a sensible wait the points would never end.
void Refill::addPoint() {
  setAmount(amount_ + 1);
  clock_.set(clock_.now() - std::max(kind_.cooldown(), 1000));
}

// Adds what is due already, then waits for the next point. A full resource waits for nothing.
void Refill::countDown() {
  if (timer_) timer_->stop();
  while (amount_ < kind_.max()) {
    if (const int seconds = toInt(-clock_.now() / 1000); seconds > 0) {
      seconds_ = seconds;
      timer_ = Timer::every(1000, owner_, [this] { tick(); });
      tick();
      return;
    }
    addPoint();
    owner_->dispatch(kind_.millisecondsChange);
  }
}

void Refill::tick() {
  // While the machine sleeps the ticks are left out, but the clock goes on.
  seconds_ = std::max(std::min(seconds_ - 1, toInt(-clock_.now() / 1000)), -1);
  owner_->dispatch(kind_.secondsChange);
  if (seconds_ >= 0) return;
  if (amount_ < kind_.max()) addPoint();  // it may have been bought full meanwhile
  setMilliseconds(clock_.now());
}
