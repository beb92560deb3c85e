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
int portion(const PetUpgrades::ExpProgress& progress) {
  return std::max(std::min(progress.needed(), player().exp()), 0);
}

}  // namespace

PetProfileInfoContent::PetProfileInfoContent(PetWindow& window)
    : PetProfileContentBase(window, "PetProfileInfoContent") {
  expBar_ = &RevampedGuildRaidHealthBar::in(child("placeholderXPBar"), 1, 0,
                                            {.showHealth = true, .healthName = "XP"});
  expBar_->setCustomColors(0x7FD0FF, 0x2479DC);
  Util::showPicture(child("placeholderExpIcon"),
                    CurrencyRef::getCurrencyIcon(CurrencyRef::CURRENCY_EXP));
  expBtn().on(event::click, this, &PetProfileInfoContent::giveExperience);
  child("maxStar").on(event::change, this, &PetProfileInfoContent::update);
  showNoticesSoon();
}

StateButton& PetProfileInfoContent::expBtn() const { return child<StateButton>("expBtn"); }

void PetProfileInfoContent::update() {
  const int cap = PetUpgrades::levelCap(player(), *pet_);
  const PetUpgrades::ExpProgress progress = PetUpgrades::expProgress(*pet_, cap);
  Util::setFittedText(child<Sprite>("level").child<TextField>("levelTxt"), decimal(pet_->level()));
  child<TextField>("maxLevelTxt").setText("/" + decimal(pet_->getMaxLevel()));
  showBank();
  expBar_->setMaxValue(progress.span);
  expBar_->tweenToValue(std::min(progress.gained, progress.span));
  showSkillRow(child("placeholderSkills"), pet_, SkillRow::profile);

  // The tutorial asks the player to click this button, even if they have no experience to give.
  const bool mayGive = player().exp() > 0 || !player().railManager()->tutorialComplete();
  Util::setButtonText(expBtn(), "+" + decimal(portion(progress)) + " XP");
  Util::enableButton(&expBtn(), mayGive && reworkWindow_.ownsPet());
  showCap(player().exp() > 0 && progress.level >= cap);
}

void PetProfileInfoContent::showBank() {
  Util::setFittedText(child<TextField>("expBankTxt"), Util::numberFormat(player().exp()));
}

void PetProfileInfoContent::showCap(bool capped) {
  const bool byStars = pet_->level() < pet_->getMaxLevel();
  expBtn().setVisible(!capped);
  expBar_->setVisible(!capped);
  child("maxStar").setVisible(capped && byStars);
  auto& message = child<TextField>("levelMaxMessageText");
  message.setVisible(capped);
  message.setText(LangBook::lookupString("pet", "profile_level_cap_title") + "\n" +
                  (byStars ? LangBook::lookupString("pet", "profile_level_cap_star_msg")
                           : LangBook::lookupString("pet", "profile_level_cap_total_msg")));
}

void PetProfileInfoContent::giveExperience() {
  const PetUpgrades::ExpProgress progress = PetUpgrades::expProgress(*pet_, pet_->getMaxLevel());
  if (progress.level >= pet_->getMaxLevel()) return;
  const auto onGiven = [this, before = pet_->level()] {
    if (pet_->level() > before)
      celebrateLevel();
    else
      updateReworkWindow();
  };
  ask(PetDALC::doUseExpPet(*pet_, portion(progress)), this, onGiven,
      {.apply = [](DALCEvent& answer) { PetUpgrades::applyExperience(player(), answer.esob); }});
}

void PetProfileInfoContent::celebrateLevel() {
  celebrating_ = true;
  Util::disableButton(&expBtn());
  showBank();
  AudioManager::playSound(SoundRef::LEVEL_UP);
  reworkWindow_.heroPanel().playLevelUp();
  Sprite* level = &child<Sprite>("level");
  animate(level, 0.25, {.scaleX = 1.25, .scaleY = 1.25}, {.done = [level, to = pet_->level()] {
            level->child<TextField>("levelTxt").setText(decimal(to));
            animate(level, 0.25, {.scaleX = 1, .scaleY = 1});
          }});
  expBar_->tweenToValue(expBar_->max(), [this] {
    expBar_->setHealth(0);
    updateReworkWindow();
  });
}
