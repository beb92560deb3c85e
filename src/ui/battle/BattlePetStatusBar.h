#pragma once

#include "ui/game/GameMovieClip.h"

class BattlePet;

// The bar above a pet's head, which shows its health, shield, level and element. The large version
// also shows numbers, and is used for the acting pet and its target.
class BattlePetStatusBar : public GameMovieClip {
 public:
  // The pet must belong to a side and outlive the bar.
  explicit BattlePetStatusBar(BattlePet& pet, bool large = false);

  double reach() const;  // height of the bar above its origin
  void updateModifier(int attackerType = -1);
  Clip& modifierIcon() const { return child<Clip>("modifierIcon"); }

 private:
  void write(const char* field, const std::string& text);
  void updateHealthBar(bool animated);
  void updateShieldBar();

  const BattlePet& pet_;
};
