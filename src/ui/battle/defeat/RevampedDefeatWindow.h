#pragma once

#include "ui/battle/ResultWindow.h"

// The window shown after a defeat. Dispatches `clear` once it has closed.
class RevampedDefeatWindow : public ResultWindow {
 public:
  RevampedDefeatWindow();
};
