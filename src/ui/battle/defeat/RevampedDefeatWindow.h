#pragma once

#include "ui/battle/ResultWindow.h"

// The window after a lost battle. Dispatches `clear` once it has closed.
class RevampedDefeatWindow : public ResultWindow {
 public:
  RevampedDefeatWindow();
};
