#pragma once

#include "ui/game/GameSprite.h"

// Selects the difficulty of the campaign. Dispatches `event::change` after every selection, even if
// the difficulty stays the same.
class DifficultySelect : public GameSprite {
 public:
  DifficultySelect();

  int selected() const { return selected_; }  // one of the types in ZoneDifficultyRef
  void setSelect(int type);

 private:
  int selected_ = 0;
};
