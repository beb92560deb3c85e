#pragma once

#include "model/event/EventRewards.h"
#include "ui/game/GameSprite.h"

// An item that can be won, with its quantity; 52 x 52 around its origin. It opens the item's
// window.
class EventReward : public GameSprite {
 public:
  explicit EventReward(const Ref<ItemData>& item);
};

// Shows the items side by side at the right edge of a placeholder, smaller when they are too many.
void showRewards(DisplayObject& placeholder, const ItemList& items);

// Whom a tier of ranks is for: "1", "6-25", "26+", "51-100%". It may be open at either end.
std::string spanOf(const EventRewardRef& tier, bool percent, std::string (*written)(int));

// A tier of rewards as a row: who gets it, and what. It is 448 wide, from its upper left corner.
class EventRewardsTile : public GameSprite {
 public:
  static constexpr double PITCH = 79;

  // The active one is the player's.
  EventRewardsTile(const std::string& label, const ItemList& items, bool active = false);
};
