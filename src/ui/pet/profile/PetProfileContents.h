#pragma once

#include "model/pet/PetUpgrades.h"
#include "ui/game/GameSprite.h"

class PetWindow;
class RevampedGuildRaidHealthBar;
class StateButton;

// What a tab of the pet's profile shows. It is made for one pet.
class PetProfileContentBase : public GameSprite {
 public:
  // Other tabs may have changed the pet or spent gold meanwhile.
  void onShown() {
    if (!celebrating_) update();
  }
  // After a change: brings the tab and its window up to date, and the notices follow.
  void updateReworkWindow();

 protected:
  PetProfileContentBase(PetWindow& window, std::string_view symbol);

  // Lets the main screen tell a little later of new level caps and finished jobs.
  static void showNoticesSoon();
  // Writes the price on the button of a step, which sparkles or is greyed out.
  void offerStep(StateButton& button, int gold, PetUpgrades::Lack lack);

  PetWindow& reworkWindow_;
  const Ref<PetData> pet_;
  // From the server's yes until the tab shows it. The second click of a double click lands here.
  bool celebrating_ = false;
};

// Level, experience and skills.
class PetProfileInfoContent : public PetProfileContentBase {
 public:
  explicit PetProfileInfoContent(PetWindow& window);

  StateButton& expBtn() const;
  void update() override;

 private:
  void showBank();
  void showCap(bool capped);
  void giveExperience();
  void celebrateLevel();

  RevampedGuildRaidHealthBar* expBar_;
};

// A tile for each of the slots that pets use.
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
  const std::string promoteText_;  // as it is drawn, with "#" for the stars
};

class PetProfileTrainingContent : public PetProfileContentBase {
 public:
  explicit PetProfileTrainingContent(PetWindow& window);

  void update() override;

 private:
  void showRewards(const Ref<PetData>& trained);
  void showRequirements(const ItemList& items);
  void train();
  void onTrained();

  Sprite &nextTier_, &maxTraining_;
};
