#pragma once

#include <vector>

#include "ui/game/GameSprite.h"

class ItemRef;

// A star, filled or empty. Its origin is the upper left corner.
class RarityStar : public GameSprite {
 public:
  explicit RarityStar(bool filled = true);

  bool filled() const { return find("fillMC") != nullptr; }
};

struct RarityStarsOptions {
  int starsPerRow = 4;
  int fusion = 0;                       // of the pet
  bool centerX = true, centerY = true;  // otherwise, the origin is on the left or at the top
};

// Shows the rarity of a pet, a piece of equipment or a gem as stars. Pets have an additional star
// for each fusion, and the stars up to `fusion` are filled.
class RarityStars : public GameSprite {
 public:
  static constexpr double SCALE_VALUE = 40;  // height of an object at which the scale is 1
  static constexpr double OFFSET_X = 32, OFFSET_Y = 23;

  explicit RarityStars(const ItemRef& item, const RarityStarsOptions& options = {});

  void scaleToObjectHeight(const DisplayObject* object);
  // Places the stars behind a placeholder and scales them to its height.
  void standAt(DisplayObject& placeholder);
  // Returns all stars in order, including the hidden ones that pad a short row.
  const std::vector<RarityStar*>& stars() const { return stars_; }

  // Returns a row of `count` stars, filled up to the index `filledUpTo`.
  static Ref<GameSprite> createRow(int count, int filledUpTo);
  // Returns `filledUpTo` + `more` stars in up to two rows, filled up to the index `filledUpTo`. If
  // `width` is given, the first row fits into it and `scale` is ignored.
  static Ref<GameSprite> createStarsToCount(int filledUpTo, int more, double scale = 0.8,
                                            double width = -1);

 private:
  void addStars(int count, int filled, int starsPerRow);
  void addSpacer();
  void center(bool horizontally, bool vertically);

  std::vector<RarityStar*> stars_;
};

// Colours grey artwork by the rarity of an item. If `item` is null, uses the lowest rarity.
void tintByRarity(DisplayObject& artwork, const ItemRef* item);
