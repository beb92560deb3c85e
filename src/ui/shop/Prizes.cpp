/*
 * Draws items into the placeholders of existing artwork: a picture, a name, and either a row of
 * stars or a quantity. The kind and grade of an item decide how many stars it gets, and the result
 * of drawing them tells the tile whether to write the quantity.
 */
#include "ui/shop/Prizes.h"

#include "model/pet/PetData.h"
#include "model/pet/PetRef.h"
#include "ui/item/Inspect.h"
#include "ui/pet/PetPortrait.h"
#include "ui/rarity/RarityStars.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {

// Returns the number of stars to show for an item with a grade.
int countStars(const ItemRef& item, bool anyKind) {
  // A pet of grade 3 with 2 fusions gets 5 stars, and equipment of grade 2 gets 3. Gems follow the
  // same rule as equipment, but only with `anyKind`.
  const int grade = item.rarityID();
  if (const auto* pet = dynamic_cast<const PetRef*>(&item)) return grade + pet->getFusionCount();
  if (item.itemType() == ItemRef::ITEM_TYPE_EQUIPMENT) return grade + 1;
  if (!anyKind) return 0;
  return item.itemType() == ItemRef::ITEM_TYPE_GEM ? grade + 1 : grade;
}

}  // namespace

namespace Prizes {

Record<PetDisplayRef> petLook(const ItemRef& item) {
  const auto* pet = dynamic_cast<const PetRef*>(&item);
  const Record<PetTrainingRef> tier = pet ? pet->getFirstTrainingRef() : nullptr;
  // Shares ownership of the whole tier while pointing at its display, so the display stays valid
  // as long as the result is held.
  return tier ? Record<PetDisplayRef>(tier, &tier->display()) : nullptr;
}

void showPicture(DisplayObject& placeholder, const Record<ItemRef>& item) {
  if (const auto pet = std::dynamic_pointer_cast<const PetRef>(item)) {
    const auto portrait =
        make<PetPortrait>(make<PetData>(pet), PetPortraitOptions{.followUpdates = false});
    portrait->petPortraitBase().hidePower();
    Util::showIn(placeholder, portrait);
  } else {
    Util::showPicture(placeholder, item->thumbnail());
  }
}

bool showStars(DisplayObject& placeholder, const ItemRef& item, const StarOptions& options) {
  const int count = countStars(item, options.anyKind);
  const auto row = RarityStars::createRow(count, item.rarityID());
  Util::showIn(placeholder, row);
  // Must follow showIn(), which places the row.
  if (options.left) row->setX(0);
  return count > 0;
}

void fillTile(Sprite& tile, const ItemData& item) {
  showPicture(tile.child("placeholder"), item.itemRef());
  TextField& name = tile.child<TextField>("nameTxt");
  Util::setCenteredHtml(name, item.itemRef()->name());

  // Align the stars with the name.
  const bool left = name.format().align == TextAlign::left;
  // `anyKind` stays false here, so a gem shows its quantity instead of stars.
  const bool hasStars = showStars(tile.child("placeholderStars"), *item.itemRef(), {.left = left});
  // The stars take the place of the quantity, whose text is empty in the artwork.
  if (!hasStars)
    Util::setFittedText(tile.child<TextField>("qtyTxt"), "x" + Util::numberFormat(item.qty()));

  inspectOnClick(tile, item.itemRef());
}

}  // namespace Prizes
