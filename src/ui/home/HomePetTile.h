#pragma once

#include "ui/menu/MenuTile.h"

class PetData;
class PetFigure;

// A large figure of one of the player's pets, which plays an animation when it is clicked.
// Currently unused.
class HomePetTile : public MenuTile {
 public:
  explicit HomePetTile(Ref<PetData> pet);
  ~HomePetTile() override;

  const Ref<PetData>& petData() const { return pet_; }
  void onClick() override;
  void updateIndicator() { setIndicator(false); }  // pets currently have no indicator

  // The tile initially shows only the figure. These functions add the other parts.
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
