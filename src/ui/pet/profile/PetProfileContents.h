#pragma once

#include "model/pet/PetUpgrades.h"
#include "ui/game/GameSprite.h"

class PetWindow;
class RevampedGuildRaidHealthBar;
class StateButton;

class PetProfileContentBase : public GameSprite {
 public:
  // Updates the tab when it is shown, because another tab may have changed the pet or spent gold.
  void onShown() {
    if (!celebrating_) update();
  }
  // Updates the tab and its window after a change, and then shows pending notices.
  void updateReworkWindow();

 protected:
  PetProfileContentBase(PetWindow& window, std::string_view symbol);

  // After a short delay, lets the main screen announce new level caps and completed quests.
  static void showNoticesSoon();
  // Shows the price of an upgrade on its button. The button sparkles if the upgrade is possible,
  // and is disabled otherwise.
  void offerStep(StateButton& button, int gold, PetUpgrades::Lack lack);

  PetWindow& reworkWindow_;
  const Ref<PetData> pet_;
  // True while an upgrade is being shown. Clicks are ignored during this time, because a double
  // click would start another upgrade.
  bool celebrating_ = false;
};

// Shows the pet's level, experience and skills.
class PetProfileInfoContent : public PetProfileContentBase {
 public:
  explicit PetProfileInfoContent(PetWindow& window);

  StateButton& expBtn() const;
  void update() override;

 private:
  void showLevel(const PetUpgrades::ExpProgress& progress);
  void offerExperience(int amount);
  void showBank();
  void showCap(bool capped);
  void giveExperience();
  void celebrateLevel();
  void popLevel();

  RevampedGuildRaidHealthBar* expBar_;
};

class PetProfileEquipmentContent : public PetProfileContentBase {
 public:
  explicit PetProfileEquipmentContent(PetWindow& window);
};

class PetProfileFusionContent : public PetProfileContentBase {
 public:
  explicit PetProfileFusionContent(PetWindow& window);

  void update() override;

 private:
  void fuse();
  void onFused();

  Sprite &nextStep_, &maxFusion_;
  const std::string promoteText_;  // text in the artwork, with "#" for the number of stars
};

class PetProfileTrainingContent : public PetProfileContentBase {
 public:
  explicit PetProfileTrainingContent(PetWindow& window);

  void update() override;

 private:
  void showNextTier(const PetTrainingRef& next);
  void showRewards(const Ref<PetData>& trained);
  void showRequirements(const ItemList& items);
  void train();
  void onTrained();

  Sprite &nextTier_, &maxTraining_;
};
