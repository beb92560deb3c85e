#pragma once

#include "model/starterPack/StarterPackBook.h"
#include "ui/game/GameSprite.h"

// A gift on the main screen that shows the remaining time of the newest starter pack and opens its
// window. The gift disappears when no offer is left.
class RevampedStarterPackBanner : public GameSprite {
 public:
  explicit RevampedStarterPackBanner(Record<StarterPackRef> pack);

 private:
  void showTimeLeft();
  void countDownTo(double endDate);
  void openWindow();

  const Record<StarterPackRef> pack_;
};
