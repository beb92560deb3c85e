#pragma once

#include "model/battle/IBattleSize.h"
#include "model/event/EventRef.h"
#include "model/utility/DateRef.h"
#include "plugins/ServerPlugin.h"

// The picture on an event's card, with its caption.
struct FightEventBannerRef {
  std::string imageSrc;  // file name
  std::string title;
  Point textOffset;
  double scale = 1;
  std::string color;  // hexadecimal, without "#"

  explicit FightEventBannerRef(const pugi::xml_node& banner);
  std::string getBannerURL() const;
};

// A scheduled run of an event. id() identifies the run, and eventID() the event in its catalogue.
class EventInfoRef : public DateRef, public IBattleSize {
 public:
  EventInfoRef(int type, const pugi::xml_node& event);

  int id() const { return id_; }
  int type() const { return type_; }
  int eventID() const { return eventID_; }
  const Ref<ItemData>& entryFee() const { return entryFee_; }  // one-time fee; null if free
  int teamSize() const override { return teamSize_; }
  // The weekday of a daily dungeon, as a constant in DateRef, or -1 for other events.
  int dayOfWeek() const { return dayOfWeek_; }
  const FightEventBannerRef& banner() const { return banner_; }
  // Returns the time at which this becomes the main event, or NaN if it never does.
  double mainEventAnnouncement() const { return mainEventAnnouncement_; }
  bool isMainEvent() const;

 private:
  int id_, type_, eventID_, dayOfWeek_;
  double mainEventAnnouncement_;
  FightEventBannerRef banner_;
  Ref<ItemData> entryFee_;
  int teamSize_;
};

// The schedule of all events. Dates are in server time. A type of 0 matches all types.
class EventInfoBook {
 public:
  // Events are considered finished this long before their official end.
  static constexpr int EVENT_END_BUFFER_MINUTES = 10;

  static void init();
  static const std::vector<Record<EventInfoRef>>& records() { return records_; }

  // These functions return null if there is no such run or event.
  static Record<EventInfoRef> lookup(int type, int id);
  static Record<EventRef> lookupEvent(const Record<EventInfoRef>& occurrence);
  static Record<EventRef> lookupEventByType(int type, int id) {
    return lookupEvent(lookup(type, id));
  }
  // Returns the event's current run or, if it isn't running, its first run in the schedule.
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

  // For the daily dungeon, returns the weekday in UTC that is `shift` days from today. For other
  // events, returns -1.
  static int getRealDay(int type, int shift = 0);

 private:
  static inline std::vector<Record<EventInfoRef>> records_;
};
