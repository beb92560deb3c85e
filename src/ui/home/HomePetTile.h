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
  void onClick() override;
  void updateIndicator() { setIndicator(false); }  // nothing about a pet calls for it yet

  // It starts as the figure alone; these add the rest.
  void updateName();
  void updateLevel();
  void createStars();
  void createTypeAsset();

 private:
  void createFigure();
  void setIndicator(bool on);

  const Ref<PetData> pet_;
  Ref<PetFigure> figure_;
  bool playing_ = false;
};
