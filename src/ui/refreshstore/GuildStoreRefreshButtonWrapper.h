#pragma once

#include "runtime/display/StateButton.h"
#include "ui/game/GameSprite.h"

// The button that refreshes the stock of a store, with the icon of the currency. Listen for clicks
// on this object instead of button(), because players may click the icon too.
class GuildStoreRefreshButtonWrapper : public GameSprite {
 public:
  explicit GuildStoreRefreshButtonWrapper(int currencyID);

  StateButton& button() const { return child<StateButton>("button"); }
  // Enables or disables the button. Disable it while new stock is loading, so that nobody pays to
  // replace offers that they haven't seen.
  void setEnabled(bool on);
};
