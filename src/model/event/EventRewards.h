#pragma once

#include <limits>
#include <optional>

#include "model/item/ItemData.h"

// What every rank, percentile or number of points from `min` to `max` earns.
struct EventRewardRef {
  int min, max;
  ItemList items;

  bool holds(int value) const { return min <= value && value <= max; }
};

// What a tier has that does not name its bounds: mostly a range that holds no points or ranks.
struct EventRewardBounds {
  int min = 0, max = 0;
};
inline constexpr EventRewardBounds ANY_VALUE{std::numeric_limits<int>::min(),
                                             std::numeric_limits<int>::max()};

// The tiers of an event's rewards, in the order of the file. Goals count on rising tiers.
class EventRewards {
 public:
  static constexpr int MAXED_OUT = 0;

  EventRewards() = default;
  // The "reward" elements of all these tables.
  explicit EventRewards(const XMLReader::Elements& tables, const EventRewardBounds& missing = {});
  // The last table of this kind within the "rewards" of an event; none when there is none, which is
  // not the same as an empty one.
  static std::optional<EventRewards> lastOf(const pugi::xml_node& event, const char* kind,
                                            const EventRewardBounds& missing);

  const std::vector<EventRewardRef>& rewards() const { return rewards_; }
  // The first tier that holds the value, or none.
  const EventRewardRef* getRewardRef(int value) const;
  const EventRewardRef* getLowestTier() const;
  // Where the next tier begins; MAXED_OUT after the last one.
  int getNextTierGoal(int value) const;

 private:
  std::vector<EventRewardRef> rewards_;
};
