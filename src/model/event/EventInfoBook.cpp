/*
 * Loads the schedule of event runs from XML and finds the current, next or previous run of an
 * event type. init() must run before the queries, which search the shared `records_` and find
 * nothing while it is empty. Runs with fixed dates are selected by comparing those dates, whereas
 * daily dungeons recur each week and are selected by weekday through dungeonOf(). From a run,
 * lookupEvent() leads to the event itself in the catalogue of its type.
 */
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

// All dates and durations here are in milliseconds, so DAY is 86,400,000.
constexpr double SECOND = 1000, MINUTE = 60 * SECOND, DAY = 24 * 60 * MINUTE;
constexpr double DUNGEON_END_BUFFER = 10 * SECOND;  // dungeons close this long before midnight
constexpr int YESTERDAY = -1, TODAY = 0, TOMORROW = 1;

// Converts the result of each catalogue to the common base type, so that one type of function
// pointer fits all entries of `books`.
template <class Book>
Record<EventRef> findIn(int id) {
  return Book::lookup(id);
}

// Maps event types to their catalogues. For a type without an entry, such as
// EVENT_TYPE_GUILD_RAID, lookupEvent() returns null.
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

// Returns -1 for events that don't depend on the weekday.
int readDayOfWeek(const pugi::xml_node& event) {
  return has(event, "dayOfWeek") ? DateRef::getDay(lowerCase(text(event, "dayOfWeek"))) : -1;
}

double readStart(const pugi::xml_node& event) { return Util::parseDate(text(event, "startDate")); }

// Returns the next day on which a dungeon is open, which may be today.
DateRef nextDungeonDates(const pugi::xml_node& dungeon) {
  // Add a week before the division, because the remainder of a negative number is negative.
  const int daysToStart = (readDayOfWeek(dungeon) - weekday(today()) + 7) % 7;
  // If today is weekday 5 and the dungeon opens on weekday 2, `daysToStart` is (2 - 5 + 7) % 7 =
  // 4. If the weekdays are equal, it is 0, and the start is the midnight at which today began.
  const double start = (today() + daysToStart) * DAY;
  const double midnight = start + DAY;
  return DateRef(start, midnight - DUNGEON_END_BUFFER);
}

// For a daily dungeon, the dates are worked out from the day on which the book is loaded. Other
// events have fixed dates in the file.
DateRef readDates(int type, const pugi::xml_node& event) {
  if (type == EventRef::EVENT_TYPE_DAILY_DUNGEON) return nextDungeonDates(event);

  const double end = Util::parseDate(text(event, "endDate"));
  // An official end at 12:00 becomes 11:50. A NaN stays NaN in the subtraction, so missingPartOf()
  // still notices an invalid date.
  return DateRef(readStart(event), end - EventInfoBook::EVENT_END_BUFFER_MINUTES * MINUTE);
}

bool isOf(const EventInfoRef& occurrence, int type) {
  return type == EventRef::EVENT_TYPE_NONE || occurrence.type() == type;
}

// Returns the first run that matches, or null.
template <class Match>
Record<EventInfoRef> find(Match match) {
  const auto& records = EventInfoBook::records();
  // If several runs match, the one listed first in the file wins.
  const auto found =
      std::ranges::find_if(records, [&](const auto& record) { return match(*record); });
  return found == records.end() ? nullptr : *found;
}

// Returns the daily dungeon that is open on this day, such as TOMORROW.
Record<EventInfoRef> dungeonOf(int day) {
  constexpr int type = EventRef::EVENT_TYPE_DAILY_DUNGEON;
  // Compares weekdays instead of dates, because the stored dates of a dungeon describe its next
  // opening. If the book was loaded today, yesterday's dungeon has a start date six days ahead.
  const int weekday = EventInfoBook::getRealDay(type, day);
  return find([=](const EventInfoRef& occurrence) {
    return occurrence.type() == type && occurrence.dayOfWeek() == weekday;
  });
}

// Returns what an event in the data file lacks, or null if it is complete.
const char* missingPartOf(const EventInfoRef& occurrence, const pugi::xml_node& event) {
  // Comparisons with NaN are false, so a run without valid dates could never be found as the
  // current one.
  const bool hasDates = !std::isnan(occurrence.startDate()) && !std::isnan(occurrence.endDate());
  // `entryFee` is null both for a free run and for a fee that couldn't be read. Only the "entry"
  // element tells them apart, and without this check an unreadable fee would make the event look
  // free.
  const bool hasUnknownFee = event.child("entry") && !occurrence.entryFee();
  if (!hasDates) return "valid dates";
  if (occurrence.banner().imageSrc.empty()) return "banner";
  if (hasUnknownFee) return "valid entry fee";
  return nullptr;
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
  const char* folder =
      AssetPath::urlIsSWF(imageSrc) ? AssetURL::EVENTS_SWF_BANNER : AssetURL::EVENTS_IMAGE_BANNER;
  return folder + imageSrc;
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
  // With 90 minutes and a start at 18:00, the announcement is at 16:30. Without a positive value
  // it stays NONE, and isMainEvent() returns false.
  if (const double minutes = real(event, "mainEventMin"); minutes > 0)
    mainEventAnnouncement_ = readStart(event) - minutes * MINUTE;
  if (const pugi::xml_node fee = event.child("entry")) entryFee_ = ItemData::fromXml(fee);
}

// An event is a main event from its announcement on. Most events are never announced.
bool EventInfoRef::isMainEvent() const { return mainEventAnnouncement_ < ServerPlugin::getDate(); }

void EventInfoBook::init() {
  // Allows init() to be called again without listing each run twice.
  records_.clear();
  const pugi::xml_node events = XMLBook::getXML("EventInfoBook.xml").child("events");
  for (const pugi::xml_node& group : elements(events, "type")) {
    // An unknown name gives EVENT_TYPE_NONE. Such runs are kept, but only queries for all types
    // find them by date, and lookupEvent() returns null for them.
    const int type = EventRef::getEventType(text(group, "id"));
    for (const pugi::xml_node& event : elements(group, "event")) {
      const auto occurrence = std::make_shared<const EventInfoRef>(type, event);
      // Reports an incomplete event and continues with the rest. The queries can therefore rely on
      // every record having dates and a banner.
      if (const char* missing = missingPartOf(*occurrence, event))
        warnStaff("The event " + text(group, "id") + " " + text(event, "id") +
                  " was left out because it has no " + missing);
      else
        records_.push_back(occurrence);
    }
  }
}

Record<EventInfoRef> EventInfoBook::lookup(int type, int id) {
  return find([=](const EventInfoRef& occurrence) {
    return occurrence.type() == type && occurrence.id() == id;
  });
}

Record<EventRef> EventInfoBook::lookupEvent(const Record<EventInfoRef>& occurrence) {
  // A null occurrence matches no book and gives null, so the result of any lookup can be passed in
  // unchecked.
  for (const auto& book : books)
    if (occurrence && occurrence->type() == book.type) return book.lookup(occurrence->eventID());
  return nullptr;
}

Record<EventInfoRef> EventInfoBook::lookupByEventID(int type, int eventID) {
  const Record<EventInfoRef> current = getCurrentEventInfoRef(type);
  // The same event can be scheduled several times, so the current run takes precedence over the
  // first one in the file.
  if (current && current->eventID() == eventID) return current;
  return find([=](const EventInfoRef& occurrence) {
    return occurrence.type() == type && occurrence.eventID() == eventID;
  });
}

Record<EventInfoRef> EventInfoBook::getCurrentEventInfoRef(int type, double date) {
  // `date` has no effect on daily dungeons, because dungeonOf() goes by the current day.
  if (type == EventRef::EVENT_TYPE_DAILY_DUNGEON) return dungeonOf(TODAY);
  return find([=](const EventInfoRef& occurrence) {
    // Both bounds are inclusive, and the end already contains the buffer.
    return isOf(occurrence, type) && occurrence.startDate() <= date && date <= occurrence.endDate();
  });
}

Record<EventInfoRef> EventInfoBook::getNextEventInfoRef(int type) {
  if (type == EventRef::EVENT_TYPE_DAILY_DUNGEON) return dungeonOf(TOMORROW);

  Record<EventInfoRef> next;
  for (const Record<EventInfoRef>& occurrence : records()) {
    const bool isFuture = occurrence->getMillisecondsUntilStart() > 0;
    if (!isOf(*occurrence, type) || !isFuture) continue;
    // Keeps the earliest start, whatever the order of the file. If two runs start at the same
    // time, the one listed first stays.
    if (!next || occurrence->startDate() < next->startDate()) next = occurrence;
  }
  return next;
}

Record<EventInfoRef> EventInfoBook::getPreviousEventInfoRef(int type) {
  if (type == EventRef::EVENT_TYPE_DAILY_DUNGEON) return dungeonOf(YESTERDAY);

  Record<EventInfoRef> previous;
  for (const Record<EventInfoRef>& occurrence : records()) {
    // Measured against the shortened end, so a run counts as past from ten minutes before its
    // official end.
    const bool isPast = occurrence->getMillisecondsUntilEnd() < 0;
    if (!isOf(*occurrence, type) || !isPast) continue;
    if (!previous || occurrence->endDate() > previous->endDate()) previous = occurrence;
  }
  return previous;
}

int EventInfoBook::getRealDay(int type, int shift) {
  if (type != EventRef::EVENT_TYPE_DAILY_DUNGEON) return -1;
  // On weekday 0, a shift of -1 gives (0 - 1 + 7) % 7 = 6. Adding 7 once is enough for shifts down
  // to -7.
  return (weekday(today()) + shift + 7) % 7;  // `shift` may be negative
}
