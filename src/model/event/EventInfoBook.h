#pragma once

#include "model/battle/IBattleSize.h"
#include "model/event/EventRef.h"
#include "model/utility/DateRef.h"
#include "plugins/ServerPlugin.h"

// The picture on the card of an event, with a caption.
struct FightEventBannerRef {
  std::string imageSrc;  // a file name
  std::string title;
  Point textOffset;
  double scale = 1;
  std::string color;  // hexadecimal, without "#"

  explicit FightEventBannerRef(const pugi::xml_node& banner);
  std::string getBannerURL() const;
};

// One run of an event. Everything that the server says about an event goes by the type and the id
// of the run; the event itself is that with `eventID` in the book of the type.
class EventInfoRef : public DateRef, public IBattleSize {
 public:
  EventInfoRef(int type, const pugi::xml_node& event);

  int id() const { return id_; }
  int type() const { return type_; }
  int eventID() const { return eventID_; }
  const Ref<ItemData>& entryFee() const { return entryFee_; }  // paid once; none for free entry
  int teamSize() const override { return teamSize_; }
  int dayOfWeek() const { return dayOfWeek_; }  // of a daily dungeon, as DateRef has it; or -1
  const FightEventBannerRef& banner() const { return banner_; }
  // From when on it is the main event; no date when it never is.
  double mainEventAnnouncement() const { return mainEventAnnouncement_; }
  bool isMainEvent() const;

 private:
  int id_, type_, eventID_, dayOfWeek_;
  double mainEventAnnouncement_;
  FightEventBannerRef banner_;
  Ref<ItemData> entryFee_;
  int teamSize_;
};

// The schedule of all events, on the server's clock. Questions about type 0 mean every type.
class EventInfoBook {
 public:
  // Events count as over so long before their written end.
  static constexpr int EVENT_END_BUFFER_MINUTES = 10;

  static void init();
  static const std::vector<Record<EventInfoRef>>& records() { return records_; }

  // None when there is no such run, or no such event.
  static Record<EventInfoRef> lookup(int type, int id);
  static Record<EventRef> lookupEvent(const Record<EventInfoRef>& occurrence);
  static Record<EventRef> lookupEventByType(int type, int id) {
    return lookupEvent(lookup(type, id));
  }
  // The run of an event that is on, or else the first one in the schedule.
  static Record<EventInfoRef> lookupByEventID(int type, int eventID);

  static Record<EventInfoRef> getCurrentEventInfoRef(int type,
                                                     double date = ServerPlugin::getDate());
  static Record<EventInfoRef> getNextEventInfoRef(int type);
  static Record<EventInfoRef> getPreviousEventInfoRef(int type);
  static Record<EventRef> getCurrentEventRef(int type, double date = ServerPlugin::getDate()) {
    return lookupEvent(getCurrentEventInfoRef(type, date));
  }
  static Record<EventRef> getNextEventRef(int type) {
    return lookupEvent(getNextEventInfoRef(type));
  }
  static Record<EventRef> getPreviousEventRef(int type) {
    return lookupEvent(getPreviousEventInfoRef(type));
  }

  // The weekday of the daily dungeon, in UTC, or that of the day before or after; -1 for events
  // that don't go by weekdays.
  static int getRealDay(int type, int shift = 0);

 private:
  static inline std::vector<Record<EventInfoRef>> records_;
};
