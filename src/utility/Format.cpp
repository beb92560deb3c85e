/*
 * Builds display strings from numbers, times and short texts, without keeping any state between
 * calls. The number functions take plain digits from decimal() or std::to_string() and edit that
 * text. The time functions first split the time with Parts, which raises negative values to 0, and
 * then pick the units to show.
 */
#include "utility/Format.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <cmath>

#include "runtime/core/Numbers.h"

namespace Util {
namespace {

// A time in seconds, split into its units.
struct Parts {
  explicit Parts(double time) : total(std::max(toInt(time), 0)) {}

  int total;
  // Members are initialised in the order of declaration, so total must stay before the units and
  // hours before days. For 93784 seconds, this gives 4 seconds, 3 minutes, 26 hours and 1 day.
  int seconds = total % 60;
  int minutes = total % 3600 / 60;
  int hours = total / 3600;  // includes the hours of all days
  int days = hours / 24;
};

}  // namespace

std::string numberFormat(double value) {
  std::string text = decimal(std::fabs(value));
  // Without a point or exponent, find_first_of() returns npos, and the whole text counts as
  // digits.
  const auto wholeDigits = static_cast<int>(std::min(text.find_first_of(".e"), text.size()));
  // Works from the right, so that an inserted comma doesn't shift the places still to come:
  // 1234567 gets commas at 4 and then 1, which gives 1,234,567.
  for (int at = wholeDigits - 3; at > 0; at -= 3) text.insert(at, ",");
  return value < 0 ? "-" + text : text;
}

std::string numberAbbreviation(double value, double threshold) {
  constexpr std::array letters{"", "K", "M", "G", "T", "P", "E"};
  std::size_t letter = 0;
  // The threshold also applies to the value already divided: with 10000, 1234567 becomes 1234K and
  // not 1M. The second condition keeps huge values from reading past the last letter.
  while (value >= threshold && letter + 1 < letters.size()) {
    value = std::floor(value / 1000);
    ++letter;
  }
  return decimal(value) + letters[letter];
}

int wholePercent(double share) {
  constexpr double tolerance = 1e-9;  // 0.29 * 100 is slightly less than 29
  return toInt(share * 100 + tolerance);
}

std::string numberSuffix(int number) {
  constexpr std::array suffixes{"st", "nd", "rd", "th"};
  return number >= 1 && number <= 4 ? std::to_string(number) + suffixes[number - 1] : "";
}

std::string intToNumberString(int number) {
  constexpr std::array words{"one", "two",   "three", "four", "five",
                             "six", "seven", "eight", "nine", "ten"};
  return number >= 1 && number <= 10 ? words[number - 1] : "";
}

// There is no numeral for 0, so it becomes an empty text.
std::string intToRoman(int number) {
  if (number < 0 || number > 3999) return std::to_string(number);
  // Sorted from large to small with the subtractive pairs in between, so taking the largest value
  // that fits is enough: 1994 becomes M, CM, XC, IV.
  constexpr struct {
    int value;
    const char* digits;
  } numerals[] = {{1000, "M"}, {900, "CM"}, {500, "D"}, {400, "CD"}, {100, "C"},
                  {90, "XC"},  {50, "L"},   {40, "XL"}, {10, "X"},   {9, "IX"},
                  {5, "V"},    {4, "IV"},   {1, "I"}};
  std::string text;
  for (const auto& [value, digits] : numerals) {
    while (number >= value) {
      text += digits;
      number -= value;
    }
  }
  return text;
}

std::string fillIn(std::string text, std::string_view mark, std::string_view value) {
  std::size_t at = text.find(mark);
  while (at != text.npos) {
    text.replace(at, mark.size(), value);
    at = text.find(mark, at + value.size());  // the value may contain the mark itself
  }
  return text;
}

std::string plural(std::string_view text, double count) {
  return std::string(text) + (count == 1 ? "" : "s");
}

std::string formatStrings(const std::vector<std::string>& items) {
  std::string text;
  for (std::size_t i = 0; i < items.size(); ++i) {
    const bool isLast = i + 1 == items.size();
    if (i > 0) text += isLast ? " and " : ", ";
    text += items[i];
  }
  return text;
}

std::string toTitleCase(std::string_view text) {
  std::string title(text);
  bool startsWord = true;
  for (char& c : title) {
    // toupper() and tolower() are undefined for negative values other than EOF, which a plain char
    // may hold.
    const auto letter = static_cast<unsigned char>(c);
    c = static_cast<char>(startsWord ? std::toupper(letter) : std::tolower(letter));
    startsWord = c == ' ';
  }
  return title + ' ';  // the messages that contain a title have no space after it
}

std::string parseName(std::string_view name, std::string_view tag) {
  if (tag.empty()) return std::string(name);
  return "[" + std::string(tag) + "]" + std::string(name);
}

std::string padZeroes(std::string_view text, int width, bool left) {
  // The count is raised to 0 because a negative one would turn into a huge size; longer texts stay
  // uncut.
  const std::string zeroes(std::max(width - static_cast<int>(text.size()), 0), '0');
  return left ? zeroes + std::string(text) : std::string(text) + zeroes;
}

std::string addLeadingZeroes(int number, int width) {
  return padZeroes(std::to_string(number), width);
}

std::string doubleDigitFormat(unsigned number) { return padZeroes(std::to_string(number), 2); }

std::string timeFormat(double time) {
  const Parts parts(time);
  const std::string seconds = ":" + doubleDigitFormat(parts.seconds);
  if (parts.hours == 0) return std::to_string(parts.minutes) + seconds;
  return std::to_string(parts.hours) + ":" + doubleDigitFormat(parts.minutes) + seconds;
}

std::string prettyTimeFormat(double time) {
  const Parts parts(time);
  constexpr int twoDays = 2 * 24 * 60 * 60;
  // Exactly two days still shows as 48:00:00, and one second more as 2 Days.
  return parts.total > twoDays ? std::to_string(parts.days) + " Days" : timeFormat(time);
}

std::string timeFormatShort(double time, bool shortForm) {
  if (std::isnan(time)) return "Unknown";
  const Parts parts(time);
  const struct {
    int count;
    const char* unit;
  } longUnits[] = {{parts.days / 365, " Year"},
                   {parts.days / 30, " Month"},
                   {parts.days / 7, " Week"},
                   {parts.days, " Day"},
                   {parts.hours, shortForm ? " hr" : " Hour"}};
  // The first unit that isn't zero wins and the rest is dropped, so 59 days is 1 Month.
  for (const auto& [count, unit] : longUnits) {
    if (count > 0) return plural(numberFormat(count) + unit, count);
  }

  const std::string minutes = std::to_string(parts.minutes);
  const std::string seconds = std::to_string(parts.seconds);
  if (shortForm) return parts.minutes > 0 ? minutes + " m" : seconds + " s";
  if (parts.minutes > 0) return plural(minutes + " Minute", parts.minutes);
  return plural(seconds + " Second", parts.seconds);
}

std::string timeAbbreviation(double time) {
  if (toInt(time) < 0) return "-";
  const Parts parts(time);
  // Adds one to the started unit, so the result is an upper limit: 5400 seconds gives 2h, and 0
  // gives 1s.
  if (parts.days > 0) return std::to_string(parts.days + 1) + "d";
  if (parts.hours > 0) return std::to_string(parts.hours + 1) + "h";
  if (parts.minutes > 0) return std::to_string(parts.minutes + 1) + "m";
  return std::to_string(parts.seconds + 1) + "s";
}

}  // namespace Util
