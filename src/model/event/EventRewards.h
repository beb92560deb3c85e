#pragma once

#include <limits>
#include <optional>

#include "model/item/ItemData.h"

// The reward for all ranks, percentiles or points from `min` to `max`.
struct EventRewardRef {
  int min, max;
  ItemList items;

  bool holds(int value) const { return min <= value && value <= max; }
};

// Default bounds for rewards that don't specify them.
struct EventRewardBounds {
  int min = 0, max = 0;
};
inline constexpr EventRewardBounds ANY_VALUE{std::numeric_limits<int>::min(),
                                             std::numeric_limits<int>::max()};

// The reward tiers of an event. Data files must list them in ascending order.
class EventRewards {
 public:
  static constexpr int MAXED_OUT = 0;

  EventRewards() = default;
  // Reads the "reward" elements in all given tables.
  explicit EventRewards(const XMLReader::Elements& tables, const EventRewardBounds& defaults = {});
  // Reads the last table of this kind in the event's "rewards" element. Returns nullopt if there is
  // none.
  static std::optional<EventRewards> lastOf(const pugi::xml_node& event, const char* kind,
                                            const EventRewardBounds& defaults);

  const std::vector<EventRewardRef>& rewards() const { return rewards_; }
  // Returns the first tier that contains the value, or null.
  const EventRewardRef* getRewardRef(int value) const;
  const EventRewardRef* getLowestTier() const;
  // Returns the lower bound of the next tier, or MAXED_OUT if there is none.
  int getNextTierGoal(int value) const;

 private:
  std::vector<EventRewardRef> rewards_;
};
