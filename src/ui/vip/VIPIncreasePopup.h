#pragma once

#include "ui/dialog/Celebration.h"

// Celebrates a new VIP level, in the middle of the screen, until a click anywhere.
class VIPIncreasePopup : public Celebration {
 public:
  explicit VIPIncreasePopup(int level, bool autoClose = true);
};
