#pragma once

#include "model/starterPack/StarterPackBook.h"
#include "ui/game/GameSprite.h"

// The gift on the main screen that counts down the player's newest starter pack and opens its
// window. It goes when no offer is left.
class RevampedStarterPackBanner : public GameSprite {
 public:
  explicit RevampedStarterPackBanner(Record<StarterPackRef> pack);

 private:
  void follow();
  void openWindow();

  const Record<StarterPackRef> pack_;
};
