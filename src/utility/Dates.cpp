#include "utility/Dates.h"

#include <algorithm>
#include <array>
#include <clocale>
#include <cmath>
#include <cstdio>
#include <limits>
#include <optional>
#include <vector>

#include "plugins/ServerPlugin.h"
#include "runtime/core/Numbers.h"
#include "runtime/core/Text.h"
#include "utility/Format.h"

namespace Util {
namespace {

constexpr double NO_DATE = std::numeric_limits<double>::quiet_NaN();
constexpr double DAY = 86'400'000;
constexpr const char* DIGITS = "0123456789";
constexpr std::array monthNameArray{"January",   "February", "March",    "April",
                                    "May",       "June",     "July",     "August",
                                    "September", "October",  "November", "December"};

constexpr std::array dayNames{"Sunday",   "Monday", "Tuesday", "Wednesday",
                              "Thursday", "Friday", "Saturday"};

// Returns the index of the name that starts with the word, or -1. The word must have at least three
// letters.
template <class Names>
int findName(const Names& names, std::string_view word) {
  if (word.size() < 3) return -1;
  for (std::size_t i = 0; i < names.size(); ++i) {
    const std::string_view beginning = std::string_view(names[i]).substr(0, word.size());
    if (sameIgnoringCase(beginning, word)) return static_cast<int>(i);
  }
  return -1;
}

// Adds an amount to one of the fields, such as the day of the month.
double shifted(double date, int std::tm::*field, int amount) {
  if (amount == 0) return date;

  std::tm fields = localFields(date);
  const double sum = static_cast<double>(fields.*field) + amount;
  fields.*field = toInt(sum);  // limits a sum that doesn't fit into an int

  const double milliseconds = date - std::floor(date / 1000) * 1000;  // not part of the fields
  return fromLocalFields(fields) + milliseconds;
}

// Reads an offset such as "+0100" or "-07:00", and returns it in seconds.
std::optional<int> readOffset(std::string_view text) {
  std::string offset(text);
  std::erase(offset, ':');
  const bool hasSign = offset.starts_with('+') || offset.starts_with('-');
  const bool hasFourDigits =
      offset.size() == 5 && offset.find_first_not_of(DIGITS, 1) == offset.npos;
  if (!hasSign || !hasFourDigits) return std::nullopt;

  const int hours = toInt(offset.substr(1, 2)), minutes = toInt(offset.substr(3, 2));
  const int seconds = hours * 3600 + minutes * 60;
  return offset.starts_with('-') ? -seconds : seconds;
}

// Returns the offset of a time zone in seconds. Accepts "Z", "GMT", "+0100", "UTC-07:00" and "PDT".
std::optional<int> readZone(std::string_view text) {
  constexpr struct {
    std::string_view name;
    int hours;
  } zones[] = {{"", 0},     {"Z", 0},    {"EDT", -4}, {"EST", -5}, {"CDT", -5},
               {"CST", -6}, {"MDT", -6}, {"MST", -7}, {"PDT", -7}, {"PST", -8}};
  if (text.starts_with("GMT") || text.starts_with("UTC")) text.remove_prefix(3);
  for (const auto& [name, hours] : zones) {
    if (text == name) return hours * 3600;
  }
  return readOffset(text);
}

// Splits a date such as "Tue, 21 Mar 2016" or "2016-03-21T14:05:09Z" into its words.
std::vector<std::string> wordsOf(std::string_view date) {
  std::vector<std::string> words(1);
  for (const char c : date) {
    std::string& word = words.back();
    // A T between date and time separates two words, but not the one in "Tue".
    const bool followsDigit = !word.empty() && word.back() >= '0' && word.back() <= '9';
    const bool endsWord = c == ' ' || c == ',' || (c == 'T' && followsDigit);
    if (endsWord)
      words.emplace_back();
    else
      word += c;
  }
  std::erase(words, "");
  return words;
}

// Reads a date whose words may be in any order.
class DateReader {
 public:
  bool read(const std::string& word) {
    return readDay(word) || readTime(word) || readNumber(word) || readName(word) || setZone(word);
  }

  // Returns NO_DATE if a part is missing or impossible.
  double date() const {
    const bool hasDay = year_ >= 1000 && month_ >= 1 && month_ <= 12 && day_ >= 1 && day_ <= 31;
    const bool hasTime =
        hour_ >= 0 && hour_ <= 24 && minute_ >= 0 && minute_ < 60 && second_ >= 0 && second_ <= 60;
    if (!hasDay || !hasTime) return NO_DATE;

    std::tm fields{};
    fields.tm_year = year_ - 1900;
    fields.tm_mon = month_ - 1;
    fields.tm_mday = day_;
    fields.tm_hour = hour_;
    fields.tm_min = minute_;
    fields.tm_sec = static_cast<int>(second_);

    const double milliseconds = std::floor((second_ - fields.tm_sec) * 1000 + 0.5);
    const double date = zone_ ? (timegm(&fields) - *zone_) * 1000.0 : fromLocalFields(fields);
    return date + milliseconds;
  }

 private:
  // Reads "2016-03-21" or "3/21/2016".
  bool readDay(const std::string& word) {
    int first = 0, second = 0, third = 0, end = 0;
    const int count =
        std::sscanf(word.c_str(), "%4d%*1[/-]%2d%*1[/-]%4d%n", &first, &second, &third, &end);
    if (count != 3) return false;

    const bool startsWithYear = first > 31;
    if (startsWithYear) {
      year_ = first;
      month_ = second;
      day_ = third;
    } else {
      month_ = first;
      day_ = second;
      year_ = third;
    }
    return end == static_cast<int>(word.size());
  }

  // Reads "14:05" or "14:05:09.0". A time zone may follow immediately.
  bool readTime(const std::string& word) {
    int hour = 0, minute = 0, end = 0;
    if (std::sscanf(word.c_str(), "%2d:%2d%n", &hour, &minute, &end) != 2) return false;
    hour_ = hour;
    minute_ = minute;

    std::size_t zone = end;  // index at which the time zone starts
    if (word[end] == ':') {
      const std::size_t seconds = end + 1;
      zone = std::min(word.find_first_not_of("0123456789.", seconds), word.size());
      second_ = toNumber(word.substr(seconds, zone - seconds));
    }
    return zone == word.size() || setZone(word.substr(zone));
  }

  // Reads a year or a day of the month.
  bool readNumber(const std::string& word) {
    if (word.find_first_not_of(DIGITS) != word.npos) return false;
    if (word.size() > 2)
      year_ = toInt(word);
    else
      day_ = toInt(word);
    return true;
  }

  // Reads "AM", "PM", a month or a weekday. The weekday isn't needed.
  bool readName(const std::string& word) {
    if (word == "AM" || word == "PM") {
      hour_ %= 12;  // 12 AM is midnight
      if (word == "PM") hour_ += 12;
      return true;
    }
    const int month = findName(monthNameArray, word);
    if (month >= 0) month_ = month + 1;
    return month >= 0 || findName(dayNames, word) >= 0;
  }

  bool setZone(const std::string& word) {
    zone_ = readZone(word);
    return zone_.has_value();
  }

  int year_ = 0, month_ = 0, day_ = 0, hour_ = 0, minute_ = 0;
  double second_ = 0;
  std::optional<int> zone_;  // offset in seconds; empty for local time
};

}  // namespace

std::tm localFields(double date) {
  std::tm fields{};
  const std::time_t seconds = toInt64(std::floor(date / 1000));
  localtime_r(&seconds, &fields);
  return fields;
}

double fromLocalFields(std::tm fields) {
  fields.tm_isdst = -1;  // let mktime() find out whether it is summer time
  fields.tm_wday = -1;   // set by mktime() if the date exists
  const std::time_t seconds = std::mktime(&fields);
  const bool exists = fields.tm_wday >= 0;
  return exists ? seconds * 1000.0 : NO_DATE;
}

double dateToNumber() { return ServerPlugin::getDate(); }

double dateToFutureNumber(int days, int hours, int minutes, int seconds) {
  double date = shifted(dateToNumber(), &std::tm::tm_mday, days);
  date = shifted(date, &std::tm::tm_hour, hours);
  date = shifted(date, &std::tm::tm_min, minutes);
  return shifted(date, &std::tm::tm_sec, seconds);
}

bool numDaysPassed(double date, int days) { return dateToFutureNumber(-days, 0, 0, 0) >= date; }

std::string timeOfDay(double date) {
  const std::tm time = localFields(date);
  return doubleDigitFormat(time.tm_hour) + ":" + doubleDigitFormat(time.tm_min) + ":" +
         doubleDigitFormat(time.tm_sec);
}

std::string getServerTimestamp() { return timeOfDay(dateToNumber()); }

std::string localeDateTime(double date) {
  if (std::isnan(date)) return "";
  // Don't change the locale of the whole program, because numbers in files are read in the "C"
  // locale.
  static const locale_t playerLocale = newlocale(LC_TIME_MASK, "", nullptr);
  const std::tm time = localFields(date);
  char text[128];
  std::size_t length = 0;
  if (playerLocale)
    length = strftime_l(text, sizeof text, "%x %X", &time, playerLocale);
  else
    length = strftime(text, sizeof text, "%x %X", &time);
  return {text, length};
}

double parseDate(std::string_view text) {
  DateReader reader;
  for (const std::string& word : wordsOf(text)) {
    const bool isValid = reader.read(word);
    if (!isValid) return NO_DATE;
  }
  return reader.date();
}

double parseServerDate(const std::string& text) {
  // If the text contains a time zone, it overrides "UTC", because parseDate() uses the last one.
  return parseDate("UTC " + text);
}

// A device shows dates in its own time zone. If this is UTC+2, 12:00 UTC becomes 10:00 UTC, so that
// the device shows it as 12:00.
double localizeDate(double date) { return date - localFields(date).tm_gmtoff * 1000.0; }

double utcDay(double date) { return std::floor(date / DAY); }

int secondsToMidnight() {
  const double now = dateToNumber();
  const double sinceMidnight = now - utcDay(now) * DAY;
  return toInt((DAY - sinceMidnight) / 1000);
}

int getDayOfYear(double date) { return localFields(date).tm_yday + 1; }

std::string getMonthName(int month) {
  return month >= 0 && month < 12 ? monthNameArray[month] : "";
}

int getMonthValue(std::string_view text) {
  const std::string lower = lowerCase(text);
  for (int month = 0; month < 12; ++month) {
    const std::string abbreviation = lowerCase(std::string_view(monthNameArray[month], 3));
    if (lower.find(abbreviation) != lower.npos) return month;
  }
  return -1;
}

int getNextMonthValue(int month) {
  const bool isDecember = month + 1 >= 12;
  return isDecember ? 0 : month + 1;
}

}  // namespace Util
