#pragma once

#include <cmath>
#include <limits>
#include <string_view>

// A period between two dates on the server's clock. isValid() returns false if a date is missing.
class DateRef {
 public:
  enum { SUNDAY, MONDAY, TUESDAY, WEDNESDAY, THURSDAY, FRIDAY, SATURDAY };

  static constexpr double NONE = std::numeric_limits<double>::quiet_NaN();

  explicit DateRef(double startDate = NONE, double endDate = NONE)
      : startDate_(startDate), endDate_(endDate) {}

  double startDate() const { return startDate_; }
  double endDate() const { return endDate_; }
  bool isDated() const { return !std::isnan(startDate_) && !std::isnan(endDate_); }

  double getMillisecondsUntilStart() const;  // negative after the start
  double getMillisecondsUntilEnd() const;
  bool isValid() const;  // true during the period, rounded to seconds

  static int getDay(std::string_view name);  // FRIDAY for "friday"; SUNDAY if unknown

 private:
  double startDate_, endDate_;
};
