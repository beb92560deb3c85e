#include "runtime/core/Numbers.h"

#include <charconv>
#include <cmath>
#include <glib.h>
#include <limits>
#include <optional>

#include "runtime/core/Text.h"

namespace {

constexpr double NOT_A_NUMBER = std::numeric_limits<double>::quiet_NaN();

template <class T>
T saturate(double value) {
  if (std::isnan(value)) return 0;
  // The largest 64-bit integer has no exact double, so compare with the next power of two.
  const double limit = std::ldexp(1.0, std::numeric_limits<T>::digits);
  if (value >= limit) return std::numeric_limits<T>::max();
  if (value <= -limit) return std::numeric_limits<T>::min();
  return static_cast<T>(value);
}

bool isDigit(char c) { return c >= '0' && c <= '9'; }

// Returns nothing unless the text consists of at most nine digits. An empty text is 0.
std::optional<int> readShortWhole(std::string_view text) {
  if (text.size() > 9) return std::nullopt;
  int value = 0;
  for (char c : text) {
    if (!isDigit(c)) return std::nullopt;
    value = value * 10 + (c - '0');
  }
  return value;
}

// Reads hexadecimal digits, such as "1F".
double readHexadecimal(std::string_view digits) {
  if (digits.empty()) return NOT_A_NUMBER;

  double value = 0;
  for (const char c : digits) {
    const int digit = g_ascii_xdigit_value(c);
    if (digit < 0) return NOT_A_NUMBER;
    value = value * 16 + digit;
  }
  return value;
}

// Reads a number without a sign.
double readDecimal(std::string_view text) {
  // Check the beginning, because `from_chars` would also accept a minus sign, "inf" and "nan".
  const bool startsLikeNumber = !text.empty() && (isDigit(text.front()) || text.front() == '.');
  if (!startsLikeNumber) return NOT_A_NUMBER;

  const char* end = text.data() + text.size();
  double value = 0;
  const auto result = std::from_chars(text.data(), end, value);
  if (result.ptr != end) return NOT_A_NUMBER;
  // `from_chars` doesn't say whether the number is too large or too close to 0.
  if (result.ec == std::errc::result_out_of_range)
    return g_ascii_strtod(std::string(text).c_str(), nullptr);
  return value;
}

}  // namespace

int toInt(double value) { return saturate<int>(value); }
std::int64_t toInt64(double value) { return saturate<std::int64_t>(value); }

double toNumber(std::string_view text) {
  // Most numbers are short and whole, so handle them first.
  if (const auto whole = readShortWhole(text)) return *whole;

  text = trimmed(text);
  if (text.empty()) return 0;

  const bool negative = text.front() == '-';
  const bool hasSign = negative || text.front() == '+';
  if (hasSign) text.remove_prefix(1);

  const bool isHexadecimal = text.starts_with("0x") || text.starts_with("0X");
  const double value = isHexadecimal ? readHexadecimal(text.substr(2)) : readDecimal(text);
  return negative ? -value : value;
}

double roundHalfUp(double value) { return std::floor(value + 0.5); }

std::string decimal(double value) {
  if (std::isnan(value)) return "NaN";
  if (std::isinf(value)) return value > 0 ? "Infinity" : "-Infinity";
  if (value == 0) return "0";

  // Write numbers with many zeros as "1e+21" instead.
  constexpr double smallestWithoutExponent = 1e-6, smallestLarge = 1e21;
  const double size = std::fabs(value);
  const bool hasManyZeros = size < smallestWithoutExponent || size >= smallestLarge;
  const auto format = hasManyZeros ? std::chars_format::scientific : std::chars_format::fixed;

  char text[32];
  const auto result = std::to_chars(text, text + sizeof text, value, format);
  return {text, result.ptr};
}
