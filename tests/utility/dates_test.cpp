/*
 * Checks how dates are read, compared and formatted, using fixed moments. The Dates tests run in
 * the New York zone, so that mixing up local time and UTC shifts a result by four or five hours.
 * Tests that depend on the present first set the current time through ServerPlugin::setDate. The
 * fixture's destructor doesn't reset that time, so a new test of this kind must set its own. The
 * DateRange tests have no fixture and use whatever zone is in force.
 */
#include "utility/Dates.h"

#include <cmath>
#include <cstdlib>
#include <gtest/gtest.h>
#include <regex>

#include "model/utility/DateRef.h"
#include "plugins/ServerPlugin.h"

using namespace Util;

namespace {

// Dates are doubles in milliseconds, so these units can be added to them directly; a day is
// 86,400,000.
constexpr double second = 1000, hour = 3600 * second, day = 24 * hour;

// Uses the time zone of New York, so that local time differs from UTC.
class Dates : public ::testing::Test {
 protected:
  Dates() { moveTo("America/New_York"); }
  // The zone belongs to the whole process, so later tests would otherwise inherit New York.
  ~Dates() override { moveTo("UTC"); }
  static void moveTo(const char* zone) {
    setenv("TZ", zone, 1);
    // Makes the C library read TZ again; without this, it could keep using the former zone.
    tzset();
  }
  // Reads the text as local time, so the zone must be set before.
  static void setNow(const char* date) { ServerPlugin::setDate(parseDate(date), "1.0"); }
};

}  // namespace

// On this day, New York was 4 hours behind UTC.
TEST_F(Dates, WithoutZoneAreReadInLocalTime) {
  const double date = parseDate("2016-03-21T18:05:09Z");

  for (const char* text : {"2016-03-21 14:05:09", "3/21/2016 14:05:09", "3/21/2016 2:05:09 PM"})
    EXPECT_EQ(parseDate(text), date) << text;
}

TEST_F(Dates, WithZoneAreReadInThatZone) {
  constexpr double date = 1458569109000;  // 2016-03-21 14:05:09 UTC

  // 15:05 at +01:00 and 07:05 at seven hours behind UTC are both 14:05 UTC.
  for (const char* text :
       {"2016-03-21T14:05:09Z", "2016-03-21T15:05:09.000+01:00", "Mon, 21 Mar 2016 14:05:09 GMT",
        "Mon Mar 21 07:05:09 PDT 2016", "Mon Mar 21 07:05:09 GMT-0700 2016"})
    EXPECT_EQ(parseDate(text), date) << text;
}

TEST_F(Dates, CanHaveFractionsOfSeconds) {
  const double date = parseDate("2016-03-21 14:05:09");

  EXPECT_EQ(parseDate("2016-03-21 14:05:09.25"), date + 250);
}

TEST_F(Dates, BeginAtMidnightWithoutTime) {
  EXPECT_EQ(parseDate("2016-03-21"), parseDate("2016-03-21 00:00:00"));
}

TEST_F(Dates, AreNaNForOtherText) {
  for (const char* text : {"", "soon", "2016-03", "2016-13-01", "2016-03-21 14:05:09 Mars/Olympus",
                           "2016-03-21 14:05:09 +-1-1", "99999999999999999999/1/1", "14:05"})
    EXPECT_TRUE(std::isnan(parseDate(text))) << text;
}

TEST_F(Dates, FromServerAreInUtcUnlessTheyNameTheirZone) {
  const double date = parseDate("2016-03-21T14:05:09Z");
  // Without a zone, parseDate would take 14:05:09 as New York time, which is 18:05:09 UTC.
  for (const char* text : {"2016-03-21 14:05:09", "2016-03-21 14:05:09.0", "2016-03-21T14:05:09Z",
                           "Mon Mar 21 07:05:09 PDT 2016"})
    EXPECT_EQ(parseServerDate(text), date) << text;
  EXPECT_TRUE(std::isnan(parseServerDate("")));
}

TEST_F(Dates, InFutureKeepTimeOfDayWhenClocksChange) {
  setNow("2016-03-12 12:30:00");  // the clocks go forward that night

  EXPECT_EQ(dateToFutureNumber(1, 0, 0, 0), parseDate("2016-03-13 12:30:00"));
  // The hour from 2 to 3 a.m. is skipped, so the same time tomorrow is 23 hours away, not 24.
  EXPECT_EQ(dateToFutureNumber(1, 0, 0, 0) - dateToNumber(), 23 * hour);
  // 13:45 after 12:30 is 02:15 on the clock, a time that is skipped that night. The parser must
  // resolve it in the same way.
  EXPECT_EQ(dateToFutureNumber(0, 13, 45, 0), parseDate("2016-03-13 02:15:00"));
  EXPECT_EQ(dateToFutureNumber(0, 0, 0, 0), dateToNumber());
}

TEST_F(Dates, HavePassedAfterExactNumberOfDays) {
  setNow("2016-03-12 12:30:00");

  EXPECT_TRUE(numDaysPassed(dateToNumber(), 0));
  EXPECT_TRUE(numDaysPassed(parseDate("2016-03-05 12:30:00"), 7));
  EXPECT_FALSE(numDaysPassed(parseDate("2016-03-05 12:30:01"), 7));
  EXPECT_FALSE(numDaysPassed(NAN, 7));
}

TEST_F(Dates, ShowServerTimeInLocalZone) {
  setNow("2016-03-12 12:30:00");

  EXPECT_EQ(getServerTimestamp(), "12:30:00");
}

TEST_F(Dates, CountSecondsToMidnightInUtc) {
  setNow("2015-12-31 21:00:00");  // 2 a.m. on New Year's Day in UTC

  // In UTC, 22 hours of the day are left, although local midnight is only 3 hours away.
  EXPECT_EQ(secondsToMidnight(), 22 * 3600);
}

TEST_F(Dates, ShowUtcTimeWhenLocalized) {
  const double date = parseDate("2016-07-01T15:00:00Z");

  // The result is another moment, whose local time reads like the argument's time in UTC. 15:00
  // UTC is 11:00 in New York, but the result is 15:00 there.
  EXPECT_EQ(localizeDate(date), parseDate("2016-07-01 15:00:00"));
}

TEST_F(Dates, NumberMonthsFromZero) {
  EXPECT_EQ(getMonthName(0), "January");
  EXPECT_EQ(getMonthName(12), "");
  EXPECT_EQ(getNextMonthValue(11), 0);
}

TEST_F(Dates, FindFirstMonthOfYearInText) {
  // The order in the year decides, not the order in the text, where June comes first.
  EXPECT_EQ(getMonthValue("june and JANUARY"), 0);
  EXPECT_EQ(getMonthValue("summer"), -1);
}

TEST_F(Dates, CountDaysOfLeapYear) {
  EXPECT_EQ(getDayOfYear(parseDate("2016-03-01")), 31 + 29 + 1);
}

// The order of the numbers depends on the locale, so only check the parts that all locales share.
TEST_F(Dates, ShowLocalDayAndTimeInFormatOfLocale) {
  // In New York, this is 22:05:09 on the day before, hence the 21 in the pattern.
  const std::string text = localeDateTime(parseDate("2016-03-22 02:05:09 UTC"));
  EXPECT_TRUE(std::regex_search(text, std::regex("21.* (22|10).05.09"))) << text;
  EXPECT_EQ(localeDateTime(NAN), "");
}

TEST(DateRange, IncludesItsStartButNotItsEnd) {
  const double start = parseDate("2016-03-21 10:00:00"), end = start + day;
  const DateRef range(start, end);
  const struct {
    double now;
    bool valid;
  } cases[] = {{start - 1, false}, {start, true}, {end - 1, true}, {end, false}};
  for (const auto& [now, valid] : cases) {
    ServerPlugin::setDate(now, "1.0");
    EXPECT_EQ(range.isValid(), valid) << now - start;
  }
}

TEST(DateRange, HasNegativeTimeUntilStartOnceItHasStarted) {
  const double start = parseDate("2016-03-21 10:00:00");
  ServerPlugin::setDate(start + day, "1.0");

  EXPECT_EQ(DateRef(start, start + day).getMillisecondsUntilStart(), -day);
}

TEST(DateRange, IsInvalidWithoutStartOrEnd) {
  const double now = parseDate("2016-03-21 10:00:00");
  ServerPlugin::setDate(now, "1.0");

  // A single argument is the start, so here the end is missing.
  EXPECT_FALSE(DateRef(now - day).isValid());
  EXPECT_FALSE(DateRef(DateRef::NONE, now + day).isValid());
}

TEST(DateRange, ReadsWeekdaysInLowerCaseOnly) {
  EXPECT_EQ(DateRef::getDay("friday"), DateRef::FRIDAY);
  EXPECT_EQ(DateRef::getDay("Friday"), DateRef::SUNDAY);  // the default
}
