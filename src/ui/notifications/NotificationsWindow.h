#pragma once

#include "ui/basicwindow/BasicWindow.h"

// Lets the player choose which reminders the device shows. Saves each change immediately.
class NotificationsWindow : public BasicWindow {
 public:
  NotificationsWindow();
};
