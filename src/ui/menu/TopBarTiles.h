#pragma once

#include "ui/menu/MenuTile.h"

class Character;

// Shows how much the player has of a currency. Opens the shop for that currency when clicked.
class MenuCurrencyTile : public MenuTile {
 public:
  void update() override;
  void onClick() override;

 protected:
  struct Kind {
    int currency;
    Name change;  // event that reports a new amount
    void (*buy)();
    int (*max)() = nullptr;  // null if the currency doesn't refill
    int (Character::*seconds)() const = nullptr;
    std::optional<Name> secondsChange = {};
  };
  explicit MenuCurrencyTile(const Kind& kind);

 private:
  void updateCountdown();

  const Kind kind_;
  std::optional<int> shown_;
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
  Ref<GameSprite> levelStar_;
  int starsEarned_ = 0, max_ = -1;
};
