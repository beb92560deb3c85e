#pragma once

#include "ui/basicwindow/BasicWindow.h"

// Founds a guild.
class RevampedGuildCreateWindow : public BasicWindow {
 public:
  RevampedGuildCreateWindow();
};
