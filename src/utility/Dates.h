#pragma once

#include <ctime>
#include <string>
#include <string_view>

// Dates are in milliseconds since 1970, or NaN if there is no date. The current time is the
// server's, and calendar fields are in the time zone of the device.
namespace Util {

double dateToNumber();  // current time
double dateToFutureNumber(int days, int hours, int minutes, int seconds);
// True if at least this many days have passed since the date.
bool numDaysPassed(double date, int days);
std::string timeOfDay(double date);  // such as "09:05:07"
std::string getServerTimestamp();    // current time, such as "09:05:07"
// Returns the date and time in the format of the player's locale, or an empty string for NaN.
std::string localeDateTime(double date);

// Reads dates in all usual forms:
//   "2016-03-21 14:05:09.0", "2016-03-21T14:05:09Z", "3/21/2016 14:05",
//   "Mon Mar 21 14:05:09 PDT 2016", "Mon, 21 Mar 2016 14:05:09 GMT+0100"
// If there is no time zone, the text is in local time. Returns NaN if the text is not a date.
double parseDate(std::string_view text);
double parseServerDate(const std::string& text);  // like parseDate(), but the default is UTC

// Converts a date so that its local time shows what the original date shows in UTC.
double localizeDate(double date);
double utcDay(double date);     // days since 1970
int secondsToMidnight();        // until the next midnight in UTC
int getDayOfYear(double date);  // 1 for 1 January

// Converts between a date and its fields in local time. 32 January is accepted as 1 February.
std::tm localFields(double date);
double fromLocalFields(std::tm fields);

// Months start at 0.
std::string getMonthName(int month);       // "January" for 0; empty if out of range
int getMonthValue(std::string_view text);  // first month named in the text, or -1
int getNextMonthValue(int month);

}  // namespace Util
