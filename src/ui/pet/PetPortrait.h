#pragma once

#include "model/pet/PetData.h"
#include "ui/game/GameSprite.h"

class RarityStars;
class TextField;

// The drawn portrait of a pet: picture, power, stars, element and the frame of its training. A pet
// that nobody owns shows no stars, and can't be opened or dragged.
class PetPortraitBase : public GameSprite {
 public:
  explicit PetPortraitBase(const Ref<PetData>& pet = {}) : PetPortraitBase(pet, false) {}

  bool isSmall() const { return small_; }
  RarityStars* stars() const { return stars_; }  // may be none
  // Written once: whoever changes the pet's power writes it anew.
  TextField& powerTxt() const;
  // For screens that show these in their own way.
  void hideStars();
  void hidePower();
  void checkTraining();

  // Picture and stars follow the pet's skin, fusion and training.
  void setListenForUpdates(bool on);

  // Only how it answers the pointer: its holder listens for the click, and may pass it to onClick.
  bool clickable() const { return handCursor; }
  void setClickable(bool on);
  // Opens the pet's profile.
  void onClick();

  // Raises ITEM_DRAG_START and ITEM_DRAG_STOP of ItemEvent.
  void setDraggable(bool on);
  // Where the last drag ended, on the stage.
  Point dragPoint() const { return dragPoint_; }

 protected:
  PetPortraitBase(const Ref<PetData>& pet, bool small);

 private:
  void showPicture();
  void showStars();
  Ref<DisplayObject> startDrag();

  const Ref<PetData> pet_;
  const bool small_;
  RarityStars* stars_ = nullptr;
  bool starsHidden_ = false, draggable_ = false, dragArmed_ = false;
  Point dragPoint_;
};

// Shows the pet's icon and never follows its changes. Without a pet it can't be seen.
class PetPortraitSmallBase : public PetPortraitBase {
 public:
  explicit PetPortraitSmallBase(const Ref<PetData>& pet = {});
};

// Holds a portrait of either size.
class PetPortraitHelper : public GameSprite {
 public:
  explicit PetPortraitHelper(const Ref<PetData>& pet = {}, bool followUpdates = true,
                             bool draggable = false, bool small = false);

  const Ref<PetData>& petData() const { return pet_; }
  PetPortraitBase& petPortraitBase() const { return *portrait_; }
  bool clickable() const { return portrait_->clickable(); }
  void setClickable(bool on = true) { portrait_->setClickable(on); }

 private:
  const Ref<PetData> pet_;
  const Ref<PetPortraitBase> portrait_;
};

// The portrait that screens show, 88 x 88 around its origin.
class PetPortrait : public PetPortraitHelper {
 public:
  using PetPortraitHelper::PetPortraitHelper;

  // Faded behind a lock, and deaf.
  void lock();
  void unlock();
  bool locked() const { return find("lockIcon") != nullptr; }

  // Seconds for which the pet rests. A resting one is locked but still hears clicks.
  double cooldown() const { return cooldown_; }
  void setCooldown(double seconds);
  // Counts the cooldown down by an event that is raised every second.
  void addCooldownTimer(Dispatcher& timer, Name tick) {
    timer.on(tick, this, &PetPortrait::onTick);
  }

 private:
  void onTick();

  double cooldown_ = 0;
};

// 64 x 64 around its origin.
class PetPortraitSmall : public PetPortrait {
 public:
  explicit PetPortraitSmall(const Ref<PetData>& pet, bool followUpdates = true,
                            bool draggable = false)
      : PetPortrait(pet, followUpdates, draggable, true) {}
};

// A place in a team: a stone tile around its origin, empty or with a portrait on it.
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
