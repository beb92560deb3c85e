#pragma once

#include "model/pvp/GauntletKind.h"
#include "model/pvp/PvPPlayerData.h"
#include "ui/battle/prebattle/RevampedPreBattleSelectWindow.h"

// Shows the player's opponent in a gauntlet. The player can only fight or flee.
class PvPPlayerWindow : public BasicWindow {
 public:
  static constexpr Name FLED{"fled"};  // dispatched when the player has fled

  PvPPlayerWindow(const PvPPlayerData& opponent, const GauntletKind& kind);

 protected:
  void closeWindow() override;

 private:
  void fight(const PetList& opponents);
  void flee();
  void onFled();

  const GauntletKind& kind_;
};

Ref<RevampedPreBattleSelectWindow> teamWindowOf(const GauntletKind& kind);
