/*
 * Measures a period against the server's clock in milliseconds, and turns English weekday names
 * into numbers.
 */
#include "model/utility/DateRef.h"

#include <array>
#include <cmath>

#include "plugins/ServerPlugin.h"

double DateRef::getMillisecondsUntilStart() const { return startDate_ - ServerPlugin::getDate(); }
double DateRef::getMillisecondsUntilEnd() const { return endDate_ - ServerPlugin::getDate(); }

bool DateRef::isValid() const {
  const auto seconds = [](double date) { return std::floor(date / 1000); };
  const double now = seconds(ServerPlugin::getDate());
  // The end is exclusive: a period from 5900 to 8000 is valid from 5000 up to 7999. Comparisons
  // with NaN are false, so a missing date gives false.
  return seconds(startDate_) <= now && now < seconds(endDate_);
}

int DateRef::getDay(std::string_view name) {
  constexpr std::array<std::string_view, 7> days{"sunday",   "monday", "tuesday", "wednesday",
                                                 "thursday", "friday", "saturday"};
  for (int day = SUNDAY; day <= SATURDAY; ++day)
    if (name == days[day]) return day;
  return SUNDAY;
}
