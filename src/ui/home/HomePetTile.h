#pragma once

#include "ui/menu/MenuTile.h"

class PetData;
class PetFigure;

// One of the player's pets, large, which shows off when it is clicked. The home page places none at
// present.
class HomePetTile : public MenuTile {
 public:
  explicit HomePetTile(Ref<PetData> pet);
  ~HomePetTile() override;

  const Ref<PetData>& petData() const { return pet_; }
  void updateIndicator() { child("indicator").setVisible(false); }
  void onClick() override;

 private:
  const Ref<PetData> pet_;
  Ref<PetFigure> figure_;
  bool playing_ = false;
};
