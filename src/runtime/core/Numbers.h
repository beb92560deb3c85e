#pragma once

#include <cmath>
#include <cstdint>
#include <string>
#include <string_view>

// Rounds towards zero. Returns 0 for NaN, and the nearest possible integer if the value is out of
// range.
int toInt(double value);
std::int64_t toInt64(double value);

// Parses a number, ignoring surrounding whitespace. Returns 0 if the text is empty, and NaN if it
// isn't a number.
double toNumber(std::string_view text);
// Like toNumber(), but returns 0 if the text isn't a number.
inline double toReal(std::string_view text) {
  const double number = toNumber(text);
  return std::isnan(number) ? 0 : number;
}
inline int toInt(std::string_view text) { return toInt(toNumber(text)); }

// Rounds to the nearest whole number. Halves are rounded up, so -2.5 becomes -2.
double roundHalfUp(double value);

// Returns the shortest decimal text that parses back to the same number.
std::string decimal(double value);
