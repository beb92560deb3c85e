#pragma once

#include <map>

#include "model/item/ItemData.h"

// The reward for logging in on a certain day.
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

// The rewards for logging in each day: one series for a player's first week, and one for each
// month. Days start at 1.
class DailyBook {
 public:
  static void init();
  static Record<DailyRef> firstWeekLookup(int day) { return week_.lookup(day); }
  static int month();                       // 0 for January
  static Record<DailyRef> lookup(int day);  // null if this month has no such day
  static Record<DailyRef> lookupNextMonth(int day);
  static const IdTable<DailyRef>& WEEK() { return week_; }

 private:
  static inline IdTable<DailyRef> week_;
  static inline std::map<int, IdTable<DailyRef>> months_;  // keys start at 0 for January
};
