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

// The field owns its timer: its listener contains a reference to the timer, and is removed when
// another timer takes over the field.
void CountDownTimer::setTextField(TextField* field) {
  static constexpr Name takenOver{"countDownTakenOver"};
  const Ref<CountDownTimer> self = this;  // the old field may hold the last reference
  if (field_) field_->off(takenOver, this);
  field_ = field;
  if (!field) return;

  field->dispatch(takenOver);  // releases the previous timer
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

  // Less than a second before the date, the count is already 0, but the time isn't up yet.
  const bool hasDate = !std::isnan(date_);
  const bool isDateAhead = hasDate && date_ >= ServerPlugin::getDate();
  if (remaining_ == 0 && !isDateAhead)
    finish();
  else if (!timer_)
    timer_ = Timer::every(period_, this, [this] { tick(); });
}

void CountDownTimer::tick() {
  // Use the clock instead of counting ticks, because the machine may have been asleep.
  const double elapsedTicks = std::round((Loop::now() - countedAt_) / period_);
  const double ticks = std::max(elapsedTicks, 1.0);
  countedAt_ = Loop::now();

  const bool hasDate = !std::isnan(date_);
  const double count = hasDate ? secondsTo(date_) : remaining_ - ticks * step_;
  setRemaining(count);
  // The countdown is complete one tick after it has reached 0.
  if (count < 0) finish();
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
