#pragma once

#include "runtime/display/StateButton.h"
#include "ui/game/GameSprite.h"

// The button that buys a store a new stock, with the icon of what that is paid in on it. A
// click on either reaches whoever listens here.
class GuildStoreRefreshButtonWrapper : public GameSprite {
 public:
  explicit GuildStoreRefreshButtonWrapper(int currencyID);

  StateButton& button() const { return child<StateButton>("button"); }
  // Nobody pays for new goods without having seen those that are there.
  void offer(bool on);
};
