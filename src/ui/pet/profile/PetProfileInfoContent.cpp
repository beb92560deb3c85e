#include "dalcs/PetDALC.h"
#include "model/audio/AudioManager.h"
#include "model/character/CurrentPlayer.h"
#include "model/item/CurrencyBook.h"
#include "model/lang/LangBook.h"
#include "model/tutorial/TutorialRailManager.h"
#include "ui/pet/PetViews.h"
#include "ui/pet/profile/HeroPanel.h"
#include "ui/pet/profile/PetProfileContents.h"
#include "ui/pet/profile/PetWindow.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Effects.h"
#include "ui/utility/RevampedGuildRaidHealthBar.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {

// Returns the experience that the pet needs for its next level, limited to what the player has.
int usableExperience(const PetUpgrades::ExpProgress& progress) {
  const int affordable = std::min(progress.needed(), player().exp());
  return std::max(affordable, 0);
}

}  // namespace

PetProfileInfoContent::PetProfileInfoContent(PetWindow& window)
    : PetProfileContentBase(window, "PetProfileInfoContent") {
  constexpr int max = 1, current = 0;  // until update()
  constexpr Color lightBlue = 0x7FD0FF, darkBlue = 0x2479DC;
  expBar_ = &RevampedGuildRaidHealthBar::in(child("placeholderXPBar"), max, current,
                                            {.showHealth = true, .healthName = "XP"});
  expBar_->setCustomColors(lightBlue, darkBlue);

  Util::showPicture(child("placeholderExpIcon"),
                    CurrencyRef::getCurrencyIcon(CurrencyRef::CURRENCY_EXP));
  expBtn().on(event::click, this, &PetProfileInfoContent::giveExperience);
  // The star opens a window that may raise the level cap, and reports when that window closes.
  child("maxStar").on(event::change, this, &PetProfileInfoContent::update);
  showNoticesSoon();
}

StateButton& PetProfileInfoContent::expBtn() const { return child<StateButton>("expBtn"); }

void PetProfileInfoContent::update() {
  const int cap = PetUpgrades::levelCap(player(), *pet_);
  const PetUpgrades::ExpProgress progress = PetUpgrades::expProgress(*pet_, cap);

  showLevel(progress);
  showBank();
  showSkillRow(child("placeholderSkills"), pet_, SkillRow::profile);
  offerExperience(usableExperience(progress));

  // Explain the cap only to players who have experience to give.
  const bool capped = player().exp() > 0 && progress.level >= cap;
  showCap(capped);
}

void PetProfileInfoContent::showLevel(const PetUpgrades::ExpProgress& progress) {
  Util::setFittedText(child<Sprite>("level").child<TextField>("levelTxt"), decimal(pet_->level()));
  child<TextField>("maxLevelTxt").setText("/" + decimal(pet_->getMaxLevel()));
  expBar_->setMaxValue(progress.span);
  expBar_->tweenToValue(std::min(progress.gained, progress.span));
}

// Shows on the button how much experience the player can give to the pet.
void PetProfileInfoContent::offerExperience(int amount) {
  Util::setButtonText(expBtn(), "+" + decimal(amount) + " XP");

  // The tutorial asks the player to click this button, even if they have no experience to give.
  const bool mayGive = player().exp() > 0 || !player().railManager()->tutorialComplete();
  Util::enableButton(&expBtn(), mayGive && reworkWindow_.ownsPet());
}

void PetProfileInfoContent::showBank() {
  Util::setFittedText(child<TextField>("expBankTxt"), Util::numberFormat(player().exp()));
}

void PetProfileInfoContent::showCap(bool capped) {
  expBtn().setVisible(!capped);
  expBar_->setVisible(!capped);

  // Below the pet's own level cap, only the player's star level can stop it.
  const bool cappedByStars = pet_->level() < pet_->getMaxLevel();
  child("maxStar").setVisible(capped && cappedByStars);

  const char* reason = cappedByStars ? "profile_level_cap_star_msg" : "profile_level_cap_total_msg";
  auto& message = child<TextField>("levelMaxMessageText");
  message.setVisible(capped);
  message.setText(LangBook::lookupString("pet", "profile_level_cap_title") + "\n" +
                  LangBook::lookupString("pet", reason));
}

void PetProfileInfoContent::giveExperience() {
  const PetUpgrades::ExpProgress progress = PetUpgrades::expProgress(*pet_, pet_->getMaxLevel());
  if (progress.level >= pet_->getMaxLevel()) return;

  // Called after `apply` has updated the pet.
  const auto onGiven = [this, levelBefore = pet_->level()] {
    if (pet_->level() > levelBefore)
      celebrateLevel();
    else
      updateReworkWindow();
  };
  ask(PetDALC::doUseExpPet(*pet_, usableExperience(progress)), this, onGiven,
      {.apply = [](DALCEvent& answer) { PetUpgrades::applyExperience(player(), answer.esob); }});
}

void PetProfileInfoContent::celebrateLevel() {
  celebrating_ = true;
  Util::disableButton(&expBtn());
  showBank();
  AudioManager::playSound(SoundRef::LEVEL_UP);
  reworkWindow_.heroPanel().playLevelUp();
  popLevel();

  expBar_->tweenToValue(expBar_->max(), [this] {
    expBar_->setHealth(0);
    updateReworkWindow();
  });
}

// Enlarges the level for a moment, and shows the new one when it is largest.
void PetProfileInfoContent::popLevel() {
  constexpr double seconds = 0.25;
  Sprite* level = &child<Sprite>("level");
  const auto shrink = [level, newLevel = pet_->level()] {
    level->child<TextField>("levelTxt").setText(decimal(newLevel));
    animate(level, seconds, {.scaleX = 1, .scaleY = 1});
  };
  animate(level, seconds, {.scaleX = 1.25, .scaleY = 1.25}, {.done = shrink});
}
