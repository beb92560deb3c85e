#pragma once

#include "ui/game/GameMovieClip.h"

class BattlePet;

// Over a pet's head: its health and shield, its level and element, and how the acting pet fares
// against it. The large one, for the pet that acts or is aimed at, also gives the numbers.
class BattlePetStatusBar : public GameMovieClip {
 public:
  // The pet owns the bar, and has to belong to a side.
  explicit BattlePetStatusBar(BattlePet& pet, bool large = false);

  double reach() const;  // how far above its origin its rows end
  void updateModifier(int attackerType = -1);
  Clip& modifierIcon() const { return child<Clip>("modifierIcon"); }

 private:
  void write(const char* field, const std::string& text);
  void updateHealthBar(bool animated);
  void updateShieldBar();

  const BattlePet& pet_;
};
