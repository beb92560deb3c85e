/*
 * Compares a pet with its next training tier and lists the rewards, required items and price, or
 * shows a single portrait when no tier is left. The next tier is displayed from a copy of the pet
 * with its training raised by one, so its portrait, caption and skills are read in the same way as
 * those of a real pet. The train button leads to train(), which reports what is lacking or sends a
 * request. After the answer is applied, onTrained() plays the animation, and the tab is redrawn on
 * the brightest frame.
 */
#include "dalcs/PetDALC.h"
#include "model/audio/AudioManager.h"
#include "model/character/CurrentPlayer.h"
#include "model/lang/LangBook.h"
#include "runtime/art/Art.h"
#include "ui/item/ItemTile.h"
#include "ui/pet/PetPortrait.h"
#include "ui/pet/profile/HeroPanel.h"
#include "ui/pet/profile/PetProfileContents.h"
#include "ui/pet/profile/PetWindow.h"
#include "ui/skill/SkillTiles.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {

// Shows an item that the next training requires, and how many of them the player has.
class PetTrainingReqTile : public ItemTileBase {
 public:
  explicit PetTrainingReqTile(const Ref<ItemData>& needed) : ItemTileBase(needed) {
    Art::fill(*this, "PetTrainingReqTile");
    setViewable();
    Util::showPicture(child("placeholderIcon"), needed->itemRef()->icon());

    constexpr Color green = 0x8DF07A;
    constexpr int abbreviateFrom = 10000;
    const int held = player().getItemQty(needed->itemRef());
    auto& qtyTxt = child<TextField>("qtyTxt");
    // The text turns green once the player has enough, so 10 of 10 is green and 9 of 10 keeps the
    // artwork's color. Only the held amount is abbreviated; the required amount is written out in
    // full.
    if (held >= needed->qty()) qtyTxt.setTextColor(green);
    Util::setFittedText(
        qtyTxt, Util::numberAbbreviation(held, abbreviateFrom) + "/" + decimal(needed->qty()));
  }
};

// Adds a line below the others. The line contains a placeholder for a skill.
Sprite& addLine(Sprite& lines, const std::string& text) {
  const Ref<Sprite> line = Art::create("PetTrainingLine");
  Util::setFittedText(line->child<TextField>("lineTxt"), "- " + text);
  Util::addToColumn(lines, line);
  // The column now holds the line, so the returned reference stays valid after the local Ref is
  // gone, for as long as the line stays in the column.
  return *line;
}

std::string tierCaption(const PetData& pet) {
  const int tier = pet.training() + 1;  // tiers are stored from 0, but shown from 1
  return "TIER: " + decimal(tier);
}

}  // namespace

PetProfileTrainingContent::PetProfileTrainingContent(PetWindow& window)
    : PetProfileContentBase(window, "PetProfileTrainingContent"),
      nextTier_(child<Sprite>("nextTier")),
      maxTraining_(child<Sprite>("maxTraining")) {
  Util::onClick(nextTier_.child("trainBtn"), this, &PetProfileTrainingContent::train);
}

void PetProfileTrainingContent::update() {
  const Record<PetTrainingRef> next = PetUpgrades::nextTraining(*pet_);
  nextTier_.setVisible(next != nullptr);
  maxTraining_.setVisible(!next);

  // After a training, the portrait stays the same until the animation reveals the new look.
  const auto portrait = make<PetPortrait>(pet_, PetPortraitOptions{.followUpdates = false});
  if (next) {
    Util::showIn(nextTier_.child("placeholderCurrentHero"), portrait);
    showNextTier(*next);
  } else {
    Util::showIn(maxTraining_.child("placeholderMasterHero"), portrait);
  }
}

void PetProfileTrainingContent::showNextTier(const PetTrainingRef& next) {
  // Work on a copy, because changing pet_ would give the real pet a tier that hasn't been paid
  // for. With training() at 2, the copy gets 3, and the captions read "TIER: 3" and "TIER: 4".
  const Ref<PetData> trained = pet_->copy();
  trained->setTraining(pet_->training() + 1);
  Util::showIn(nextTier_.child("placeholderTrainedHero"), make<PetPortrait>(trained));
  nextTier_.child<TextField>("currentTierTxt").setText(tierCaption(*pet_));
  nextTier_.child<TextField>("nextTierTxt").setText(tierCaption(*trained));

  showRewards(trained);
  showRequirements(next.getRequiredItems());
  offerStep(nextTier_.child<StateButton>("trainBtn"), PetUpgrades::trainingGold(*pet_),
            PetUpgrades::lackForTraining(player(), *pet_));
}

void PetProfileTrainingContent::showRewards(const Ref<PetData>& trained) {
  const auto lines = make<Sprite>();
  for (const std::string& reward : trained->trainingRef()->getRewardsText()) {
    Sprite& line = addLine(*lines, reward);
    line.child("placeholderSkill").detach();  // only new skills have a picture
  }

  for (const Record<PetSkillRef>& skill : trained->getKnownSkills()) {
    // The copy also knows the skills from earlier tiers. If its training is 3, a skill that
    // requires 3 is listed, and one that requires 2 is skipped.
    const bool isNew = skill->trainingReq() == trained->training();
    if (!isNew) continue;
    const auto tile = make<SkillAbilityTile>(skill, trained, SkillTileOptions{.showName = false});
    tile->on(event::click, tile.get(), &SkillAbilityTile::onTooltip);
    Util::showIn(addLine(*lines, "New Skill").child("placeholderSkill"), tile);
  }

  // The number of lines varies from tier to tier, so the column is placed only when it is complete
  // and can be shrunk to fit as a whole.
  Util::showIn(nextTier_.child("placeholderTrainingDesc"), lines, Fit::shrink);
}

void PetProfileTrainingContent::showRequirements(const ItemList& items) {
  const auto row = make<Sprite>();
  for (const Ref<ItemData>& item : items) Util::addToRow(*row, make<PetTrainingReqTile>(item));
  Util::showIn(nextTier_.child("placeholderTrainingReqs"), row, Fit::shrink);
}

void PetProfileTrainingContent::train() {
  // The same check decides in showNextTier() whether the button is enabled. It runs again here,
  // because the player's items or gold may have changed since then.
  switch (PetUpgrades::lackForTraining(player(), *pet_)) {
    case PetUpgrades::Lack::items:
      DialogManager::showError(LangBook::lookupString("error", "train_no_require"));
      break;
    case PetUpgrades::Lack::gold:
      DialogManager::showError(LangBook::lookupString("error", "train_no_money"));
      break;
    case PetUpgrades::Lack::nothing:
      ask(PetDALC::doTraining(*pet_), this, &PetProfileTrainingContent::onTrained,
          {.apply = [](DALCEvent& answer) { PetUpgrades::applyTraining(player(), answer.esob); }});
      break;
  }
}

void PetProfileTrainingContent::onTrained() {
  // Keeps onShown() from redrawing the tab, and so the portrait, if the player switches tabs
  // during the animation.
  celebrating_ = true;
  // Call this now, because the player may switch to another pet during the animation.
  showNoticesSoon();
  // Keeps a second training from being started during the animation. If there is another tier,
  // offerStep() sets the button again when the tab is redrawn.
  Util::disableButton(&nextTier_.child("trainBtn"));
  AudioManager::playSound(SoundRef::HERO_TRAINING);
  reworkWindow_.heroPanel().playTrainingAnimation(this, [this] { updateReworkWindow(); });
}
