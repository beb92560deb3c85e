#pragma once

#include <ctime>
#include <string>
#include <string_view>

// Dates are milliseconds since 1970; not-a-number is no date. "Now" is the server's clock, and the
// calendar is that of the device's time zone.
namespace Util {

double dateToNumber();  // now
double dateToFutureNumber(int days, int hours, int minutes, int seconds);
// Whether at least so many days lie between the date and now.
bool numDaysPassed(double date, int days);
std::string timeOfDay(double date);  // 09:05:07
std::string getServerTimestamp();    // that of now
// The day and its time as the player's locale writes them; empty for no date.
std::string localeDateTime(double date);

// Reads the usual forms: "2016-03-21 14:05:09.0", "2016-03-21T14:05:09Z", "3/21/2016 14:05",
// "Mon Mar 21 14:05:09 PDT 2016", "Mon, 21 Mar 2016 14:05:09 GMT+0100". Without a zone the text is
// local time. Anything else gives no date.
double parseDate(std::string_view text);
double parseServerDate(const std::string& text);  // the same, but without a zone it is UTC

// A date whose local time reads as the given one's time in UTC.
double localizeDate(double date);
double utcDay(double date);     // days since 1970
int secondsToMidnight();        // to the next 00:00 UTC
int getDayOfYear(double date);  // 1 for 1 January

// The fields of a date in local time, and back; fields may overflow into the next ones.
std::tm localFields(double date);
double fromLocalFields(std::tm fields);

// Months count from 0.
std::string getMonthName(int month);       // "January"; empty for others
int getMonthValue(std::string_view text);  // the first month that the text names, or -1
int getNextMonthValue(int month);

}  // namespace Util
