#pragma once

#include <map>

#include "model/pet/PetBonusStats.h"
#include "ui/game/GameSprite.h"

// Shows the stats of a piece of equipment or a gem in two columns.
class StatLines : public GameSprite {
 public:
  // Equipment has four stats. Gems have all six, with different names.
  enum Kind { equipment, gem };
  explicit StatLines(Kind kind);

  void setValues(const PetBonusStats& stats);
  // Shows the difference between `stats` and `base` next to each value.
  void setDifferences(const PetBonusStats& stats, const PetBonusStats& base = {});
  void clearDifferences() { setDifferences({}); }

 private:
  std::map<int, Sprite*> lines_;
};
