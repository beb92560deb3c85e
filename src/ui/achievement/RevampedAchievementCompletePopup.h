#pragma once

#include "model/item/ItemData.h"
#include "ui/dialog/Celebration.h"

class AchievementData;

// Celebrates a rank that was just reached, until a click or, if asked, for a moment only.
class RevampedAchievementCompletePopup : public Celebration {
 public:
  RevampedAchievementCompletePopup(const AchievementData& record, const ItemList& rewards,
                                   bool autoClose = true);
};
