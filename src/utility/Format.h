#pragma once

#include <string>
#include <string_view>
#include <vector>

// Formats numbers, times and names for display. Times are in seconds. Fractions are cut off, and
// negative times are shown as 0, or as "-" by timeAbbreviation().
namespace Util {

std::string numberFormat(double value);  // such as "12,345"
// Returns a number such as "12K". Doesn't shorten values below the threshold.
std::string numberAbbreviation(double value, double threshold = 1000);
int wholePercent(double share);             // rounds down, but ignores floating-point errors
std::string numberSuffix(int number);       // "1st" to "4th", otherwise empty
std::string intToNumberString(int number);  // "one" to "ten", otherwise empty
std::string intToRoman(int number);         // returns digits for numbers above 3999

// Replaces each occurrence of `mark`, such as "#", with the value.
std::string fillIn(std::string text, std::string_view mark, std::string_view value);
std::string plural(std::string_view text, double count);
std::string formatStrings(const std::vector<std::string>& items);         // "a, b and c"
std::string toTitleCase(std::string_view text);                           // adds a space at the end
std::string parseName(std::string_view name, std::string_view tag = {});  // "[ABC]Rex"

std::string padZeroes(std::string_view text, int width, bool left = true);
std::string addLeadingZeroes(int number, int width);
std::string doubleDigitFormat(unsigned number);

std::string timeFormat(double seconds);        // "1:05" or "1:02:03"
std::string prettyTimeFormat(double seconds);  // like timeFormat(), but "3 Days" if over two days
// Returns the time in its largest unit, such as "2 Hours", or "2 hrs" in the short form.
std::string timeFormatShort(double seconds, bool shortForm = false);
std::string timeAbbreviation(double seconds);  // "2h" means less than two hours

}  // namespace Util
