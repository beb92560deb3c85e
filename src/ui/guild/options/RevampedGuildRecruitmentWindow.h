#pragma once

#include "ui/basicwindow/BasicWindow.h"

// Whether players may join without applying, and with how many stars.
class RevampedGuildRecruitmentWindow : public BasicWindow {
 public:
  RevampedGuildRecruitmentWindow();
};
