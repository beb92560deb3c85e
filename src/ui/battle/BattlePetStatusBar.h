#pragma once

#include "ui/game/GameMovieClip.h"

class BattlePet;

// The bar above a pet's head, which shows its health, shield, level and element. The large version
// also shows numbers, and is used for the acting pet and its target.
class BattlePetStatusBar : public GameMovieClip {
 public:
  enum Size { SMALL, LARGE };

  // The pet must belong to a side and outlive the bar.
  explicit BattlePetStatusBar(BattlePet& pet, Size size = SMALL);

  double reach() const;  // height of the bar above its origin
  // Shows whether an attacker of this element is strong or weak against the pet.
  void updateModifier(int attackerType);
  Clip& modifierIcon() const { return child<Clip>("modifierIcon"); }

 private:
  void showPet();
  void showSide();
  void showLevel();
  void write(const char* name, const std::string& text);
  void updateHealthBar();
  void slideHealthBar();
  void updateHealthText();
  void updateShieldBar();

  const BattlePet& pet_;
};
