#include "ui/home/HomePetTile.h"

#include "model/pet/PetData.h"
#include "model/pet/PetTypeBook.h"
#include "model/rarity/RarityBook.h"
#include "runtime/art/Art.h"
#include "ui/pet/PetFigure.h"
#include "ui/rarity/RarityStars.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"
#include "utility/Markup.h"
#include "utility/Random.h"

namespace {

constexpr double PET_SCALE = 1.15, attackChance = 0.1;
constexpr int starsPerRow = 5;

}  // namespace

HomePetTile::HomePetTile(Ref<PetData> pet) : pet_(std::move(pet)) {
  Art::fill(*this, "HomePetTile");
  if (const auto& element = pet_->petRef()->petTypeRef())
    Util::adjustColor(&child("circle"), 1, element->colorUint());
  child<TextField>("nameTxt").setText("");
  child<TextField>("levelTxt").setText("");
  createFigure();
  updateIndicator();
}

HomePetTile::~HomePetTile() = default;

void HomePetTile::createFigure() {
  const Record<PetDisplayRef> look = pet_->getDisplay();
  if (!look) return;
  figure_ = make<PetFigure>(*look);
  figure_->setScale(PET_SCALE + 0.15);
  Util::usePlaceHolderPosition(&child("placeholderPet"), figure_);
}

void HomePetTile::setIndicator(bool on) {
  child("indicator").setVisible(on);
  for (DisplayObject* part : {static_cast<DisplayObject*>(figure_.get()), &child("background")})
    if (part) on ? Util::highlight(part) : Util::disableHighlight(part);
}

void HomePetTile::updateName() {
  const std::string name = Util::stripHTML(pet_->name());
  const Record<RarityRef>& rarity = pet_->petRef()->rarityRef();
  Util::setFittedHtml(child<TextField>("nameTxt"), rarity ? rarity->convertString(name) : name);
}

void HomePetTile::updateLevel() {
  Util::setFittedText(child<TextField>("levelTxt"), Util::numberFormat(pet_->level()));
}

void HomePetTile::createStars() {
  Util::showIn(child("placeholderStars"),
               make<RarityStars>(*pet_->petRef(), RarityStarsOptions{.starsPerRow = starsPerRow,
                                                                     .fusion = pet_->fusion(),
                                                                     .centerY = false}));
}

void HomePetTile::createTypeAsset() {
  if (const auto& element = pet_->petRef()->petTypeRef())
    Util::showPicture(child("placeholderType"), element->icon());
}

void HomePetTile::onClick() {
  MenuTile::onClick();
  if (playing_ || !figure_) return;
  const auto ended = [tile = Weak<HomePetTile>(this)] {
    if (tile) tile->playing_ = false;
  };
  playing_ = figure_->play(Util::randomNumber(0, 1) < attackChance ? "Attack" : "Crit", ended);
}
