#pragma once

#include "ui/job/QuestWindowContent.h"

// The tab with today's tasks, starting with those that can be claimed.
class DailyTasksWindow : public QuestWindowContent {
 public:
  DailyTasksWindow();

 private:
  void setup() override;
  void createTiles() override;
};
