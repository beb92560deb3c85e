#pragma once

#include "model/equipment/EquipmentData.h"
#include "ui/game/GameSprite.h"

class PetData;
class RevampedGuildRaidHealthBar;

// A piece of equipment on show: its picture, subtype, stars and name, its quality and its sockets.
// It follows the piece.
class EquipmentShowcase : public GameSprite {
 public:
  struct Parts {
    bool quality = true, sockets = true;
  };
  explicit EquipmentShowcase(const Parts& parts);

  // Without a piece it asks the player to choose one.
  void show(const Ref<EquipmentData>& piece);
  // Lets the bar run to a quality that the piece does not have yet.
  void previewQuality(int quality);
  // The piece has become better.
  void celebrate();

  void update() override;

 protected:
  // Whatever turns or zooms in it.
  Rect contentBounds() const override { return child("itemBKG").bounds(this); }

 private:
  const Parts parts_;
  Ref<EquipmentData> piece_;
  RevampedGuildRaidHealthBar* bar_;
};

// Gives a view's sunburst, placeholderThumbnail and placeholderStars the look of an item, or of
// none.
void showPictureAndStars(Sprite& view, const ItemRef* item);

// Whether a piece has anything to tell beyond its stats, and the message that tells it.
bool hasBonuses(const EquipmentData& piece);
void showBonuses(const EquipmentData& piece, const PetData* pet = nullptr);
