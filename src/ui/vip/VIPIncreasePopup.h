#pragma once

#include "ui/dialog/Celebration.h"

// Announces a new VIP level. Closes when clicked, or by itself if `autoClose` is true.
class VIPIncreasePopup : public Celebration {
 public:
  explicit VIPIncreasePopup(int level, bool autoClose = true);
};
