/*
 * Draws the card of one pet in the roster and decides what a click on it does. The constructor
 * fills in the art once, and update() derives the rest from the player's current state: owned,
 * ready to summon or missing. Changes of an owned pet arrive as events and pass through
 * updateSoon(), which merges them into one update in the next frame. A click checks the state
 * again, and a successful summon ends in onSummoned(), which redraws the card and presents the
 * pet.
 */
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
  // The card takes clicks as a whole. The summon button has no handler of its own, so onClick()
  // decides what a click means.
  mouseChildren = false;
  Util::setFittedText(child<TextField>("nameTxt"), name);
  on(event::click, this, &DroskTile::onClick);
  update();
}

void DroskTile::update() {
  // Cleared first, so that a change from here on can schedule another update.
  stale_ = false;
  const Ref<PetData> owned = player().getPetByID(petRef_->id());
  const bool canSummon = PetUpgrades::canSummon(player(), *petRef_);
  if (owned) listenTo(*owned);

  showPicture(owned);
  showStarRow(child("placeholderStars"), *petRef_, owned ? owned->fusion() : 0);
  // A pet that is ready to summon stays bright and shows "lvl: 1", the fallback level. Only a
  // missing pet is dark and has no level.
  const bool missing = !owned && !canSummon;
  darkenPicture(missing);
  const int level = owned ? owned->level() : 1;
  child<TextField>("levelTxt").setText(missing ? "" : "lvl: " + decimal(level));

  if (canSummon)
    showSummonButton();
  else
    showShards(owned);
  showGlow(canSummon);
}

// Called at each update, because the player may have summoned the pet just now. Adding a listener
// again has no effect.
void DroskTile::listenTo(PetData& pet) {
  pet.on(PetEvent::LEVEL_CHANGE, this, &DroskTile::updateSoon);
  pet.on(PetEvent::FUSION_CHANGE, this, &DroskTile::updateSoon);
  pet.on(PetEvent::EQUIPMENT_CHANGE, this, &DroskTile::updateSoon);
}

// Sets the darkness in both cases, so that a card dimmed by 0.5 goes back to 0 once its pet can be
// summoned or is owned.
void DroskTile::darkenPicture(bool dark) {
  const double darkness = dark ? 0.5 : 0;
  Util::adjustColor(&child("placeholderPicture"), darkness);
  Util::adjustColor(&child("placeholderStars"), darkness);
}

void DroskTile::showPicture(const Ref<PetData>& owned) {
  DisplayObject& placeholder = child("placeholderPicture");
  if (!owned) {
    showShardPicture(placeholder, *petRef_);
    return;
  }

  // Each update of the card makes a new portrait, so the portrait needn't follow the pet itself.
  // Its stars are hidden because showStarRow() draws them in their own placeholder.
  const auto portrait = make<PetPortrait>(owned, PetPortraitOptions{.followUpdates = false});
  portrait->petPortraitBase().hideStars();
  Util::showIn(placeholder, portrait);
}

void DroskTile::showSummonButton() {
  child("placeholderBar").setVisible(false);
  child("summonBtn").setVisible(true);
  Util::addButtonSparkleTo(&child("summonBtn"));
}

// Shows how many shards the player has for the next fusion, or for summoning the pet.
void DroskTile::showShards(const PetData* owned) {
  // Undo showSummonButton(), because the same card goes from summonable to owned after a summon.
  Util::removeButtonSparkleFrom(&child("summonBtn"));
  child("summonBtn").setVisible(false);
  DisplayObject& place = child("placeholderBar");
  place.setVisible(true);

  // Without a next fusion there is no cost to count towards, so the bar is drawn full, as 1 of 1.
  // A pet that isn't owned takes the other branch.
  const bool fullyFused = owned && !PetUpgrades::nextFusion(*owned);
  if (fullyFused) {
    auto& fullBar = showShardBar(place, 1, 1);
    fullBar.setText(LangBook::lookupString("pet", "max_fusion"));
  } else {
    showShardBar(place, PetUpgrades::shardsHeld(player(), *petRef_),
                 PetUpgrades::shardsNeeded(player(), *petRef_));
  }
}

void DroskTile::showGlow(bool canSummon) {
  // Draw the glow inside the card, because the list leaves no room around it.
  constexpr Color gold = 0xFFC840, lightBlue = 0x7FD0FF;
  DisplayObject* card = &child("bg");
  if (canSummon)
    Util::addGlow(card, {.blur = 14, .strength = 5, .color = gold, .inner = true});
  else if (PetUpgrades::mayImprove(player(), *petRef_))
    Util::addGlow(card, {.blur = 12, .strength = 4, .color = lightBlue, .inner = true});
  else
    Util::removeGlow(card);
}

void DroskTile::updateSoon() {
  // If three events arrive in one frame, the first schedules the update and the other two end
  // here.
  if (stale_) return;
  stale_ = true;
  Loop::nextFrame(this, [this] { update(); });
}

void DroskTile::onClick() {
  AudioManager::playClick();
  auto* roster = getParentClass<DroskansPopup>();

  if (const Ref<PetData> owned = player().getPetByID(petRef_->id())) {
    // The profile gets the owned pets of all tabs, not just the current one. Outside the roster
    // window the list is empty.
    const PetList browsed = roster ? roster->droskPanel().ownedPets() : PetList();
    DialogManager::showDialog(make<PetWindow>(owned, browsed), roster);
  } else if (PetUpgrades::canSummon(player(), *petRef_)) {
    summon();
  } else {
    DialogManager::showItem(petRef_, {.parent = roster});
  }
}

void DroskTile::summon() {
  ask(PetDALC::doSummon(*petRef_), this, &DroskTile::onSummoned,
      {.apply = [](DALCEvent& answer) { PetUpgrades::applySummon(player(), answer.esob); }});
}

void DroskTile::onSummoned() {
  update();
  // Looks the pet up again, because it became the player's only through applySummon(). If it isn't
  // there, the card is still updated but no page opens.
  const Ref<PetData> pet = player().getPetByID(petRef_->id());
  if (!pet) return;

  DialogManager::showDialog(make<RevampedShopItemsRecievedPage>(
      ItemList{pet}, RevampedShopItemsRecievedPage::CHEST_TYPE_CRYSTAL_SUMMON));
}
