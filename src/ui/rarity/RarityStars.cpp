#include "ui/rarity/RarityStars.h"

#include <cmath>

#include "model/pet/PetRef.h"
#include "model/rarity/RarityBook.h"
#include "runtime/art/Art.h"
#include "ui/utility/Effects.h"

RarityStar::RarityStar(bool filled) {
  Art::fill(*this, "RarityStar");
  child(filled ? "emptyMC" : "fillMC").detach();
}

RarityStars::RarityStars(const ItemRef& item, const RarityStarsOptions& options) {
  mouseEnabled = mouseChildren = false;
  const auto* pet = dynamic_cast<const PetRef*>(&item);
  if (!pet && item.itemType() != ItemRef::ITEM_TYPE_EQUIPMENT &&
      item.itemType() != ItemRef::ITEM_TYPE_GEM)
    return;
  const int grade = item.rarityID();
  const int shown = grade + (pet ? std::max(pet->getFusionCount(), 1) : 1);
  int starsPerRow = options.starsPerRow;
  if (shown > starsPerRow) starsPerRow = std::min(starsPerRow, shown / 2 + 1);

  Sprite& rows = add(make<Sprite>());
  Point at;
  bool shifted = false;
  for (int i = 0, inRow = 0; i < std::max(shown, starsPerRow); ++i) {
    RarityStar& star = rows.add(make<RarityStar>(i < shown && i <= grade + options.fusion));
    star.setVisible(i < shown);
    star.setPosition(at);
    stars_.push_back(&star);
    if (++inRow < starsPerRow) {
      at.x += OFFSET_X;
    } else {
      shifted = !shifted;
      inRow = shifted;
      at = {shifted ? OFFSET_X / 2 : 0, at.y + OFFSET_Y};
      const int free = starsPerRow - shifted - (shown - i - 1);  // empty places in the next row
      if (free > 0 && i + 1 < shown) at.x += free * OFFSET_X / 2;
    }
  }
  if (pet && shown <= starsPerRow) {
    // Pets always take up the height of two rows, so add a hidden star below a single row.
    RarityStar& spacer = add(make<Sprite>()).add(make<RarityStar>(false));
    spacer.setY(OFFSET_Y);
    spacer.setVisible(false);
  }
  for (int i = 0; i < count(); ++i) {
    DisplayObject& part = *this->at(i);
    part.setPosition(options.centerX ? -part.width() / 2 : 0,
                     options.centerY ? -part.height() / 2 : 0);
  }
}

void RarityStars::scaleToObjectHeight(const DisplayObject* object) {
  if (object) setScale(object->height() / SCALE_VALUE);
}

void RarityStars::standAt(DisplayObject& placeholder) {
  scaleToObjectHeight(&placeholder);
  setPosition(placeholder.position());
  placeholder.parent()->insert(this, placeholder.parent()->indexOf(&placeholder));
}

Ref<GameSprite> RarityStars::createRow(int count, int filledUpTo) {
  const auto row = make<GameSprite>();
  for (int i = 0; i < count; ++i) row->add(make<RarityStar>(i <= filledUpTo)).setX(i * OFFSET_X);
  return row;
}

Ref<GameSprite> RarityStars::createStarsToCount(int filledUpTo, int more, double scale,
                                                double width) {
  constexpr int firstRow = 5;
  const auto row = make<GameSprite>();
  Point at;
  for (int i = 0; i < filledUpTo + more; ++i) {
    RarityStar& star = row->add(make<RarityStar>(i <= filledUpTo));
    star.setScale(width > -1 ? width / (firstRow + 1) / star.width() : scale);
    at.x = std::trunc(at.x + star.width());
    if (i == firstRow) at = {std::trunc(1.5 * star.width()), std::trunc(star.height() / 2 + 5)};
    star.setPosition(at);
  }
  return row;
}

void tintByRarity(DisplayObject& artwork, const ItemRef* item) {
  const Record<RarityRef> grade = RarityBook::lookupByID(item ? item->rarityID() : 0);
  if (grade) Util::colorize(&artwork, grade->colorUint());
}
