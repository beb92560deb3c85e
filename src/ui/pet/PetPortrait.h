#pragma once

#include "model/pet/PetData.h"
#include "ui/game/GameSprite.h"

class RarityStars;
class TextField;

// A pet's portrait, with its power, stars, element and training frame. If the pet has no owner, the
// portrait has no stars, can't be dragged and doesn't open the pet's profile.
class PetPortraitBase : public GameSprite {
 public:
  explicit PetPortraitBase(const Ref<PetData>& pet = {}) : PetPortraitBase(pet, Size::normal) {}

  bool isSmall() const { return small_; }
  RarityStars* stars() const { return stars_; }  // may be null
  // Shows the pet's power. This text isn't updated automatically when the power changes.
  TextField& powerTxt() const;
  // These functions hide parts of the portrait, for screens that show them elsewhere.
  void hideStars();
  void hidePower();
  void checkTraining();

  // Sets whether the portrait updates when the pet's skin, fusion or training changes.
  void setListenForUpdates(bool on);

  // Clickable portraits react to the mouse pointer. The parent has to handle the click, for example
  // with onClick().
  bool clickable() const { return handCursor; }
  void setClickable(bool on);
  // Opens the pet's profile.
  void onClick();

  // Lets the player drag the portrait. Dispatches ITEM_DRAG_START and ITEM_DRAG_STOP.
  void setDraggable(bool on);
  // Returns the position on the stage where the last drag ended.
  Point dragPoint() const { return dragPoint_; }

 protected:
  enum class Size { normal, small };
  PetPortraitBase(const Ref<PetData>& pet, Size size);

 private:
  bool hasOwner() const;
  void showPicture();
  void showStars();
  Ref<DisplayObject> startDrag();

  const Ref<PetData> pet_;
  const bool small_;
  RarityStars* stars_ = nullptr;
  bool starsHidden_ = false, draggable_ = false, dragArmed_ = false;
  Point dragPoint_;
};

// Shows the pet's icon, but doesn't update it. Invisible if `pet` is null.
class PetPortraitSmallBase : public PetPortraitBase {
 public:
  explicit PetPortraitSmallBase(const Ref<PetData>& pet = {});
};

struct PetPortraitOptions {
  bool followUpdates = true;  // updates when the pet's skin, fusion or training changes
  bool draggable = false;
  bool small = false;
};

// Contains a large or a small portrait.
class PetPortraitHelper : public GameSprite {
 public:
  explicit PetPortraitHelper(const Ref<PetData>& pet = {}, const PetPortraitOptions& options = {});

  const Ref<PetData>& petData() const { return pet_; }
  PetPortraitBase& petPortraitBase() const { return *portrait_; }
  bool clickable() const { return portrait_->clickable(); }
  void setClickable(bool on = true) { portrait_->setClickable(on); }

 private:
  const Ref<PetData> pet_;
  const Ref<PetPortraitBase> portrait_;
};

// The standard portrait. It measures 88 x 88 and is centred on its origin.
class PetPortrait : public PetPortraitHelper {
 public:
  using PetPortraitHelper::PetPortraitHelper;

  // Fades the portrait, adds a lock icon and disables clicks.
  void lock();
  void unlock();
  bool locked() const { return find("lockIcon") != nullptr; }

  // Seconds until the pet can fight again. During this time, the portrait is locked but can still
  // be clicked.
  double cooldown() const { return cooldown_; }
  void setCooldown(double seconds);
  // Counts down the cooldown. `timer` must dispatch `tick` every second.
  void addCooldownTimer(Dispatcher& timer, Name tick) {
    timer.on(tick, this, &PetPortrait::onTick);
  }

 private:
  void onTick();

  double cooldown_ = 0;
};

// A 64 x 64 portrait, centred on its origin.
class PetPortraitSmall : public PetPortrait {
 public:
  explicit PetPortraitSmall(const Ref<PetData>& pet) : PetPortrait(pet, {.small = true}) {}
};

// A slot in a team, which shows a stone tile with the pet's portrait. The slot may be empty.
class RevampedPetPortraitWithTile : public GameSprite {
 public:
  explicit RevampedPetPortraitWithTile(const Ref<PetPortrait>& portrait = {});

  PetPortrait* petPortrait() const { return portrait_; }
  void setPetPortrait(const Ref<PetPortrait>& portrait);
  Ref<PetData> petData() const;
  void erasePetPortrait();
  void refreshPetPortrait();

 private:
  Ref<PetPortrait> portrait_;
};
