#pragma once

#include <map>

#include "model/item/ItemData.h"

// What signing in on one day brings.
class DailyRef {
 public:
  explicit DailyRef(const pugi::xml_node& reward);

  int id() const { return day_; }
  int day() const { return day_; }
  const ItemList& items() const { return items_; }

 private:
  int day_;
  ItemList items_;
};

// The rewards for signing in: a track for a player's first week, and then one for each month. Days
// count from 1. The month is that of the server's day, at each call.
class DailyBook {
 public:
  static void init();
  static Record<DailyRef> firstWeekLookup(int day) { return week_.lookup(day); }
  static int month();                       // from 0 for January
  static Record<DailyRef> lookup(int day);  // none for 29 February in most years
  static Record<DailyRef> lookupNextMonth(int day);
  static const IdTable<DailyRef>& WEEK() { return week_; }

 private:
  static inline IdTable<DailyRef> week_;
  static inline std::map<int, IdTable<DailyRef>> months_;  // from 0 for January
};
