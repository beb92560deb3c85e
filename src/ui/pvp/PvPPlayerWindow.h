#pragma once

#include "model/pvp/GauntletKind.h"
#include "model/pvp/PvPPlayerData.h"
#include "ui/battle/prebattle/RevampedPreBattleSelectWindow.h"

// The opponent that was found in a gauntlet. There is no way out but to fight or to flee.
class PvPPlayerWindow : public BasicWindow {
 public:
  static constexpr Name FLED{"fled"};

  PvPPlayerWindow(const PvPPlayerData& opponent, const GauntletKind& kind);

 protected:
  void closeWindow() override;

 private:
  void flee();
  void onFled();

  const GauntletKind& kind_;
};

Ref<RevampedPreBattleSelectWindow> teamWindowOf(const GauntletKind& kind);
