#include "model/daily/DailyBook.h"

#include "plugins/ServerPlugin.h"
#include "utility/Dates.h"

using namespace XMLReader;

namespace {

int currentMonth() { return Util::localFields(ServerPlugin::getDate()).tm_mon; }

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

Record<DailyRef> DailyBook::lookupNextMonth(int day) {
  return months_[Util::getNextMonthValue(currentMonth())].lookup(day);
}

const IdTable<DailyRef>& DailyBook::DAILYS() { return months_[currentMonth()]; }
