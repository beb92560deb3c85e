#pragma once

#include "ui/dialog/Celebration.h"

// Celebrates a new VIP level. Closes after a click or, with `autoClose`, by itself.
class VIPIncreasePopup : public Celebration {
 public:
  explicit VIPIncreasePopup(int level, bool autoClose = true);
};
