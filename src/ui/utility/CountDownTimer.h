#pragma once

#include <cmath>
#include <limits>
#include <string>

#include "runtime/core/Loop.h"
#include "runtime/display/TextField.h"
#include "utility/Format.h"

// Shows a countdown in a text field and dispatches `complete` one tick after it reaches 0. The text
// field keeps the timer alive until another timer takes over the field.
class CountDownTimer : public Dispatcher {
 public:
  using Format = std::function<std::string(double)>;

  // Each tick reduces the count by `step`.
  explicit CountDownTimer(TextField* field = nullptr, Format format = Util::timeFormat,
                          double tickMilliseconds = 1000, double step = 1);

  // Counts down a number of seconds, or to a date on the server's clock. Replaces any running
  // countdown. If the time is already up, dispatches `complete` immediately.
  void setCountDown(double seconds);
  void setCountDownTo(double date);
  void setTextField(TextField* field);
  // Stops the countdown without dispatching `complete`.
  void stop();
  double remaining() const { return remaining_; }

 private:
  void start(double count);
  void tick();
  bool hasDate() const { return !std::isnan(date_); }
  double nextCount();
  void setRemaining(double count);
  void finish();

  Weak<TextField> field_;
  Format format_;
  double period_, step_;
  double remaining_ = 0, countedAt_ = 0;
  // End of the countdown, or NaN if it only counts seconds.
  double date_ = std::numeric_limits<double>::quiet_NaN();
  Ref<Timer> timer_;
};
