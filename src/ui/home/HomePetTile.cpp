#include "ui/home/HomePetTile.h"

#include "model/pet/PetData.h"
#include "runtime/art/Art.h"
#include "ui/pet/PetFigure.h"
#include "ui/utility/Layout.h"
#include "utility/Random.h"

namespace {

constexpr double PET_SCALE = 1.15, attackChance = 0.1;

}  // namespace

HomePetTile::HomePetTile(Ref<PetData> pet)
    : pet_(std::move(pet)), figure_(make<PetFigure>(*pet_->getDisplay())) {
  Art::fill(*this, "HomePetTile");
  figure_->setScale(PET_SCALE + 0.15);
  Util::usePlaceHolder(&child("placeholderPet"), figure_, false);
  updateIndicator();
}

HomePetTile::~HomePetTile() = default;

void HomePetTile::onClick() {
  MenuTile::onClick();
  if (playing_) return;
  const auto ended = [tile = Weak<HomePetTile>(this)] {
    if (tile) tile->playing_ = false;
  };
  playing_ = figure_->play(Util::randomNumber(0, 1) < attackChance ? "Attack" : "Crit", ended);
}
