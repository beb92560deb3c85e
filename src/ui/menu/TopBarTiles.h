#pragma once

#include "ui/menu/MenuTile.h"

// Shows how much the player has of a currency. Opens the shop for that currency when clicked.
class MenuCurrencyTile : public MenuTile {
 public:
  void update() override;
  void onClick() override;

 protected:
  struct Kind {
    int currency;
    Name change;    // event that reports a new amount
    void (*buy)();  // opens the shop

    // Only set for currencies that refill with time.
    int (*max)() = nullptr;
    int (*seconds)() = nullptr;  // until the next unit
    std::optional<Name> secondsChange = {};
  };
  explicit MenuCurrencyTile(const Kind& kind);

 private:
  void updateCountdown();

  const Kind kind_;
  std::optional<int> shown_;  // the displayed amount
};

struct MenuCreditsTile : MenuCurrencyTile {
  MenuCreditsTile();
};
struct MenuGoldTile : MenuCurrencyTile {
  MenuGoldTile();
};
struct MenuEnergyTile : MenuCurrencyTile {
  MenuEnergyTile();
};
struct MenuTokensTile : MenuCurrencyTile {
  MenuTokensTile();
};
struct MenuSpiritStoneTile : MenuCurrencyTile {
  MenuSpiritStoneTile();
};

class MenuVIPTile : public MenuTile {
 public:
  MenuVIPTile();
  void onVIPUpdate();
  void onClick() override;
};

// Shows the player's stars in the campaign, and the number needed for the next star level.
class MenuStarLevelTile : public MenuTile {
 public:
  MenuStarLevelTile();
  void onCharacterStarsChange();
  void checkGlow();  // glows if a star level can be claimed
  void onClick() override;

 private:
  bool atHighestLevel() const { return starsNeeded_ < 0; }

  Ref<GameSprite> levelStar_;
  int starsEarned_ = 0;
  int starsNeeded_ = -1;  // for the next level
};
