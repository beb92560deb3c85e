#pragma once

#include <limits>
#include <string>

#include "runtime/core/Loop.h"
#include "runtime/display/TextField.h"
#include "utility/Format.h"

// Writes a count into a text field, down to 0, and raises `complete` one tick later. The field
// keeps its countdown, so nobody else has to; another one that is given the field takes its place.
class CountDownTimer : public Dispatcher {
 public:
  using Format = std::function<std::string(double)>;

  // Each tick takes the step off the count.
  explicit CountDownTimer(TextField* field = nullptr, Format format = Util::timeFormat,
                          double tickMilliseconds = 1000, double step = 1);

  // Count down some seconds, or to a date of the server's clock. While a count runs, the new one
  // takes over at its next tick. A count that is over already completes at once.
  void setCountDown(double seconds);
  void setCountDownTo(double date);
  void setTextField(TextField* field);
  // Ends without an event.
  void stop();
  double remaining() const { return remaining_; }

 private:
  void start(double count);
  void tick();
  void write(double count);
  void finish();

  Weak<TextField> field_;
  Format format_;
  double period_, step_;
  double remaining_ = 0, countedAt_ = 0;
  double date_ = std::numeric_limits<double>::quiet_NaN();
  Ref<Timer> timer_;
};
