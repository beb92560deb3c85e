#pragma once

#include <functional>

#include "model/item/ItemData.h"
#include "ui/game/GameSprite.h"

class TextField;

// What the screens of quests, tasks and achievements have in common.
namespace QuestParts {

// Writes into a child of the artwork, as large as fits.
TextField& write(Sprite& owner, const char* field, std::string_view html);
// A green bar in a placeholder, filled from 0 to 1.
void showBar(DisplayObject& placeholder, double progress);

struct RewardRow {
  bool centered = false;
  // What a click on a reward does. Without it the item's window opens.
  std::function<void(const ItemData& item)> onClick{};
};
// Pictures and quantities, side by side in a placeholder.
void showRewards(DisplayObject& placeholder, const ItemList& items, const RewardRow& row = {});

}  // namespace QuestParts
