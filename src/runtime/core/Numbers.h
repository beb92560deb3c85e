#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Cut toward zero. Not-a-number gives 0; what does not fit gives the nearest number that does.
int toInt(double value);
std::int64_t toInt64(double value);

// The number that a text holds, surrounding blanks aside; not-a-number for any other text, 0 for an
// empty one.
double toNumber(std::string_view text);
// The same with 0 for any other text.
inline double toReal(std::string_view text) {
  const double number = toNumber(text);
  return number == number ? number : 0;
}
inline int toInt(std::string_view text) { return toInt(toNumber(text)); }

// To the nearest whole number; halves go up.
double roundHalfUp(double value);

// The shortest decimal text that reads back as the same number.
std::string decimal(double value);
