/*
 * Shows four equipment slots of a pet and lets its owner fill, change or empty them. A click on a
 * tile opens a chooser, whose selection goes to bind() and whose clear button goes to
 * removePiece(). Both change the pet through PetUpgrades and finish with updateReworkWindow() on
 * the tab. The tiles also listen to the pet and the player, so changes made elsewhere reach them
 * too.
 */
#include "model/audio/AudioManager.h"
#include "model/character/CurrentPlayer.h"
#include "runtime/art/Art.h"
#include "runtime/core/Numbers.h"
#include "ui/basicwindow/Buttons.h"
#include "ui/dialog/DialogManager.h"
#include "ui/equipment/EquipmentSelectWindow.h"
#include "ui/pet/profile/HeroPanel.h"
#include "ui/pet/profile/PetProfileContents.h"
#include "ui/pet/profile/PetWindow.h"
#include "ui/rarity/RarityStars.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {

// An equipment slot and the piece in it. A click lets the player choose another piece.
class PetEquipmentTile : public ClickableGameSprite {
 public:
  PetEquipmentTile(int slot, PetProfileContentBase& content, PetWindow& window)
      : slot_(slot), content_(content), window_(window), pet_(window.petData()) {
    Art::fill(*this, "PetEquipmentTile");
    name = EquipmentRef::getTypeName(slot);
    child<TextField>("slotTxt").setText(name);

    auto& mark = child<Clip>("emptyMark");
    mark.goStop(EquipmentRef::getTypeName(slot));
    mark.child("plus").setVisible(window.ownsPet());

    mouseChildren = false;
    // For a pet that the player doesn't own, the tile only displays the piece: it has no plus sign
    // and takes no clicks.
    mouseEnabled = window.ownsPet();
    on(event::click, this, &PetEquipmentTile::openChooser);
    pet_->on(PetEvent::EQUIPMENT_CHANGE, this, &PetEquipmentTile::onChange);
    // A change to the player's own equipment can't alter the piece in this slot, so only the glow
    // is worked out again.
    player().on(CharacterEvent::EQUIPMENT_CHANGE, this, &PetEquipmentTile::showFillable);
    update();
  }

  void update() override {
    const Ref<EquipmentData> piece = pet_->getEquipmentSlot(slot_);
    child("emptyMark").setVisible(!piece);
    Util::showPicture(child("placeholderThumbnail"), piece ? piece->itemRef()->thumbnail() : "");
    showQuality();
    // Rarity IDs count from 0, so a piece with ID 2 gets 3 stars, and an empty slot gets none.
    showStars(piece ? piece->itemRef()->rarityID() + 1 : 0);
    showFillable();
  }

 private:
  void showStars(int filled) {
    constexpr int empty = 0;
    constexpr double scale = 0.55;
    Util::showIn(child("placeholderStars"), RarityStars::createStarsToCount(filled, empty, scale),
                 Fit::shrink);
  }

  // Lets an empty slot glow if the player has a piece for it.
  void showFillable() {
    const bool fillable =
        window_.ownsPet() && pet_->hasEquippableItemSlot(slot_, player().equipment());
    constexpr Color orange = 0xFFB030;
    Util::setGlow(&child("emptyMark"), fillable, {.color = orange});
  }

  void showQuality() {
    const Ref<EquipmentData> piece = pet_->getEquipmentSlot(slot_);
    const int percent = piece ? Util::wholePercent(piece->qualityPerc()) : 0;
    // The background changes at 100 percent: 99 shows frame 1, while 100 and above show frame 2.
    // An empty slot counts as 0 and leaves the text blank.
    child<Clip>("qualityBG").goStop(percent >= 100 ? 2 : 1);
    child<TextField>("qualityTxt").setText(piece ? decimal(percent) + "%" : "");
  }

  void onChange() {
    // During bind() the pet already has the new piece, but the picture and stars have to wait for
    // the animation, so only the quality is refreshed.
    if (binding_) {
      showQuality();
    } else {
      update();
      window_.update();
    }
  }

  void openChooser() {
    const auto list = make<EquipmentSelectWindow>(slot_, std::nullopt, pet_);
    const auto chooser = make<RevampedEquipmentSelectWindow>(list);
    // The handler holds a plain pointer to the list, so it relies on the list living as long as
    // the chooser built around it.
    chooser->once(event::select, this, [this, list = list.get()] { bind(list->selectedData()); });
    chooser->once(event::clear, this, &PetEquipmentTile::removePiece);
    DialogManager::showDialog(chooser, &window_);
  }

  void removePiece() {
    PetUpgrades::changeEquipment(player(), pet_, slot_, nullptr);
    content_.updateReworkWindow();
  }

  void bind(const Ref<EquipmentData>& piece) {
    AudioManager::playSound(SoundRef::EQUIP_ITEM);
    // Set this before the change, so that an event sent from inside changeEquipment() already
    // finds it and doesn't reveal the piece early.
    binding_ = true;
    PetUpgrades::changeEquipment(player(), pet_, slot_, piece);

    const auto reveal = [this] {
      // Clear the flag first, so that later change events redraw the whole tile again. The tile
      // then updates itself, because the equipment tab has no update() of its own that would do
      // it.
      binding_ = false;
      update();
      content_.updateReworkWindow();
    };
    PetProfileUpgradeAnimation::playOver(child("placeholderThumbnail"), "EquipmentAnimation", this,
                                         reveal);
  }

  const int slot_;
  PetProfileContentBase& content_;
  PetWindow& window_;
  const Ref<PetData> pet_;
  bool binding_ = false;  // true until the animation reveals the new piece
};

}  // namespace

PetProfileEquipmentContent::PetProfileEquipmentContent(PetWindow& window)
    : PetProfileContentBase(window, "PetProfileEquipmentContent") {
  const auto addTile = [&](const char* placeholder, int slot) {
    Util::showNew<PetEquipmentTile>(child(placeholder), slot, *this, window);
  };
  // This tab has no slot for a helm, so the weapon takes its place.
  addTile("placeholderHelm", EquipmentRef::TYPE_WEAPON);
  addTile("placeholderArmor", EquipmentRef::TYPE_ARMOR);
  addTile("placeholderNeck", EquipmentRef::TYPE_NECK);
  addTile("placeholderRing", EquipmentRef::TYPE_RING);
}
