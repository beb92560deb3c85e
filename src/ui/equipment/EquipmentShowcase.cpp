#include "ui/equipment/EquipmentShowcase.h"

#include "model/lang/Descriptions.h"
#include "runtime/art/Art.h"
#include "runtime/core/Loop.h"
#include "ui/dialog/DialogManager.h"
#include "ui/item/GemSlotTile.h"
#include "ui/rarity/RarityStars.h"
#include "ui/utility/RevampedGuildRaidHealthBar.h"
#include "ui/utility/Slot.h"

EquipmentShowcase::EquipmentShowcase(const Parts& parts) : parts_(parts) {
  Art::fill(*this, "EquipmentShowcase");
  DisplayObject& place = child("placeholderQuality");
  bar_ = &RevampedGuildRaidHealthBar::in(place, 1, 0);
  bar_->setCustomColors(0xFFD56B, 0xF57C18);
  if (!parts.quality) {
    // Close the gap between the name and the sockets.
    const double gap = place.y() + place.height() - child("qualityTxt").y();
    child("nameTxt").setY(child("nameTxt").y() + gap / 2);
    child("placeholderGems").setY(child("placeholderGems").y() - gap / 2);
  }
  on(DroskansEvent::GEM_SET, this, &EquipmentShowcase::celebrate);
  show(nullptr);
}

void EquipmentShowcase::show(const Ref<EquipmentData>& piece) {
  if (piece_) piece_->off(event::change, this);
  piece_ = piece;
  const EquipmentRef* record = piece ? piece->equipmentRef().get() : nullptr;
  const bool hasSubtype = record && record->equipmentSubtype();
  showPictureAndStars(*this, record);
  Util::showPicture(child("placeholderSubtype"),
                    hasSubtype ? record->equipmentSubtype()->icon() : "");
  child("hintTxt").setVisible(!piece);
  child("placeholderQuality").setVisible(piece && parts_.quality);
  auto& nameTxt = child<TextField>("nameTxt");
  Util::setFittedHtml(nameTxt, record ? record->coloredName() : "");
  nameTxt.setShift({0, (nameTxt.height() - nameTxt.textHeight()) / 2});
  if (piece) {
    piece->on(event::change, this, &EquipmentShowcase::update);
    bar_->setMaxValue(record->maxQuality());
    bar_->setHealth(piece->quality());
  }
  update();
}

void EquipmentShowcase::update() {
  child<TextField>("qualityTxt")
      .setText(piece_ && parts_.quality ? "Quality: " + piece_->qualityDisplay() : "");
  if (piece_) previewQuality(piece_->quality());
  GemSlotTile::showRow(child("placeholderGems"), parts_.sockets ? piece_ : nullptr, this);
}

void EquipmentShowcase::previewQuality(int quality) { bar_->tweenToValue(quality); }

void EquipmentShowcase::celebrate() {
  constexpr double fadeTime = 0.25;  // seconds until the window above has faded out
  Loop::later(fadeTime, this, [this] {
    DisplayObject &picture = child("placeholderThumbnail"), &light = child("sunburst");
    Util::flash(&picture);
    picture.setScale(1.4);
    animate(&picture, 0.6, {.scaleX = 1, .scaleY = 1}, {.ease = ease::backOut});
    light.setRotation(0);
    animate(&light, 1.5, {.rotation = 180});
  });
}

void showPictureAndStars(Sprite& view, const ItemRef* item) {
  DisplayObject& light = view.child("sunburst");
  light.setVisible(item != nullptr);
  tintByRarity(light, item);
  Util::showPicture(view.child("placeholderThumbnail"), item ? item->thumbnail() : "");
  Ref<DisplayObject> stars;
  if (item) {
    const int count = item->rarityID() + 1;  // a longer row would contain hidden stars
    stars = make<RarityStars>(*item, RarityStarsOptions{.starsPerRow = count});
  }
  Util::showIn(view.child("placeholderStars"), stars);
}

bool hasBonuses(const EquipmentData& piece) {
  const std::string& text = piece.equipmentRef()->desc();
  return !text.empty() && text != BaseRef::BLANK;
}

void showBonuses(const EquipmentData& piece, const PetData* pet) {
  const EquipmentRef& record = *piece.equipmentRef();
  DialogManager::showMessage(record.name(), Util::parseString(record.desc(), pet));
}
