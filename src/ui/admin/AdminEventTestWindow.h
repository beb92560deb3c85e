#pragma once

#include "ui/basicwindow/BasicWindow.h"

// Lets the staff look up the rewards of an event and add test participants.
class AdminEventTestWindow : public BasicWindow {
 public:
  AdminEventTestWindow();
};
