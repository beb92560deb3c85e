#pragma once

#include <string>
#include <string_view>
#include <vector>

// How numbers, times and names read. Times are whole seconds; a fraction is cut, and nothing reads
// below zero.
namespace Util {

std::string numberFormat(double value);  // 12,345
// 12K; a value below the threshold stays as it is.
std::string numberAbbreviation(double value, double threshold = 1000);
int wholePercent(double share);             // cut, but 0.29 is 29 although it is a hair less
std::string numberSuffix(int number);       // 1st to 4th, else empty
std::string intToNumberString(int number);  // "one" to "ten", else empty
std::string intToRoman(int number);         // up to 3999; larger ones stay in digits

// The text with a value in the place of each of its marks, such as "#".
std::string fillIn(std::string text, std::string_view mark, std::string_view value);
std::string plural(std::string_view text, double count);
std::string formatStrings(const std::vector<std::string>& items);  // a, b and c
std::string toTitleCase(std::string_view text);                    // a blank follows every word
std::string parseName(std::string_view name, std::string_view tag = {});  // [ABC]Rex

std::string padZeroes(std::string_view text, int width, bool left = true);
std::string addLeadingZeroes(int number, int width);
std::string doubleDigitFormat(unsigned number);

std::string timeFormat(double seconds);        // 1:05 or 1:02:03
std::string prettyTimeFormat(double seconds);  // the same, or above two days whole days: 3 Days
// The largest whole unit: 2 Hours, or in the short form 2 hrs.
std::string timeFormatShort(double seconds, bool shortForm = false);
std::string timeAbbreviation(double seconds);  // for badges: 2h for what ends within two hours

}  // namespace Util
