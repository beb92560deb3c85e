/*
 * Converts epoch milliseconds to UTC text and back, in whole seconds.
 */
#include "localserver/Wire.h"

#include <cmath>
#include <ctime>

namespace localserver {

std::string dateText(double milliseconds) {
  // Drops the fraction, so 1999 becomes 1.
  const auto seconds = static_cast<std::time_t>(milliseconds / 1000);
  char text[32];
  std::strftime(text, sizeof text, "%Y-%m-%d %H:%M:%S", std::gmtime(&seconds));
  return text;
}

double dateOf(const std::string& text) {
  std::tm fields{};
  // Unlike mktime(), timegm() ignores the local time zone, matching gmtime() above.
  return strptime(text.c_str(), "%Y-%m-%d %H:%M:%S", &fields) ? timegm(&fields) * 1000.0 : NAN;
}

}  // namespace localserver
