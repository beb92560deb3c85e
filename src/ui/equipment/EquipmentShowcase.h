#pragma once

#include "model/equipment/EquipmentData.h"
#include "ui/game/GameSprite.h"

class PetData;
class RevampedGuildRaidHealthBar;

// Shows a piece of equipment with its picture, subtype, stars, name, quality and sockets. Updates
// when the piece changes.
class EquipmentShowcase : public GameSprite {
 public:
  struct Parts {
    bool quality = true, sockets = true;
  };
  explicit EquipmentShowcase(const Parts& parts);

  // If `piece` is null, asks the player to choose one.
  void show(const Ref<EquipmentData>& piece);
  // Moves the quality bar to the value that the piece would have after an upgrade.
  void previewQuality(int quality);
  // Plays an animation after the piece has been improved.
  void celebrate();

  void update() override;

 protected:
  // Returns fixed bounds, so that animations inside don't move the layout.
  Rect contentBounds() const override { return child("itemBKG").bounds(this); }

 private:
  void closeGapOfQuality();
  void resetQualityBar();
  // These functions show nothing if `record` is null.
  void showName(const EquipmentRef* record);
  void showSubtype(const EquipmentRef* record);

  const Parts parts_;
  Ref<EquipmentData> piece_;
  RevampedGuildRaidHealthBar* qualityBar_;
};

// Shows an item in the view's "sunburst", "placeholderThumbnail" and "placeholderStars". Clears
// them if `item` is null.
void showPictureAndStars(Sprite& view, const ItemRef* item);

// Returns true if a piece has bonuses besides its stats. showBonuses() describes them in a message.
bool hasBonuses(const EquipmentData& piece);
void showBonuses(const EquipmentData& piece, const PetData* pet = nullptr);
