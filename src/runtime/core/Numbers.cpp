#include "runtime/core/Numbers.h"

#include <charconv>
#include <cmath>
#include <limits>

namespace {
template <class T>
T saturate(double value) {
  if (std::isnan(value)) return 0;
  // The largest 64-bit integer has no exact double, so compare with the next power of two.
  const double limit = std::ldexp(1.0, std::numeric_limits<T>::digits);
  if (value >= limit) return std::numeric_limits<T>::max();
  if (value <= -limit) return std::numeric_limits<T>::min();
  return static_cast<T>(value);
}
}  // namespace

int toInt(double value) { return saturate<int>(value); }
std::int64_t toInt64(double value) { return saturate<std::int64_t>(value); }

double toNumber(std::string_view text) {
  // Most numbers are short and whole, so handle them first.
  int whole = 0;
  std::size_t digits = 0;
  for (; digits < text.size() && text[digits] >= '0' && text[digits] <= '9' && digits < 9; ++digits)
    whole = whole * 10 + (text[digits] - '0');
  if (digits == text.size()) return whole;

  constexpr std::string_view blanks = " \t\r\n";
  const auto first = text.find_first_not_of(blanks);
  if (first == text.npos) return 0;
  text = text.substr(first, text.find_last_not_of(blanks) - first + 1);
  const bool negative = text.front() == '-';
  if (negative || text.front() == '+') text.remove_prefix(1);
  constexpr double none = std::numeric_limits<double>::quiet_NaN();
  if (text.empty() || text.front() == '-' || text.front() == '+') return none;

  const char* end = text.data() + text.size();
  double value = 0;
  std::from_chars_result result{};
  if (text.starts_with("0x") || text.starts_with("0X")) {
    std::uint64_t bits = 0;
    result = std::from_chars(text.data() + 2, end, bits, 16);
    value = static_cast<double>(bits);
  } else if ((text.front() >= '0' && text.front() <= '9') || text.front() == '.') {
    result = std::from_chars(text.data(), end, value);
  } else {
    return none;  // `from_chars` would accept "inf" and "nan"
  }
  if (result.ptr != end) return none;
  if (result.ec == std::errc::result_out_of_range)
    value = text.find("e-") == text.npos ? std::numeric_limits<double>::infinity() : 0;
  else if (result.ec != std::errc{})
    return none;
  return negative ? -value : value;
}

double roundHalfUp(double value) { return std::floor(value + 0.5); }

std::string decimal(double value) {
  if (std::isnan(value)) return "NaN";
  if (std::isinf(value)) return value > 0 ? "Infinity" : "-Infinity";
  if (value == 0) return "0";
  char text[32];
  const double size = std::fabs(value);
  const auto format =
      size >= 1e-6 && size < 1e21 ? std::chars_format::fixed : std::chars_format::scientific;
  const auto result = std::to_chars(text, text + sizeof text, value, format);
  return {text, result.ptr};
}
