#pragma once

#include "ui/game/GameMovieClip.h"

class BattlePet;

// Shows a pet's health, shield, level and element above its head, and whether the acting pet is
// strong or weak against it. The large bar, for the acting pet and the target, also shows numbers.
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
