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
    mouseEnabled = window.ownsPet();
    on(event::click, this, &PetEquipmentTile::openChooser);
    pet_->on(PetEvent::EQUIPMENT_CHANGE, this, &PetEquipmentTile::onChange);
    player().on(CharacterEvent::EQUIPMENT_CHANGE, this, &PetEquipmentTile::showFillable);
    update();
  }

  void update() override {
    const Ref<EquipmentData> piece = pet_->getEquipmentSlot(slot_);
    showQuality();
    child("emptyMark").setVisible(!piece);
    Util::showPicture(child("placeholderThumbnail"), piece ? piece->itemRef()->thumbnail() : "");
    Util::showIn(
        child("placeholderStars"),
        RarityStars::createStarsToCount(piece ? piece->itemRef()->rarityID() + 1 : 0, 0, 0.55),
        Fit::shrink);
    showFillable();
  }

 private:
  void showFillable() {
    const bool fillable =
        window_.ownsPet() && pet_->hasEquippableItemSlot(slot_, player().equipment());
    Util::setGlow(&child("emptyMark"), fillable, {.color = 0xFFB030});
  }

  void showQuality() {
    const Ref<EquipmentData> piece = pet_->getEquipmentSlot(slot_);
    const int percent = piece ? Util::wholePercent(piece->qualityPerc()) : 0;
    child<Clip>("qualityBG").goStop(percent >= 100 ? 2 : 1);
    child<TextField>("qualityTxt").setText(piece ? decimal(percent) + "%" : "");
  }

  void onChange() {
    if (binding_) return showQuality();
    update();
    window_.update();
  }

  void openChooser() {
    const auto chooser =
        make<RevampedEquipmentSelectWindow>(make<EquipmentSelectWindow>(slot_, std::nullopt, pet_));
    chooser->once(event::select, this, [this, from = chooser.get()] {
      bind(from->equipmentSelectWindow().selectedData());
    });
    chooser->once(event::clear, this, [this] {
      PetUpgrades::changeEquipment(player(), pet_, slot_, nullptr);
      content_.updateReworkWindow();
    });
    DialogManager::showDialog(chooser, &window_);
  }

  void bind(const Ref<EquipmentData>& piece) {
    AudioManager::playSound(SoundRef::EQUIP_ITEM);
    binding_ = true;
    PetUpgrades::changeEquipment(player(), pet_, slot_, piece);
    PetProfileUpgradeAnimation::playOver(child("placeholderThumbnail"), "EquipmentAnimation", this,
                                         [this] {
                                           binding_ = false;
                                           update();
                                           content_.updateReworkWindow();
                                         });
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
  constexpr std::pair<int, const char*> places[] = {{EquipmentRef::TYPE_WEAPON, "placeholderHelm"},
                                                    {EquipmentRef::TYPE_ARMOR, "placeholderArmor"},
                                                    {EquipmentRef::TYPE_NECK, "placeholderNeck"},
                                                    {EquipmentRef::TYPE_RING, "placeholderRing"}};
  for (const auto& [slot, place] : places)
    Util::showNew<PetEquipmentTile>(child(place), slot, *this, window);
}
