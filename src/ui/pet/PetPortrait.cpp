/*
 * Draws pet portraits in layers. The innermost sprite shows the pet and redraws its picture and
 * stars on the pet's events. A wrapper chooses the large or small version and applies the options,
 * and PetPortrait adds a lock and a cooldown on top of it. The team slot puts such a portrait on a
 * stone tile, which it rebuilds on each refresh. The pet of a portrait is fixed, so another pet
 * needs a new portrait.
 */
#include "ui/pet/PetPortrait.h"

#include "events/item/ItemEvent.h"
#include "runtime/art/Art.h"
#include "runtime/core/Numbers.h"
#include "ui/basicwindow/Buttons.h"
#include "ui/dialog/DialogManager.h"
#include "ui/pet/PetTypeIcon.h"
#include "ui/rarity/RarityStars.h"
#include "ui/utility/DragAndDrop.h"
#include "ui/utility/Slot.h"

namespace {

Ref<PetPortraitBase> createPortrait(const Ref<PetData>& pet, bool small) {
  if (small) return make<PetPortraitSmallBase>(pet);
  return make<PetPortraitBase>(pet);
}

}  // namespace

PetPortraitBase::PetPortraitBase(const Ref<PetData>& pet, Size size)
    : pet_(pet), small_(size == Size::small) {
  // This has to come first, because the calls below look up children of this art.
  Art::fill(*this, small_ ? "PetPortraitSmallBase" : "PetPortraitBase");
  mouseChildren = false;
  tintByRarity(child("rarityBG"), pet ? pet->petRef().get() : nullptr);
  checkTraining();
  // Without a pet, only the background and the training frame are set. The remaining steps read
  // `pet`.
  if (!pet) return;

  Util::setFittedText(powerTxt(), decimal(pet->powerlevel()));
  Util::showIn(child("placeholderType"), make<PetTypeIcon>(pet->petRef()->petTypeRef().get()));
  showPicture();
  showStars();
  setListenForUpdates(!small_);

  on(event::over, this, [this] {
    // Asks at each hover, so a later call of setClickable() takes effect without a new handler.
    const double brightness = clickable() ? 60 : 0;
    Util::offsetColorTransform(this, brightness);
  });
  on(event::out, this, [this] { Util::offsetColorTransform(this, 0); });
}

bool PetPortraitBase::hasOwner() const { return pet_ && pet_->uid() != 0; }

TextField& PetPortraitBase::powerTxt() const { return child<TextField>("powerTxt"); }

void PetPortraitBase::showPicture() {
  const AssetPath picture = small_ ? pet_->getIconAsset() : pet_->getThumbnailAsset();
  Util::showPicture(child("placeholderPortrait"), picture.path);
}

// Removes the old row first, so that repeated fusion changes don't pile up stars. stars_ is
// cleared as well, because stars() must return null while no row is shown.
void PetPortraitBase::showStars() {
  if (stars_) stars_->remove();
  stars_ = nullptr;

  const bool shown = hasOwner() && !starsHidden_;
  child("starbar").setVisible(shown);
  if (!shown) return;

  const auto stars = make<RarityStars>(
      *pet_->petRef(), RarityStarsOptions{.starsPerRow = 4, .fusion = pet_->fusion()});
  stars->standAt(child("placeholderStars"));
  stars_ = stars;
}

// The flag stays set, so a later FUSION_CHANGE doesn't bring the stars back.
void PetPortraitBase::hideStars() {
  starsHidden_ = true;
  showStars();
}

void PetPortraitBase::hidePower() {
  child("powerBG").setVisible(false);
  powerTxt().setVisible(false);
}

void PetPortraitBase::checkTraining() {
  const int tier = pet_ ? pet_->training() : 0;
  // Tiers count from 0 and frames from 1: tier 2 shows frame 3, and no pet shows frame 1.
  child<Clip>("trainingFrame").goStop(tier + 1);
}

void PetPortraitBase::setListenForUpdates(bool on) {
  if (!pet_) return;
  if (on) {
    pet_->on(PetEvent::SKIN_CHANGE, this, &PetPortraitBase::showPicture);
    pet_->on(PetEvent::FUSION_CHANGE, this, &PetPortraitBase::showPicture);
    pet_->on(PetEvent::FUSION_CHANGE, this, &PetPortraitBase::showStars);
  } else {
    pet_->off(PetEvent::SKIN_CHANGE, this);
    pet_->off(PetEvent::FUSION_CHANGE, this);
  }
}

void PetPortraitBase::setClickable(bool on) {
  handCursor = on;
  // The pointer may still be over the portrait, so the highlight is removed here.
  if (!on) Util::offsetColorTransform(this, 0);
}

void PetPortraitBase::onClick() {
  if (hasOwner()) DialogManager::showItemData(pet_);
}

void PetPortraitBase::setDraggable(bool on) {
  draggable_ = on && hasOwner();  // startDrag() cancels each drag while this is false
  if (!draggable_ || dragArmed_) return;

  // The drag handlers are added only once. Turning dragging on, off and on again just changes
  // draggable_, which startDrag() checks.
  dragArmed_ = true;
  const auto drop = [this](Point at) {
    // Stored before the event goes out, so that its listeners can read dragPoint().
    dragPoint_ = at;
    dispatch(ItemEvent::ITEM_DRAG_STOP);
  };
  Util::makeDraggable(this, {.copy = [this] { return startDrag(); }, .dropped = drop});
}

Ref<DisplayObject> PetPortraitBase::startDrag() {
  if (!draggable_) return nullptr;

  dispatch(ItemEvent::ITEM_DRAG_START);
  // The dragged copy is a separate portrait of the same size, which doesn't listen to the pet.
  return make<PetPortrait>(pet_, PetPortraitOptions{.followUpdates = false, .small = small_});
}

PetPortraitSmallBase::PetPortraitSmallBase(const Ref<PetData>& pet)
    : PetPortraitBase(pet, Size::small) {
  setVisible(pet != nullptr);
}

PetPortraitHelper::PetPortraitHelper(const Ref<PetData>& pet, const PetPortraitOptions& options)
    : pet_(pet), portrait_(createPortrait(pet, options.small)) {
  if (pet) name = pet->petRef()->name();
  // Only switches updates off. A small portrait doesn't listen even if followUpdates is true.
  if (!options.followUpdates) portrait_->setListenForUpdates(false);
  portrait_->setDraggable(options.draggable);
  add(portrait_);
}

void PetPortrait::lock() {
  disable();
  petPortraitBase().setAlpha(0.5);
  // The icon is added beside the inner portrait, so it isn't faded with it. Its name is how
  // locked() finds it, which also prevents a second icon.
  if (!locked()) add(Art::create("LockIcon")).name = "lockIcon";
}

void PetPortrait::unlock() {
  enable();
  petPortraitBase().setAlpha(1);
  if (locked()) child("lockIcon").detach();
}

void PetPortrait::setCooldown(double seconds) {
  cooldown_ = seconds;
  const bool resting = cooldown_ > 0;
  // A cooldown of 0 or less is stored, but doesn't unlock the portrait.
  if (!resting) return;

  lock();
  mouseEnabled = true;  // a resting pet can still be clicked
}

void PetPortrait::onTick() {
  // Don't unlock a portrait that is locked for another reason.
  const bool resting = cooldown_ > 0;
  if (!resting) return;

  // Each tick takes off 1. A cooldown of 2.5 becomes 1.5, 0.5 and then -0.5, so the third tick
  // unlocks the portrait.
  --cooldown_;
  if (cooldown_ <= 0) unlock();
}

RevampedPetPortraitWithTile::RevampedPetPortraitWithTile(const Ref<PetPortrait>& portrait) {
  setPetPortrait(portrait);
}

void RevampedPetPortraitWithTile::setPetPortrait(const Ref<PetPortrait>& portrait) {
  portrait_ = portrait;
  refreshPetPortrait();
}

Ref<PetData> RevampedPetPortraitWithTile::petData() const {
  return portrait_ ? portrait_->petData() : nullptr;
}

void RevampedPetPortraitWithTile::erasePetPortrait() {
  if (portrait_) portrait_->detach();
  portrait_ = nullptr;
}

void RevampedPetPortraitWithTile::refreshPetPortrait() {
  // An empty slot is as large as one with a portrait.
  const Ref<PetPortrait> measured = portrait_ ? portrait_ : make<PetPortrait>();
  constexpr double rim = 10;
  const Rect box = measured->bounds().grown(rim);

  // The old tile goes with everything in it, but portrait_ still holds the portrait, so it can be
  // added to the new tile.
  removeChildren();
  StoneTileButton& tile = add(make<StoneTileButton>());
  tile.setSize(box.width, box.height);
  tile.add(Art::create("FreeSlotMark"));

  if (!portrait_) return;
  // The portrait is added after the free slot mark, and so in front of it.
  portrait_->setPosition(0, 0);
  tile.add(portrait_);
}
