#pragma once

#include "ui/battle/ResultWindow.h"

// Tells that the battle is lost. It raises `clear` once it has gone.
class RevampedDefeatWindow : public ResultWindow {
 public:
  RevampedDefeatWindow();
};
