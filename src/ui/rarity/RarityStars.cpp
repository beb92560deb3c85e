#include "ui/rarity/RarityStars.h"

#include <cmath>

#include "model/pet/PetRef.h"
#include "model/rarity/RarityBook.h"
#include "runtime/art/Art.h"
#include "ui/utility/Effects.h"

namespace {

// Returns the positions of stars in rows like bricks. Every second row has one star fewer, and the
// rows are centred below each other.
std::vector<Point> arrange(int count, int starsPerRow) {
  std::vector<Point> places;
  for (int row = 0; std::ssize(places) < count; ++row) {
    const bool isShortRow = row % 2 == 1;
    const int room = std::max(isShortRow ? starsPerRow - 1 : starsPerRow, 1);
    const int inRow = std::min(room, count - int(places.size()));

    const double left = (starsPerRow - inRow) * RarityStars::OFFSET_X / 2;
    for (int i = 0; i < inRow; ++i)
      places.push_back({left + i * RarityStars::OFFSET_X, row * RarityStars::OFFSET_Y});
  }
  return places;
}

bool hasStars(const ItemRef& item) {
  const int type = item.itemType();
  return type == ItemRef::ITEM_TYPE_PET || type == ItemRef::ITEM_TYPE_EQUIPMENT ||
         type == ItemRef::ITEM_TYPE_GEM;
}

}  // namespace

RarityStar::RarityStar(bool filled) {
  Art::fill(*this, "RarityStar");
  child(filled ? "emptyMC" : "fillMC").detach();
}

RarityStars::RarityStars(const ItemRef& item, const RarityStarsOptions& options) {
  mouseEnabled = mouseChildren = false;
  if (!hasStars(item)) return;

  const auto* pet = dynamic_cast<const PetRef*>(&item);
  const int fusions = pet ? std::max(pet->getFusionCount(), 1) : 1;
  const int count = item.rarityID() + fusions;
  int starsPerRow = options.starsPerRow;
  if (count > starsPerRow) starsPerRow = std::min(starsPerRow, count / 2 + 1);

  // Hidden stars pad a short row to its full width.
  Sprite& rows = add(make<Sprite>());
  for (const Point& place : arrange(std::max(count, starsPerRow), starsPerRow)) {
    const int index = int(stars_.size());
    const bool shown = index < count;
    const bool filled = shown && index <= item.rarityID() + options.fusion;
    RarityStar& star = rows.add(make<RarityStar>(filled));
    star.setVisible(shown);
    star.setPosition(place);
    stars_.push_back(&star);
  }

  const bool hasOneRow = count <= starsPerRow;
  if (pet && hasOneRow) addSpacer();
  center(options.centerX, options.centerY);
}

// Adds a hidden star below a single row, because pets always take up the height of two rows.
void RarityStars::addSpacer() {
  RarityStar& spacer = add(make<Sprite>()).add(make<RarityStar>());
  spacer.setY(OFFSET_Y);
  spacer.setVisible(false);
}

void RarityStars::center(bool horizontally, bool vertically) {
  for (int i = 0; i < count(); ++i) {
    DisplayObject& part = *at(i);
    if (horizontally) part.setX(-part.width() / 2);
    if (vertically) part.setY(-part.height() / 2);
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
  for (int i = 0; i < count; ++i) {
    const bool filled = i <= filledUpTo;
    row->add(make<RarityStar>(filled)).setX(i * OFFSET_X);
  }
  return row;
}

Ref<GameSprite> RarityStars::createStarsToCount(int filledUpTo, int more, double scale,
                                                double width) {
  constexpr int secondRow = 5;  // index of the first star in the second row
  const bool fitsWidth = width >= 0;

  const auto row = make<GameSprite>();
  Point at;
  for (int i = 0; i < filledUpTo + more; ++i) {
    const bool filled = i <= filledUpTo;
    RarityStar& star = row->add(make<RarityStar>(filled));
    star.setScale(fitsWidth ? width / (secondRow + 1) / star.width() : scale);

    at.x = std::trunc(at.x + star.width());
    if (i == secondRow) at = {std::trunc(1.5 * star.width()), std::trunc(star.height() / 2 + 5)};
    star.setPosition(at);
  }
  return row;
}

void tintByRarity(DisplayObject& artwork, const ItemRef* item) {
  const Record<RarityRef> grade = RarityBook::lookupByID(item ? item->rarityID() : 0);
  if (grade) Util::colorize(&artwork, grade->colorUint());
}
