#pragma once

#include "ui/game/GameSprite.h"

// Chooses the difficulty in which the campaign is shown and played. It raises `change` for every
// choice, also of the same one.
class DifficultySelect : public GameSprite {
 public:
  DifficultySelect();

  int selected() const { return selected_; }  // a type of ZoneDifficultyRef
  void setSelect(int type);

 private:
  int selected_ = 0;
};
