/*
 * Loads the login rewards from XML and finds them by day, using the server's date to choose the
 * month.
 */
#include "model/daily/DailyBook.h"

#include <chrono>

#include "plugins/ServerPlugin.h"
#include "runtime/core/Numbers.h"
#include "utility/Dates.h"

using namespace XMLReader;

namespace {

using namespace std::chrono;

// Returns the current date on the server, in UTC.
year_month_day today() {
  return floor<days>(sys_time<milliseconds>(milliseconds(toInt64(ServerPlugin::getDate()))));
}

}  // namespace

DailyRef::DailyRef(const pugi::xml_node& reward)
    : day_(integer(reward, "day")),
      items_(ItemData::fromXMLList(elements(reward, "items", "item"))) {}

void DailyBook::init() {
  const pugi::xml_node book = XMLBook::needXML("DailyBook.xml");
  week_.build(elements(book, "week", "reward"));
  months_.clear();
  for (const pugi::xml_node& month : elements(book, "month"))
    months_[Util::getMonthValue(text(month, "month"))].build(elements(month, "reward"));
}

// Chrono counts months from 1, but the keys of months_ start at 0, so April is 3.
int DailyBook::month() { return int(unsigned(today().month())) - 1; }

Record<DailyRef> DailyBook::lookup(int day) {
  // In April, day 31 gives null even if the table lists a reward for it.
  const bool exists = (today().year() / today().month() / day).ok();
  return exists ? months_[month()].lookup(day) : nullptr;
}

Record<DailyRef> DailyBook::lookupNextMonth(int day) {
  // Unlike lookup(), this doesn't check that the day exists in that month.
  return months_[Util::getNextMonthValue(month())].lookup(day);
}
