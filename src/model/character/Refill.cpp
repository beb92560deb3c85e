#include "model/character/Refill.h"

#include <algorithm>

#include "runtime/core/Numbers.h"

namespace {

// Returns the seconds until the next point. The clock is negative until then.
int secondsLeft(const RefillClock& clock) { return toInt(-clock.now() / 1000); }

}  // namespace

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

  // This ends because each point adds its cooldown to the time that is left.
  while (amount_ < kind_.max() && secondsLeft(clock_) <= 0) {
    addPoint();
    owner_->dispatch(kind_.millisecondsChange);
  }
  if (amount_ >= kind_.max()) return;

  seconds_ = secondsLeft(clock_);
  timer_ = Timer::every(1000, owner_, [this] { tick(); });
  tick();
}

void Refill::tick() {
  // There are no ticks while the computer sleeps, but the clock keeps running.
  const int left = std::min(seconds_ - 1, secondsLeft(clock_));
  const bool isOver = left < 0;
  seconds_ = isOver ? -1 : left;
  owner_->dispatch(kind_.secondsChange);
  if (!isOver) return;

  if (amount_ < kind_.max()) addPoint();  // a purchase may have filled it already
  setMilliseconds(clock_.now());          // restarts the countdown
}
