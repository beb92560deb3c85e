#pragma once

#include <functional>

#include "model/item/ItemData.h"
#include "ui/game/GameSprite.h"

class TextField;

// Functions shared by the screens of quests, tasks and achievements.
namespace QuestParts {

// Writes into a text field, and shrinks the text to fit.
TextField& write(Sprite& owner, const char* field, std::string_view html);
// Shows a green progress bar. `progress` ranges from 0 to 1.
void showBar(DisplayObject& placeholder, double progress);

struct RewardRow {
  bool centered = false;
  // Called when a reward is clicked. By default, the item's window opens.
  std::function<void(const ItemData& item)> onClick{};
};
// Shows the pictures and quantities of items side by side.
void showRewards(DisplayObject& placeholder, const ItemList& items, const RewardRow& row = {});

}  // namespace QuestParts
