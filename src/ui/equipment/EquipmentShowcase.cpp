/*
 * Fills a card with one piece of equipment and keeps it in step with that piece. show() swaps the
 * piece, moves the change listener over to it and sets what is fixed by its record: picture,
 * stars, name and subtype. update() then redraws what can change during the piece's life, which is
 * the quality and the sockets. The functions at the end work on the view or piece they are given,
 * so they don't need a card.
 */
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

  constexpr int max = 1, current = 0;  // until show()
  constexpr Color yellow = 0xFFD56B, orange = 0xF57C18;
  qualityBar_ = &RevampedGuildRaidHealthBar::in(child("placeholderQuality"), max, current);
  qualityBar_->setCustomColors(yellow, orange);
  if (!parts.quality) closeGapOfQuality();

  on(DroskansEvent::GEM_SET, this, &EquipmentShowcase::celebrate);
  show(nullptr);
}

// Moves the name and the sockets together, into the place where the quality would be.
void EquipmentShowcase::closeGapOfQuality() {
  const DisplayObject& bar = child("placeholderQuality");
  // The gap runs from the top of the quality text to the bottom of the bar. With the text at y 100
  // and a bar at y 110 that is 20 high, it is 30, so the name moves down by 15 and the sockets
  // move up by 15.
  const double gap = bar.y() + bar.height() - child("qualityTxt").y();

  DisplayObject &name = child("nameTxt"), &sockets = child("placeholderGems");
  name.setY(name.y() + gap / 2);
  sockets.setY(sockets.y() - gap / 2);
}

void EquipmentShowcase::show(const Ref<EquipmentData>& piece) {
  // Drop the listener on the old piece first, or its changes would still redraw the card. If the
  // same piece is shown again, it ends up with one listener, not two.
  if (piece_) piece_->off(event::change, this);
  piece_ = piece;
  if (piece_) piece_->on(event::change, this, &EquipmentShowcase::update);

  const EquipmentRef* record = piece ? piece->equipmentRef().get() : nullptr;
  showPictureAndStars(*this, record);
  showName(record);
  showSubtype(record);
  child("hintTxt").setVisible(!piece);  // asks the player to choose a piece

  child("placeholderQuality").setVisible(piece && parts_.quality);
  // This must come before update(), which starts a tween to the same quality. With the bar already
  // there, a new piece appears without movement.
  if (piece) resetQualityBar();
  update();
}

// Shows the quality of another piece without an animation.
void EquipmentShowcase::resetQualityBar() {
  qualityBar_->setMaxValue(piece_->equipmentRef()->maxQuality());
  qualityBar_->setHealth(piece_->quality());
}

void EquipmentShowcase::showSubtype(const EquipmentRef* record) {
  const bool hasSubtype = record && record->equipmentSubtype();
  const std::string icon = hasSubtype ? record->equipmentSubtype()->icon() : "";
  Util::showPicture(child("placeholderSubtype"), icon);
}

void EquipmentShowcase::showName(const EquipmentRef* record) {
  auto& nameTxt = child<TextField>("nameTxt");
  Util::setFittedHtml(nameTxt, record ? record->coloredName() : "");
  // Centres the name vertically. A field 40 high with text 24 high leaves 16 unused, so the text
  // shifts down by 8.
  const double unusedHeight = nameTxt.height() - nameTxt.textHeight();
  nameTxt.setShift({0, unusedHeight / 2});
}

void EquipmentShowcase::update() {
  const bool showQuality = piece_ && parts_.quality;
  child<TextField>("qualityTxt").setText(showQuality ? "Quality: " + piece_->qualityDisplay() : "");
  if (piece_) previewQuality(piece_->quality());
  // The row gets null both without a piece and when the sockets are switched off, so one call
  // covers both cases.
  GemSlotTile::showRow(child("placeholderGems"), parts_.sockets ? piece_ : nullptr, this);
}

void EquipmentShowcase::previewQuality(int quality) { qualityBar_->tweenToValue(quality); }

void EquipmentShowcase::celebrate() {
  const auto play = [this] {
    DisplayObject& picture = child("placeholderThumbnail");
    Util::flash(&picture);
    picture.setScale(1.4);
    animate(&picture, 0.6, {.scaleX = 1, .scaleY = 1}, {.ease = ease::backOut});

    DisplayObject& light = child("sunburst");
    // Start from 0 again, because the previous celebration left the light at 180 and a tween to
    // 180 would then not turn it.
    light.setRotation(0);
    animate(&light, 1.5, {.rotation = 180});
  };
  constexpr double fadeTime = 0.25;  // seconds until the window above has faded out
  Loop::later(fadeTime, this, play);
}

void showPictureAndStars(Sprite& view, const ItemRef* item) {
  DisplayObject& light = view.child("sunburst");
  light.setVisible(item != nullptr);
  tintByRarity(light, item);
  Util::showPicture(view.child("placeholderThumbnail"), item ? item->thumbnail() : "");

  Ref<DisplayObject> stars;
  if (item) {
    // A rarityID of 2 gives a row of 3 stars.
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
