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

// Returns how many stars to put into the first row.
int chooseRowLength(int count, int longest) {
  if (count <= longest) return longest;

  // A row of this length and one with a star fewer have room for all stars.
  const int enoughForTwoRows = count / 2 + 1;
  return std::min(longest, enoughForTwoRows);
}

// Returns the position of the first star in the second row of createStarsToCount(). The row starts
// half a star further right than the first one, and overlaps it.
Point startOfSecondRow(const RarityStar& star) {
  return {std::trunc(1.5 * star.width()), std::trunc(star.height() / 2 + 5)};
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
  const int filled = std::min(item.rarityID() + 1 + options.fusion, count);
  const int starsPerRow = chooseRowLength(count, options.starsPerRow);
  addStars(count, filled, starsPerRow);

  const bool hasOneRow = count <= starsPerRow;
  if (pet && hasOneRow) addSpacer();
  center(options.centerX, options.centerY);
}

// Adds `count` stars, of which the first ones are filled. Hidden stars pad a short row to its full
// width.
void RarityStars::addStars(int count, int filled, int starsPerRow) {
  const int countWithHidden = std::max(count, starsPerRow);
  Sprite& rows = add(make<Sprite>());
  for (const Point& place : arrange(countWithHidden, starsPerRow)) {
    const int index = int(stars_.size());
    RarityStar& star = rows.add(make<RarityStar>(index < filled));
    star.setVisible(index < count);
    star.setPosition(place);
    stars_.push_back(&star);
  }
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
  constexpr int firstRowLength = 5;
  constexpr int widthInStars = firstRowLength + 1;  // the place of one star stays free on the left
  const bool fitsWidth = width >= 0;

  const int count = filledUpTo + more;
  const int countFilled = filledUpTo + 1;  // `filledUpTo` is the index of the last filled star

  const auto rows = make<GameSprite>();
  Point place;
  for (int i = 0; i < count; ++i) {
    RarityStar& star = rows->add(make<RarityStar>(i < countFilled));
    star.setScale(fitsWidth ? width / widthInStars / star.width() : scale);

    if (i == firstRowLength)
      place = startOfSecondRow(star);
    else
      place.x = std::trunc(place.x + star.width());
    star.setPosition(place);
  }
  return rows;
}

void tintByRarity(DisplayObject& artwork, const ItemRef* item) {
  const Record<RarityRef> grade = RarityBook::lookupByID(item ? item->rarityID() : 0);
  if (grade) Util::colorize(&artwork, grade->colorUint());
}
