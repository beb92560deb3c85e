#pragma once

#include "ui/menu/MenuTile.h"

class Character;

// How much the player has of a currency. A click leads to where the shop sells it.
class MenuCurrencyTile : public MenuTile {
 public:
  void update() override;
  void onClick() override;

 protected:
  struct Kind {
    int currency;
    Name change;  // raised on the player's record
    void (*buy)();
    int (*max)() = nullptr;  // of one that refills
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

// The stars of the campaign, against what the next star level asks for.
class MenuStarLevelTile : public MenuTile {
 public:
  MenuStarLevelTile();
  void onCharacterStarsChange();
  void checkGlow();  // it glows while a level can be claimed
  void onClick() override;

 private:
  Ref<GameSprite> levelStar_;
  int starsEarned_ = 0, max_ = -1;
};
