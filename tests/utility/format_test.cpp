#include "utility/Format.h"

#include <cmath>
#include <gtest/gtest.h>

using namespace Util;

TEST(Format, GroupsAndAbbreviatesNumbers) {
  const struct {
    double value;
    const char *grouped, *abbreviated;
  } cases[] = {{0, "0", "0"},
               {999, "999", "999"},
               {1000, "1,000", "1K"},
               {2500, "2,500", "2K"},
               {99999, "99,999", "99K"},
               {9999999, "9,999,999", "9M"},
               {-1234, "-1,234", "-1234"},
               {1234.5, "1,234.5", "1K"},
               {0.25, "0.25", "0.25"},
               {5e21, "5e+21", "5000E"}};
  for (const auto& [value, grouped, abbreviated] : cases) {
    EXPECT_EQ(numberFormat(value), grouped);
    EXPECT_EQ(numberAbbreviation(value), abbreviated);
  }
}

TEST(Format, AbbreviatesNumbersFromThreshold) {
  EXPECT_EQ(numberAbbreviation(5000, 10000), "5000");
  EXPECT_EQ(numberAbbreviation(10000, 10000), "10K");
}

TEST(Format, WritesSmallNumbersAsWords) {
  EXPECT_EQ(numberSuffix(3), "3rd");
  EXPECT_EQ(numberSuffix(5), "");
  EXPECT_EQ(intToNumberString(10), "ten");
  EXPECT_EQ(intToNumberString(11), "");
}

TEST(Format, WritesRomanNumeralsUpTo3999) {
  const struct {
    int number;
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
  EXPECT_EQ(toTitleCase("hello  WORLD"), "Hello  World ");
}

TEST(Format, PutsGuildTagBeforeName) {
  EXPECT_EQ(parseName("Rex", "ABC"), "[ABC]Rex");
  EXPECT_EQ(parseName("Rex"), "Rex");
}

TEST(Format, PadsWithZeroes) {
  constexpr bool left = false;
  EXPECT_EQ(padZeroes("7", 3), "007");
  EXPECT_EQ(padZeroes("7", 3, left), "700");
  EXPECT_EQ(padZeroes("1234", 2), "1234");
  EXPECT_EQ(addLeadingZeroes(-5, 3), "0-5");
}

TEST(Format, WritesDurations) {
  constexpr double day = 86400;
  const struct {
    double seconds;
    const char *clock, *pretty, *unit, *badge;
  } cases[] = {{0, "0:00", "0:00", "0 Seconds", "1s"},
               {1, "0:01", "0:01", "1 Second", "2s"},
               {59.9, "0:59", "0:59", "59 Seconds", "60s"},
               {65, "1:05", "1:05", "1 Minute", "2m"},
               {600, "10:00", "10:00", "10 Minutes", "11m"},
               {5400, "1:30:00", "1:30:00", "1 Hour", "2h"},
               {day - 1, "23:59:59", "23:59:59", "23 Hours", "24h"},
               {day, "24:00:00", "24:00:00", "1 Day", "2d"},
               {2 * day, "48:00:00", "48:00:00", "2 Days", "3d"},
               {2 * day + 1, "48:00:01", "2 Days", "2 Days", "3d"},
               {29 * day, "696:00:00", "29 Days", "4 Weeks", "30d"},
               {30 * day, "720:00:00", "30 Days", "1 Month", "31d"},
               {364 * day, "8736:00:00", "364 Days", "12 Months", "365d"},
               {400 * day, "9600:00:00", "400 Days", "1 Year", "401d"},
               {-5, "0:00", "0:00", "0 Seconds", "-"}};
  for (const auto& [seconds, clock, pretty, unit, badge] : cases) {
    EXPECT_EQ(timeFormat(seconds), clock);
    EXPECT_EQ(prettyTimeFormat(seconds), pretty);
    EXPECT_EQ(timeFormatShort(seconds), unit);
    EXPECT_EQ(timeAbbreviation(seconds), badge);
  }
}

TEST(Format, WritesUnknownDuration) { EXPECT_EQ(timeFormatShort(NAN), "Unknown"); }

TEST(Format, AbbreviatesUnitsOfDurations) {
  constexpr bool shortForm = true;
  EXPECT_EQ(timeFormatShort(2 * 3600, shortForm), "2 hrs");
  EXPECT_EQ(timeFormatShort(5 * 60, shortForm), "5 m");
  EXPECT_EQ(timeFormatShort(30, shortForm), "30 s");
}
