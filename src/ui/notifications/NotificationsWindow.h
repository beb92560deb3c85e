#pragma once

#include "ui/basicwindow/BasicWindow.h"

// Which reminders the device shows. A change is stored at once.
class NotificationsWindow : public BasicWindow {
 public:
  NotificationsWindow();
};
