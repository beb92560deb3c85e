#pragma once

#include <map>

#include "model/pet/PetBonusStats.h"
#include "ui/game/GameSprite.h"

// What a piece of equipment or a gem adds to a pet's stats, in two columns.
class StatLines : public GameSprite {
 public:
  // Equipment shows four of the stats, a gem all six, under names of their own.
  enum Kind { equipment, gem };
  explicit StatLines(Kind kind);

  void setValues(const PetBonusStats& stats);
  // Beside each value, by how much the first is above or below the second.
  void setDifferences(const PetBonusStats& stats, const PetBonusStats& base = {});

 private:
  std::map<int, Sprite*> lines_;
};
