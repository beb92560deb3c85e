#pragma once

#include "ui/basicwindow/BasicWindow.h"

// Sets whether players can join without applying, and how many stars they need.
class RevampedGuildRecruitmentWindow : public BasicWindow {
 public:
  RevampedGuildRecruitmentWindow();
};
