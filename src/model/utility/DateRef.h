#pragma once

#include <cmath>
#include <limits>
#include <string_view>

// A time from one date to another, on the server's clock. Either date may be missing
// (not-a-number): then the time is never now.
class DateRef {
 public:
  enum { SUNDAY, MONDAY, TUESDAY, WEDNESDAY, THURSDAY, FRIDAY, SATURDAY };

  static constexpr double NONE = std::numeric_limits<double>::quiet_NaN();

  explicit DateRef(double startDate = NONE, double endDate = NONE)
      : startDate_(startDate), endDate_(endDate) {}

  double startDate() const { return startDate_; }
  double endDate() const { return endDate_; }
  bool isDated() const { return !std::isnan(startDate_) && !std::isnan(endDate_); }  // has both

  double getMillisecondsUntilStart() const;  // below 0 once it has begun
  double getMillisecondsUntilEnd() const;
  bool isValid() const;  // now lies within it, in whole seconds

  static int getDay(std::string_view name);  // "friday"; Sunday for any other text

 private:
  double startDate_, endDate_;
};
