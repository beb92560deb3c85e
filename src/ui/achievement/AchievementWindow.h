#pragma once

#include "ui/job/QuestWindowContent.h"

// The achievements tab: each with the rank that comes next.
class AchievementWindow : public QuestWindowContent {
 public:
  AchievementWindow();

 private:
  void createTiles() override;
};
