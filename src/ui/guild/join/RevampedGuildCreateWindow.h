/*
 * Declares the window in which the player founds a guild.
 */
#pragma once

#include "ui/basicwindow/BasicWindow.h"

class RevampedGuildCreateWindow : public BasicWindow {
 public:
  RevampedGuildCreateWindow();
};
