/*
 * Reads the reward tiers of an event and finds the tier that belongs to a rank, percentile or
 * number of points. Tiers keep the order of the file, so getRewardRef() returns the earlier one if
 * two overlap.
 */
#include "model/event/EventRewards.h"

#include <algorithm>

using namespace XMLReader;

EventRewards::EventRewards(const Elements& tables, const EventRewardBounds& defaults) {
  for (const pugi::xml_node& table : tables) {
    for (const pugi::xml_node& reward : elements(table, "reward")) {
      const int min = integer(reward, "min", defaults.min);
      const int max = integer(reward, "max", defaults.max);
      rewards_.push_back({min, max, ItemData::fromXMLList(elements(reward, "item"))});
    }
  }
}

std::optional<EventRewards> EventRewards::lastOf(const pugi::xml_node& event, const char* kind,
                                                 const EventRewardBounds& defaults) {
  const Elements tables = elements(event, "rewards", kind);
  if (tables.empty()) return {};
  // Wraps the last table in a list of one, so that the constructor ignores earlier tables of the
  // same kind.
  return EventRewards(Elements{tables.back()}, defaults);
}

const EventRewardRef* EventRewards::getRewardRef(int value) const {
  const auto tier =
      std::ranges::find_if(rewards_, [=](const EventRewardRef& tier) { return tier.holds(value); });
  // Points into `rewards_`, so the pointer must not outlive this object.
  return tier == rewards_.end() ? nullptr : &*tier;
}

const EventRewardRef* EventRewards::getLowestTier() const {
  const auto tier = std::ranges::min_element(rewards_, {}, &EventRewardRef::min);
  return tier == rewards_.end() ? nullptr : &*tier;
}

int EventRewards::getNextTierGoal(int value) const {
  // With tiers from 10, 20 and 30, a value of 20 gives 30, and 30 gives MAXED_OUT. The first match
  // is the nearest goal only if the tiers ascend.
  const auto tier =
      std::ranges::find_if(rewards_, [=](const EventRewardRef& tier) { return tier.min > value; });
  return tier == rewards_.end() ? MAXED_OUT : tier->min;
}
