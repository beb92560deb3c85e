#pragma once

#include "model/item/ItemData.h"
#include "ui/dialog/Celebration.h"

class AchievementData;

// Announces a new rank in an achievement. Closes when clicked, or by itself if `autoClose` is true.
class RevampedAchievementCompletePopup : public Celebration {
 public:
  RevampedAchievementCompletePopup(const AchievementData& record, const ItemList& rewards,
                                   bool autoClose = true);
};
