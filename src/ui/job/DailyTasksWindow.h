#pragma once

#include "ui/job/QuestWindowContent.h"

// The daily tab: today's tasks, those that can be claimed first.
class DailyTasksWindow : public QuestWindowContent {
 public:
  DailyTasksWindow();

 private:
  void setup() override;
  void createTiles() override;
};
