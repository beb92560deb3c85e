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

// Adds a point and restarts the clock for the next one. The cooldown is at least a second, because
// 0 would refill everything at once.
void Refill::addPoint() {
  setAmount(amount_ + 1);
  clock_.set(clock_.now() - std::max(kind_.cooldown(), 1000));
}

// Adds the points that are already available, and starts counting down to the next one if the
// resource isn't full.
void Refill::countDown() {
  if (timer_) timer_->stop();

  while (amount_ < kind_.max()) {
    const int secondsLeft = toInt(-clock_.now() / 1000);
    if (secondsLeft > 0) {
      seconds_ = secondsLeft;
      timer_ = Timer::every(1000, owner_, [this] { tick(); });
      tick();
      return;
    }

    addPoint();
    owner_->dispatch(kind_.millisecondsChange);
  }
}

void Refill::tick() {
  // There are no ticks while the computer sleeps, but the clock keeps running.
  const int secondsLeft = toInt(-clock_.now() / 1000);
  seconds_ = std::max(std::min(seconds_ - 1, secondsLeft), -1);
  owner_->dispatch(kind_.secondsChange);
  if (seconds_ >= 0) return;

  if (amount_ < kind_.max()) addPoint();  // a purchase may have filled it already
  setMilliseconds(clock_.now());          // restarts the countdown
}
