#pragma once

#include "ui/job/QuestWindowContent.h"

// The tab with today's tasks. Tasks whose reward can be claimed come first.
class DailyTasksWindow : public QuestWindowContent {
 public:
  DailyTasksWindow();

 private:
  void setup() override;
  void createTiles() override;
};
