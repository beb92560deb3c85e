#include "utility/Dates.h"

#include <cmath>
#include <cstdlib>
#include <gtest/gtest.h>
#include <regex>

#include "model/utility/DateRef.h"
#include "plugins/ServerPlugin.h"

using namespace Util;

namespace {

constexpr double second = 1000, hour = 3600 * second, day = 24 * hour;

// Uses the time zone of New York, so that local time differs from UTC.
class Dates : public ::testing::Test {
 protected:
  Dates() { moveTo("America/New_York"); }
  ~Dates() override { moveTo("UTC"); }
  static void moveTo(const char* zone) {
    setenv("TZ", zone, 1);
    tzset();
  }
  static void setNow(const char* date) { ServerPlugin::setDate(parseDate(date), "1.0"); }
};

}  // namespace

TEST_F(Dates, UsualFormatsAreParsed) {
  constexpr double utc = 1458569109000;  // 2016-03-21 14:05:09 UTC; New York is 4 hours behind
  const struct {
    const char* text;
    double date;
  } cases[] = {{"2016-03-21 14:05:09", utc + 4 * hour},
               {"2016-03-21 14:05:09.25", utc + 4 * hour + 250},
               {"2016-03-21T14:05:09Z", utc},
               {"2016-03-21T14:05:09.000+01:00", utc - hour},
               {"3/21/2016 14:05:09", utc + 4 * hour},
               {"3/21/2016 2:05:09 PM", utc + 4 * hour},
               {"Mon Mar 21 14:05:09 PDT 2016", utc + 7 * hour},
               {"Mon Mar 21 14:05:09 GMT-0700 2016", utc + 7 * hour},
               {"Mon, 21 Mar 2016 14:05:09 GMT", utc},
               {"2016-03-21", utc - 14 * hour - 309 * second + 4 * hour},
               {"", NAN},
               {"soon", NAN},
               {"2016-03", NAN},
               {"2016-13-01", NAN},
               {"2016-03-21 14:05:09 Mars/Olympus", NAN},
               {"99999999999999999999/1/1", NAN},
               {"14:05", NAN}};
  for (const auto& [text, date] : cases) {
    const double read = parseDate(text);
    EXPECT_TRUE(std::isnan(date) ? std::isnan(read) : read == date) << text << " gave " << read;
  }
}

TEST_F(Dates, ServerDatesDefaultToUtc) {
  const double date = parseDate("2016-03-21T14:05:09Z");
  for (const char* text : {"2016-03-21 14:05:09", "2016-03-21 14:05:09.0", "2016-03-21T14:05:09Z",
                           "Mon Mar 21 07:05:09 PDT 2016"})
    EXPECT_EQ(parseServerDate(text), date) << text;
  EXPECT_TRUE(std::isnan(parseServerDate("")));
}

TEST_F(Dates, DaysKeepTimeOfDayWhenClocksChange) {
  setNow("2016-03-12 12:30:00");  // the clocks go forward that night
  EXPECT_EQ(dateToFutureNumber(1, 0, 0, 0), parseDate("2016-03-13 12:30:00"));
  EXPECT_EQ(dateToFutureNumber(1, 0, 0, 0) - dateToNumber(), 23 * hour);
  EXPECT_EQ(dateToFutureNumber(0, 13, 45, 0), parseDate("2016-03-13 02:15:00"));
  EXPECT_EQ(dateToFutureNumber(0, 0, 0, 0), dateToNumber());
  EXPECT_TRUE(numDaysPassed(dateToNumber(), 0));
  EXPECT_TRUE(numDaysPassed(parseDate("2016-03-05 12:30:00"), 7));
  EXPECT_FALSE(numDaysPassed(parseDate("2016-03-05 12:30:01"), 7));
  EXPECT_FALSE(numDaysPassed(NAN, 7));
  EXPECT_EQ(getServerTimestamp(), "12:30:00");
}

TEST_F(Dates, MidnightIsInUtc) {
  setNow("2015-12-31 21:00:00");  // 2 a.m. on New Year's Day in UTC
  EXPECT_EQ(secondsToMidnight(), 22 * 3600);
}

TEST_F(Dates, LocalizedDateShowsUtcTime) {
  const double date = parseDate("2016-07-01T15:00:00Z");
  EXPECT_EQ(localizeDate(date), parseDate("2016-07-01 15:00:00"));
}

TEST_F(Dates, MonthsAreNamedAndNumbered) {
  EXPECT_EQ(getMonthName(0), "January");
  EXPECT_EQ(getMonthName(12), "");
  EXPECT_EQ(getMonthValue("june and JANUARY"), 0);
  EXPECT_EQ(getMonthValue("summer"), -1);
  EXPECT_EQ(getNextMonthValue(11), 0);
  EXPECT_EQ(getDayOfYear(parseDate("2016-03-01")), 61);
}

// The order of the numbers depends on the locale, so only check the parts that all locales share.
TEST_F(Dates, LocaleFormatShowsLocalDayAndTime) {
  const std::string text = localeDateTime(parseDate("2016-03-22 02:05:09 UTC"));
  EXPECT_TRUE(std::regex_search(text, std::regex("21.* (22|10).05.09"))) << text;
  EXPECT_EQ(localeDateTime(NAN), "");
}

TEST_F(Dates, DateRangeExcludesItsEnd) {
  const double start = parseDate("2016-03-21 10:00:00"), end = start + day;
  const DateRef window(start, end);
  const struct {
    double now;
    bool valid;
  } cases[] = {{start - 1, false}, {start, true}, {end - 1, true}, {end, false}};
  for (const auto& [now, valid] : cases) {
    ServerPlugin::setDate(now, "1.0");
    EXPECT_EQ(window.isValid(), valid);
  }
  EXPECT_EQ(window.getMillisecondsUntilStart(), -day);
  EXPECT_FALSE(DateRef(start).isValid());
  EXPECT_FALSE(DateRef(DateRef::NONE, end + day).isValid());
  EXPECT_EQ(DateRef::getDay("friday"), DateRef::FRIDAY);
  EXPECT_EQ(DateRef::getDay("Friday"), DateRef::SUNDAY);
}
