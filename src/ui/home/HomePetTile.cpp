/*
 * Shows a pet's animated figure on a tile, with optional details around it. The constructor
 * creates the figure, tints the circle and leaves the texts blank; the owner then calls the
 * functions for name, level, stars and type as needed. A pet without a display record gets no
 * figure, and the functions that use the figure check for that. Clicks start one animation at a
 * time, guarded by `playing_`.
 */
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

constexpr double figureScale = 1.3, attackChance = 0.1;
constexpr int starsPerRow = 5;

void setHighlight(DisplayObject* object, bool on) {
  if (on)
    Util::highlight(object);
  else
    Util::disableHighlight(object);
}

}  // namespace

HomePetTile::HomePetTile(Ref<PetData> pet) : pet_(std::move(pet)) {
  Art::fill(*this, "HomePetTile");
  // A pet type is optional. Without one, the circle keeps the colour of its artwork.
  if (const auto& element = pet_->petRef()->petTypeRef())
    Util::adjustColor(&child("circle"), 1, element->colorUint());
  child<TextField>("nameTxt").setText("");   // until updateName() is called
  child<TextField>("levelTxt").setText("");  // until updateLevel() is called
  // The figure comes before the indicator, because setIndicator() also sets the highlight of the
  // figure.
  createFigure();
  updateIndicator();
}

HomePetTile::~HomePetTile() = default;

void HomePetTile::createFigure() {
  const Record<PetDisplayRef> look = pet_->getDisplay();
  if (!look) return;

  figure_ = make<PetFigure>(*look);
  figure_->setScale(figureScale);
  Util::usePlaceHolderPosition(&child("placeholderPet"), figure_);
}

// Keeps the indicator, the background and the figure, if there is one, in the same state.
void HomePetTile::setIndicator(bool on) {
  child("indicator").setVisible(on);
  setHighlight(&child("background"), on);
  if (figure_) setHighlight(figure_, on);
}

// The field is filled as HTML, so markup inside the name is removed first. Only the markup that
// the rarity adds then takes effect.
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
  // Ignores clicks during an animation, and on tiles without a figure.
  if (playing_ || !figure_) return;

  const char* animation = Util::randomNumber(0, 1) < attackChance ? "Attack" : "Crit";
  // Holds the tile weakly, because the tile may be gone when the animation ends.
  const auto ended = [tile = Weak<HomePetTile>(this)] {
    if (tile) tile->playing_ = false;
  };
  // If play() returns false, the tile stays ready and the next click tries again.
  playing_ = figure_->play(animation, ended);
}
