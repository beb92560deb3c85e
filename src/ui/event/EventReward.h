#pragma once

#include "model/event/EventRef.h"
#include "model/event/EventRewards.h"
#include "ui/game/GameSprite.h"

// Shows an item and its quantity. A click opens the item's window. The tile measures 52 x 52 and is
// centred on its origin.
class EventReward : public GameSprite {
 public:
  explicit EventReward(const Ref<ItemData>& item);
};

// Shows items in a row at the right edge of a placeholder. The row shrinks to fit.
void showRewards(DisplayObject& placeholder, const ItemList& items);

// Returns the places of a tier as text, such as "1", "6-25" or "26+". `format` converts a number to
// text.
std::string placesOf(const EventRewardRef& tier, std::string (*format)(int));
// Returns the percentiles of a tier as text, such as "1%" or "51-100%".
std::string percentilesOf(const EventRewardRef& tier);

struct RewardTier {
  std::string label;
  ItemList items;
  bool isOwn;  // the player's rank or points belong to this tier
};
// Returns the tiers for places, followed by those for percentiles. The player has at most one of
// the two ranks, and the other one is 0. `placeLabel` returns the label of a tier for places.
std::vector<RewardTier> rankTiers(const EventRef& event, int ownPlace, int ownPercentile,
                                  std::string (*placeLabel)(const EventRewardRef&));

// A row with the ranks and rewards of a tier. It is 448 units wide, and its origin is the upper
// left corner.
class EventRewardsTile : public GameSprite {
 public:
  static constexpr double PITCH = 79;

  enum class Cup { bronze, silver, gold };

  // `active` highlights the tier that the player has reached.
  EventRewardsTile(const std::string& label, const ItemList& items, bool active = false,
                   Cup cup = Cup::gold);

 private:
  void showItems(const ItemList& items);
};
