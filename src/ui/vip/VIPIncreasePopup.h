#pragma once

#include "ui/dialog/Celebration.h"

// Announces a new VIP level. Closes when clicked.
class VIPIncreasePopup : public Celebration {
 public:
  enum Closing { BY_ITSELF, ON_CLICK_ONLY };

  explicit VIPIncreasePopup(int level, Closing closing = BY_ITSELF);
};
