#include "model/event/EventInfoBook.h"

#include <algorithm>
#include <cmath>

#include "model/arena/ArenaGuildEventBook.h"
#include "model/assets/AssetURL.h"
#include "model/battlefield/BattlefieldEventBook.h"
#include "model/bosspvp/BossPvPEventBook.h"
#include "model/dailydungeon/DailyDungeonEventBook.h"
#include "model/variable/VariableBook.h"
#include "runtime/core/Numbers.h"
#include "utility/Dates.h"

using namespace XMLReader;

namespace {

constexpr double SECOND = 1000, MINUTE = 60 * SECOND, DAY = 24 * 60 * MINUTE;

template <class Book>
Record<EventRef> findIn(int id) {
  return Book::lookup(id);
}

constexpr struct {
  int type;
  Record<EventRef> (*lookup)(int id);
} books[] = {{EventRef::EVENT_TYPE_PVP, findIn<PvPEventBook>},
             {EventRef::EVENT_TYPE_ARENA, findIn<ArenaEventBook>},
             {EventRef::EVENT_TYPE_ARENA_GUILD, findIn<ArenaGuildEventBook>},
             {EventRef::EVENT_TYPE_DAILY_DUNGEON, findIn<DailyDungeonEventBook>},
             {EventRef::EVENT_TYPE_BOSS_PVP, findIn<BossPvPEventBook>},
             {EventRef::EVENT_TYPE_BATTLEFIELD, findIn<BattlefieldEventBook>}};

int today() { return toInt(Util::utcDay(ServerPlugin::getDate())); }
int weekday(int day) { return (day + DateRef::THURSDAY) % 7; }  // January 1, 1970 was a Thursday

int readDayOfWeek(const pugi::xml_node& event) {
  return has(event, "dayOfWeek") ? DateRef::getDay(lowerCase(text(event, "dayOfWeek"))) : -1;
}

double readStart(const pugi::xml_node& event) { return Util::parseDate(text(event, "startDate")); }

// Reads the dates of an event. A daily dungeon takes place on the next matching weekday, which may
// be today.
DateRef readDates(int type, const pugi::xml_node& event) {
  if (type == EventRef::EVENT_TYPE_DAILY_DUNGEON) {
    const int wait = (readDayOfWeek(event) - weekday(today()) + 7) % 7;
    const double start = (today() + wait) * DAY;
    return DateRef(start, start + DAY - 10 * SECOND);
  }
  return DateRef(readStart(event), Util::parseDate(text(event, "endDate")) -
                                       EventInfoBook::EVENT_END_BUFFER_MINUTES * MINUTE);
}

bool isOf(const EventInfoRef& occurrence, int type) {
  return type == EventRef::EVENT_TYPE_NONE || occurrence.type() == type;
}

// Returns the first run that matches, or null.
template <class Match>
Record<EventInfoRef> find(Match match) {
  const auto& records = EventInfoBook::records();
  const auto found =
      std::ranges::find_if(records, [&](const auto& record) { return match(*record); });
  return found == records.end() ? nullptr : *found;
}

Record<EventInfoRef> findByDay(int type, int shift) {
  return find([=, day = EventInfoBook::getRealDay(type, shift)](const EventInfoRef& occurrence) {
    return occurrence.type() == type && occurrence.dayOfWeek() == day;
  });
}

}  // namespace

FightEventBannerRef::FightEventBannerRef(const pugi::xml_node& banner)
    : imageSrc(text(banner.child("image"), "src")) {
  const pugi::xml_node caption = banner.child("text");
  title = text(caption, "title");
  textOffset = {real(caption, "offsetX"), real(caption, "offsetY")};
  scale = real(caption, "scale", 1);
  color = text(caption, "color", "FFFFFF");
}

std::string FightEventBannerRef::getBannerURL() const {
  return (AssetPath::urlIsSWF(imageSrc) ? AssetURL::EVENTS_SWF_BANNER
                                        : AssetURL::EVENTS_IMAGE_BANNER) +
         imageSrc;
}

EventInfoRef::EventInfoRef(int type, const pugi::xml_node& event)
    : DateRef(readDates(type, event)),
      id_(integer(event, "id")),
      type_(type),
      eventID_(integer(event, "eventID")),
      dayOfWeek_(readDayOfWeek(event)),
      mainEventAnnouncement_(NONE),
      banner_(event.child("banner")),
      teamSize_(integer(event, "teamSize", VariableBook::petTeamSize())) {
  if (const double minutes = real(event, "mainEventMin"); minutes > 0)
    mainEventAnnouncement_ = readStart(event) - minutes * MINUTE;
  if (const pugi::xml_node fee = event.child("entry")) entryFee_ = ItemData::fromXml(fee);
}

bool EventInfoRef::isMainEvent() const { return mainEventAnnouncement_ < ServerPlugin::getDate(); }

void EventInfoBook::init() {
  records_.clear();
  const pugi::xml_node events = XMLBook::getXML("EventInfoBook.xml").child("events");
  for (const pugi::xml_node& group : elements(events, "type")) {
    const int type = EventRef::getEventType(text(group, "id"));
    for (const pugi::xml_node& event : elements(group, "event")) {
      auto occurrence = std::make_shared<const EventInfoRef>(type, event);
      const bool dated = !std::isnan(occurrence->startDate() + occurrence->endDate());
      const char* missing = !dated                                            ? "valid dates"
                            : occurrence->banner().imageSrc.empty()           ? "banner"
                            : event.child("entry") && !occurrence->entryFee() ? "valid entry fee"
                                                                              : nullptr;
      if (missing)
        warnStaff("The event " + text(group, "id") + " " + text(event, "id") +
                  " was left out because it has no " + missing);
      else
        records_.push_back(std::move(occurrence));
    }
  }
}

Record<EventInfoRef> EventInfoBook::lookup(int type, int id) {
  return find([=](const EventInfoRef& occurrence) {
    return occurrence.type() == type && occurrence.id() == id;
  });
}

Record<EventRef> EventInfoBook::lookupEvent(const Record<EventInfoRef>& occurrence) {
  for (const auto& book : books)
    if (occurrence && occurrence->type() == book.type) return book.lookup(occurrence->eventID());
  return nullptr;
}

Record<EventInfoRef> EventInfoBook::lookupByEventID(int type, int eventID) {
  const Record<EventInfoRef> current = getCurrentEventInfoRef(type);
  if (current && current->eventID() == eventID) return current;
  return find([=](const EventInfoRef& occurrence) {
    return occurrence.type() == type && occurrence.eventID() == eventID;
  });
}

Record<EventInfoRef> EventInfoBook::getCurrentEventInfoRef(int type, double date) {
  if (type == EventRef::EVENT_TYPE_DAILY_DUNGEON) return findByDay(type, 0);
  return find([=](const EventInfoRef& occurrence) {
    return isOf(occurrence, type) && occurrence.startDate() <= date && date <= occurrence.endDate();
  });
}

Record<EventInfoRef> EventInfoBook::getNextEventInfoRef(int type) {
  if (type == EventRef::EVENT_TYPE_DAILY_DUNGEON) return findByDay(type, 1);
  Record<EventInfoRef> next;
  for (const Record<EventInfoRef>& occurrence : records())
    if (isOf(*occurrence, type) && occurrence->getMillisecondsUntilStart() > 0 &&
        (!next || occurrence->startDate() < next->startDate()))
      next = occurrence;
  return next;
}

Record<EventInfoRef> EventInfoBook::getPreviousEventInfoRef(int type) {
  if (type == EventRef::EVENT_TYPE_DAILY_DUNGEON) return findByDay(type, -1);
  Record<EventInfoRef> previous;
  for (const Record<EventInfoRef>& occurrence : records())
    if (isOf(*occurrence, type) && occurrence->getMillisecondsUntilEnd() < 0 &&
        (!previous || occurrence->endDate() > previous->endDate()))
      previous = occurrence;
  return previous;
}

int EventInfoBook::getRealDay(int type, int shift) {
  return type == EventRef::EVENT_TYPE_DAILY_DUNGEON ? (weekday(today()) + shift + 7) % 7 : -1;
}
