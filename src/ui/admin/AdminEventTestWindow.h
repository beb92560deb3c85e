#pragma once

#include "ui/basicwindow/BasicWindow.h"

// Lets the staff view the rewards of an event and add test participants.
class AdminEventTestWindow : public BasicWindow {
 public:
  AdminEventTestWindow();
};
