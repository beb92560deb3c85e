#include "ui/drosks/DroskTile.h"

#include "dalcs/PetDALC.h"
#include "model/audio/AudioManager.h"
#include "model/character/CurrentPlayer.h"
#include "model/lang/LangBook.h"
#include "model/pet/PetUpgrades.h"
#include "runtime/art/Art.h"
#include "runtime/core/Loop.h"
#include "ui/dialog/DialogManager.h"
#include "ui/drosks/DroskansPopup.h"
#include "ui/pet/PetPortrait.h"
#include "ui/pet/PetViews.h"
#include "ui/pet/profile/PetWindow.h"
#include "ui/shop/RevampedShopItemsRecievedPage.h"
#include "ui/utility/ButtonSparkle.h"
#include "ui/utility/RevampedGuildRaidHealthBar.h"
#include "ui/utility/Slot.h"

DroskTile::DroskTile(Record<PetRef> pet) : petRef_(std::move(pet)) {
  Art::fill(*this, "DroskTile");
  name = petRef_->name();
  mouseChildren = false;
  Util::setFittedText(child<TextField>("nameTxt"), name);
  on(event::click, this, &DroskTile::onClick);
  update();
}

void DroskTile::update() {
  stale_ = false;
  const Ref<PetData> owned = player().getPetByID(petRef_->id());
  const bool canSummon = PetUpgrades::canSummon(player(), *petRef_);
  if (owned) {
    owned->on(PetEvent::LEVEL_CHANGE, this, &DroskTile::updateSoon);
    owned->on(PetEvent::FUSION_CHANGE, this, &DroskTile::updateSoon);
    owned->on(PetEvent::EQUIPMENT_CHANGE, this, &DroskTile::updateSoon);
  }
  showPet(owned, owned || canSummon);
  showProgress(owned, canSummon);

  // Draw the glow inside the card, because the list leaves no room around it.
  constexpr Color gold = 0xFFC840, lightBlue = 0x7FD0FF;
  if (canSummon)
    Util::addGlow(&child("bg"), {.blur = 14, .strength = 5, .color = gold, .inner = true});
  else if (PetUpgrades::mayImprove(player(), *petRef_))
    Util::addGlow(&child("bg"), {.blur = 12, .strength = 4, .color = lightBlue, .inner = true});
  else
    Util::removeGlow(&child("bg"));
}

void DroskTile::showPet(const Ref<PetData>& owned, bool enabled) {
  DisplayObject &picture = child("placeholderPicture"), &stars = child("placeholderStars");
  if (owned) {
    const auto portrait = make<PetPortrait>(owned, PetPortraitOptions{.followUpdates = false});
    portrait->petPortraitBase().hideStars();
    Util::showIn(picture, portrait);
  } else {
    showShardPicture(picture, *petRef_);
  }
  showStarRow(stars, *petRef_, owned ? owned->fusion() : 0);
  for (DisplayObject* part : {&picture, &stars}) Util::adjustColor(part, enabled ? 0 : 0.5);
  child<TextField>("levelTxt")
      .setText(enabled ? "lvl: " + decimal(owned ? owned->level() : 1) : "");
}

void DroskTile::showProgress(const PetData* owned, bool canSummon) {
  DisplayObject &button = child("summonBtn"), &place = child("placeholderBar");
  button.setVisible(canSummon);
  place.setVisible(!canSummon);
  if (canSummon) return Util::addButtonSparkleTo(&button);
  Util::removeButtonSparkleFrom(&button);
  if (owned && !PetUpgrades::nextFusion(*owned))
    showShardBar(place, 1, 1).setText(LangBook::lookupString("pet", "max_fusion"));
  else
    showShardBar(place, PetUpgrades::shardsHeld(player(), *petRef_),
                 PetUpgrades::shardsNeeded(player(), *petRef_));
}

void DroskTile::updateSoon() {
  if (!std::exchange(stale_, true)) Loop::nextFrame(this, [this] { update(); });
}

void DroskTile::onClick() {
  AudioManager::playClick();
  auto* roster = getParentClass<DroskansPopup>();
  if (const Ref<PetData> owned = player().getPetByID(petRef_->id()))
    DialogManager::showDialog(
        make<PetWindow>(owned, roster ? roster->droskPanel().ownedPets() : PetList()), roster);
  else if (PetUpgrades::canSummon(player(), *petRef_))
    summon();
  else
    DialogManager::showItem(petRef_, {.parent = roster});
}

void DroskTile::summon() {
  const auto reveal = [this] {
    update();
    if (const Ref<PetData> pet = player().getPetByID(petRef_->id()))
      DialogManager::showDialog(make<RevampedShopItemsRecievedPage>(
          nullptr, ItemList{pet}, 1, RevampedShopItemsRecievedPage::CHEST_TYPE_CRYSTAL_SUMMON));
  };
  ask(PetDALC::doSummon(*petRef_), this, reveal,
      {.apply = [](DALCEvent& answer) { PetUpgrades::applySummon(player(), answer.esob); }});
}
