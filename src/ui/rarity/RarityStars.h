#pragma once

#include <vector>

#include "ui/game/GameSprite.h"

class ItemRef;

// One star of a grade. Its origin is its upper left corner.
class RarityStar : public GameSprite {
 public:
  explicit RarityStar(bool filled = true);

  bool filled() const { return find("fillMC") != nullptr; }
};

// The stars of the grade of a pet, a piece of equipment or a gem; other items have none. A pet has
// one more for each step of fusion, filled up to the given one. Every second row is shifted and
// holds a star less; the last one is centred. A single short row is as wide as a full one.
class RarityStars : public GameSprite {
 public:
  static constexpr double SCALE_VALUE = 40;  // the height that a row is drawn for
  static constexpr double OFFSET_X = 32, OFFSET_Y = 23;

  RarityStars(const ItemRef& item, bool centerX, bool centerY, int starsPerRow, int fusion = 0);

  void scaleToObjectHeight(const DisplayObject* object);
  // Takes the height and the position of a placeholder, and a place just below it.
  void standAt(DisplayObject& placeholder);
  // In their order, with the hidden ones that fill up a short row.
  const std::vector<RarityStar*>& stars() const { return stars_; }

  // So many stars in one row from the origin on, of which those up to the index are filled.
  static Ref<GameSprite> createRow(int count, int filledUpTo);
  // `filledUpTo` + `more` stars, of which those up to that index are filled. Five stand in a row
  // that begins one star from the origin, the others below. With a width a star takes a sixth of
  // it.
  static Ref<GameSprite> createStarsToCount(int filledUpTo, int more, double scale = 0.8,
                                            double width = -1);

 private:
  std::vector<RarityStar*> stars_;
};

// Gives grey artwork the colour of an item's grade; that of the lowest grade without an item.
void tintByRarity(DisplayObject& artwork, const ItemRef* item);
