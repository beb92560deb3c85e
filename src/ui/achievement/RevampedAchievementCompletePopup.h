#pragma once

#include "model/item/ItemData.h"
#include "ui/dialog/Celebration.h"

class AchievementData;

// Celebrates a new rank in an achievement. Closes after a click or, with `autoClose`, by itself.
class RevampedAchievementCompletePopup : public Celebration {
 public:
  RevampedAchievementCompletePopup(const AchievementData& record, const ItemList& rewards,
                                   bool autoClose = true);
};
