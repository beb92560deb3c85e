#pragma once

#include "ui/basicwindow/BasicWindow.h"

// Shows the rewards of an event and adds test participants, for use by the staff.
class AdminEventTestWindow : public BasicWindow {
 public:
  AdminEventTestWindow();
};
