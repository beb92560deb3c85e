/*
 * Checks how numbers, durations, names and lists are turned into text for display. Most tests
 * compare a few inputs around a limit, such as 999 and 1000, with the exact text. Durations are
 * given in seconds, and several functions write them with different rounding and different largest
 * units, so the tables show where these functions differ.
 */
#include "utility/Format.h"

#include <cmath>
#include <gtest/gtest.h>

using namespace Util;

TEST(Format, SeparatesThousands) {
  EXPECT_EQ(numberFormat(999), "999");
  EXPECT_EQ(numberFormat(1000), "1,000");
  EXPECT_EQ(numberFormat(9999999), "9,999,999");
  EXPECT_EQ(numberFormat(-1234), "-1,234");
}

TEST(Format, KeepsFractions) {
  EXPECT_EQ(numberFormat(1234.5), "1,234.5");
  EXPECT_EQ(numberFormat(0.25), "0.25");
  EXPECT_EQ(numberAbbreviation(0.25), "0.25");
}

TEST(Format, AbbreviatesThousandsAndMillions) {
  EXPECT_EQ(numberAbbreviation(999), "999");
  EXPECT_EQ(numberAbbreviation(1000), "1K");
  // The rest is cut off, not rounded, so an abbreviation never claims more than there is: 2999 is
  // 2K, and 9,999,999 is 9M.
  EXPECT_EQ(numberAbbreviation(2999), "2K");
  EXPECT_EQ(numberAbbreviation(9999999), "9M");
}

TEST(Format, DoesNotAbbreviateNegativeNumbers) {
  constexpr double debt = -1234;

  EXPECT_EQ(numberAbbreviation(debt), "-1234");
}

TEST(Format, WritesHugeNumbers) {
  constexpr double huge = 5e21;

  // 5e21 is beyond the range of 64-bit integers, so it can't be formatted by way of one. As E
  // means 10 to the power of 18, its abbreviation has 5000 of them.
  EXPECT_EQ(numberFormat(huge), "5e+21");
  EXPECT_EQ(numberAbbreviation(huge), "5000E");
}

TEST(Format, AbbreviatesNumbersFromThreshold) {
  // The second argument is the number from which abbreviation starts. 5000 stays below it and is
  // written in full; 10000 reaches it exactly and is shortened.
  EXPECT_EQ(numberAbbreviation(5000, 10000), "5000");
  EXPECT_EQ(numberAbbreviation(10000, 10000), "10K");
}

TEST(Format, WritesSmallNumbersAsWords) {
  EXPECT_EQ(numberSuffix(3), "3rd");
  EXPECT_EQ(numberSuffix(5), "");
  EXPECT_EQ(intToNumberString(10), "ten");
  // A number without a word gives an empty text, not its digits.
  EXPECT_EQ(intToNumberString(11), "");
}

TEST(Format, WritesRomanNumeralsUpTo3999) {
  const struct {
    int number;
    // Zero has no numeral and gives an empty text, while 4000 falls back to ordinary digits.
    const char* roman;
  } romans[] = {{0, ""}, {9, "IX"}, {14, "XIV"}, {40, "XL"}, {1234, "MCCXXXIV"}, {4000, "4000"}};
  for (const auto& [number, roman] : romans) EXPECT_EQ(intToRoman(number), roman);
}

TEST(Format, JoinsListWithCommasAndAnd) {
  EXPECT_EQ(formatStrings({}), "");
  EXPECT_EQ(formatStrings({"a"}), "a");
  EXPECT_EQ(formatStrings({"a", "b"}), "a and b");
  EXPECT_EQ(formatStrings({"a", "b", "c"}), "a, b and c");
}

TEST(Format, CapitalizesWordsAndAddsSpace) {
  // Repeated spaces are kept, and one more follows the last word.
  EXPECT_EQ(toTitleCase("hello  WORLD"), "Hello  World ");
}

TEST(Format, PutsGuildTagBeforeName) {
  EXPECT_EQ(parseName("Rex", "ABC"), "[ABC]Rex");
  EXPECT_EQ(parseName("Rex"), "Rex");
}

TEST(Format, PadsWithZeroes) {
  constexpr bool left = false;
  EXPECT_EQ(padZeroes("7", 3), "007");
  // With false as third argument, the zeroes go to the end instead of the front.
  EXPECT_EQ(padZeroes("7", 3, left), "700");
  EXPECT_EQ(padZeroes("1234", 2), "1234");
  EXPECT_EQ(addLeadingZeroes(-5, 3), "0-5");
}

// In seconds, unlike dates, which are in milliseconds.
constexpr double DAY = 24 * 60 * 60;

TEST(Format, WritesDurationsAsClock) {
  // Fractions are dropped, so 59.9 doesn't become a minute. Hours go on beyond 24 instead of
  // turning into days, and negative durations count as zero.
  const struct {
    double seconds;
    const char* clock;
  } cases[] = {{0, "0:00"},       {59.9, "0:59"},        {65, "1:05"}, {600, "10:00"},
               {5400, "1:30:00"}, {2 * DAY, "48:00:00"}, {-5, "0:00"}};
  for (const auto& [seconds, clock] : cases) EXPECT_EQ(timeFormat(seconds), clock) << seconds;
}

TEST(Format, WritesMoreThanTwoDaysWithoutClock) {
  EXPECT_EQ(prettyTimeFormat(2 * DAY), "48:00:00");
  // Exactly 48 hours still get a clock. One second more switches to whole days, and that second is
  // dropped.
  EXPECT_EQ(prettyTimeFormat(2 * DAY + 1), "2 Days");
}

TEST(Format, WritesDurationsInTheirLargestUnit) {
  // Only whole units count: 29 days hold 4 weeks of 7 days, and 364 days hold 12 months of 30
  // days. So 12 months can appear just before the first year.
  const struct {
    double seconds;
    const char* text;
  } cases[] = {{0, "0 Seconds"},         {1, "1 Second"},       {65, "1 Minute"},
               {600, "10 Minutes"},      {5400, "1 Hour"},      {DAY - 1, "23 Hours"},
               {DAY, "1 Day"},           {29 * DAY, "4 Weeks"}, {30 * DAY, "1 Month"},
               {364 * DAY, "12 Months"}, {400 * DAY, "1 Year"}, {-5, "0 Seconds"}};
  for (const auto& [seconds, text] : cases) EXPECT_EQ(timeFormatShort(seconds), text) << seconds;
}

// Badges show the next whole unit, so "2m" means less than two minutes.
TEST(Format, WritesUpperLimitOfDurationsOnBadges) {
  // One is added to the whole units even if nothing is left over: 65 seconds are 1 whole minute
  // and give 2m, and exactly one day gives 2d.
  const struct {
    double seconds;
    const char* badge;
  } cases[] = {{0, "1s"},        {59.9, "60s"}, {65, "2m"}, {5400, "2h"},
               {DAY - 1, "24h"}, {DAY, "2d"},   {-5, "-"}};
  for (const auto& [seconds, badge] : cases) EXPECT_EQ(timeAbbreviation(seconds), badge) << seconds;
}

TEST(Format, WritesUnknownDuration) {
  // NaN fails every comparison with a limit, so it needs an answer of its own.
  constexpr double unknown = NAN;

  EXPECT_EQ(timeFormatShort(unknown), "Unknown");
}

TEST(Format, AbbreviatesUnitsOfDurations) {
  constexpr bool shortForm = true;
  EXPECT_EQ(timeFormatShort(2 * 3600, shortForm), "2 hrs");
  EXPECT_EQ(timeFormatShort(5 * 60, shortForm), "5 m");
  EXPECT_EQ(timeFormatShort(30, shortForm), "30 s");
}
