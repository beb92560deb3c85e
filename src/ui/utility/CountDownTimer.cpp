#include "ui/utility/CountDownTimer.h"

#include <algorithm>
#include <cmath>

#include "plugins/ServerPlugin.h"

namespace {
// Returns the number of whole seconds until a date.
double secondsTo(double date) {
  constexpr double tolerance = 0.001;  // because timers may fire slightly early
  return std::floor((date - ServerPlugin::getDate()) / 1000 + tolerance);
}

}  // namespace

CountDownTimer::CountDownTimer(TextField* field, Format format, double tickMilliseconds,
                               double step)
    : format_(std::move(format)), period_(tickMilliseconds), step_(step) {
  setTextField(field);
}

// Besides showing the count, the field keeps the timer alive until another timer takes it over.
void CountDownTimer::setTextField(TextField* field) {
  static constexpr Name takenOver{"countDownTakenOver"};
  const Ref<CountDownTimer> self = this;  // the listener of the old field may be the last owner
  if (field_) field_->off(takenOver, this);
  field_ = field;
  if (!field) return;

  field->dispatch(takenOver);  // releases the field's previous timer
  // The listener owns the timer, because it contains `self`.
  field->once(takenOver, this, [self] { self->field_ = {}; });
}

void CountDownTimer::setCountDown(double seconds) {
  date_ = std::numeric_limits<double>::quiet_NaN();
  start(seconds);
}

void CountDownTimer::setCountDownTo(double date) {
  date_ = date;
  start(secondsTo(date));
}

void CountDownTimer::start(double count) {
  countedAt_ = Loop::now();
  setRemaining(count);

  // Compare the dates, because the count is already 0 during the last second.
  const bool isTimeUp = hasDate() ? date_ < ServerPlugin::getDate() : remaining_ == 0;
  if (isTimeUp)
    finish();
  else if (!timer_)
    timer_ = Timer::every(period_, this, [this] { tick(); });
}

void CountDownTimer::tick() {
  const double count = hasDate() ? secondsTo(date_) : nextCount();
  setRemaining(count);
  // The countdown is complete one tick after it has reached 0.
  if (count < 0) finish();
}

// Returns the count without the ticks since the last call.
double CountDownTimer::nextCount() {
  // Use the clock instead of counting the calls, because the machine may have been asleep.
  const double elapsedTicks = std::round((Loop::now() - countedAt_) / period_);
  countedAt_ = Loop::now();
  return remaining_ - std::max(elapsedTicks, 1.0) * step_;
}

// Stores and shows the count, which stops at 0.
void CountDownTimer::setRemaining(double count) {
  remaining_ = count > 0 ? count : 0;
  if (field_ && format_) field_->setText(format_(remaining_));
}

void CountDownTimer::finish() {
  stop();
  dispatch(event::complete);
}

void CountDownTimer::stop() {
  if (timer_) timer_->stop();
  timer_ = nullptr;
}
