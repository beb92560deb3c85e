#pragma once

#include "ui/job/QuestWindowContent.h"

// The achievements tab, which shows the next rank of each achievement.
class AchievementWindow : public QuestWindowContent {
 public:
  AchievementWindow();

 private:
  void createTiles() override;
};
