#include "ui/battle/BattlePetStatusBar.h"

#include "events/battle/BattleEvent.h"
#include "model/pet/PetData.h"
#include "model/pet/PetTypeBook.h"
#include "model/skill/SkillBook.h"
#include "runtime/art/Art.h"
#include "ui/battle/BattlePet.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

BattlePetStatusBar::BattlePetStatusBar(BattlePet& pet, Size size) : pet_(pet) {
  Art::fill(*this, size == LARGE ? "BattlePetStatusBarLarge" : "BattlePetStatusBar");
  name = size == LARGE ? "statusBarLarge" : "statusBarSmall";
  mouseChildren = false;
  showPet();

  pet.on(BattleEvent::HEALTH_CHANGE, this, &BattlePetStatusBar::slideHealthBar);
  pet.on(BattleEvent::SHIELD_CHANGE, this, &BattlePetStatusBar::updateShieldBar);
  updateShieldBar();
  updateModifier(BattlePet::NO_ELEMENT);
}

// Shows what doesn't change during a battle: the pet's side, level, stars and element.
void BattlePetStatusBar::showPet() {
  showSide();
  showLevel();

  const PetData& data = pet_.petData();
  const int rarityStars = data.rarity() + 1;  // the lowest rarity is 0
  write("starsTxt", Util::numberFormat(rarityStars + data.fusion()));
  if (const auto& type = data.petRef()->petTypeRef())
    Util::showPicture(child("placeholderIcon"), type->icon());
}

// Chooses the frame of the pet's side, and removes the bar in the colour of the other side.
void BattlePetStatusBar::showSide() {
  constexpr int ownFrame = 1, opponentFrame = 2;
  const bool mine = pet_.isMine();
  goStop(mine ? ownFrame : opponentFrame);
  const char* otherBar = mine ? "foe" : "own";
  child<Sprite>("healthBar").child(otherBar).detach();
}

void BattlePetStatusBar::showLevel() {
  const int level = pet_.petData().level();
  write("levelTxt", Util::numberFormat(level));
  if (level >= 10) return;

  // A single digit needs a small correction. It is mirrored on the opponent's bar, like the badge
  // around it.
  DisplayObject& field = child("levelTxt");
  const double correction = pet_.isMine() ? 1 : -1;
  field.setX(field.x() + correction);
}

// Ignores missing fields, because the small bar doesn't have all of them.
void BattlePetStatusBar::write(const char* name, const std::string& text) {
  if (auto* field = dynamic_cast<TextField*>(find(name))) Util::setFittedText(*field, text);
}

void BattlePetStatusBar::updateHealthBar() {
  DisplayObject& bar = child("healthBar");
  Tween::stop(&bar);
  bar.setScaleX(pet_.percHealth());
  updateHealthText();
}

// Like updateHealthBar(), but the bar slides to its new length.
void BattlePetStatusBar::slideHealthBar() {
  DisplayObject& bar = child("healthBar");
  Tween::stop(&bar);
  animate(&bar, 0.5, {.scaleX = pet_.percHealth()});
  updateHealthText();
}

// Updates the numbers, and hides the whole bar if the pet has fainted.
void BattlePetStatusBar::updateHealthText() {
  mouseEnabled = pet_.isAlive();
  setAlpha(pet_.isAlive() ? 1 : 0);
  write("healthTxt",
        Util::numberFormat(pet_.currentHealth()) + " / " + Util::numberFormat(pet_.totalHealth()));
}

// Shows a second bar, whose parts are named after mana, while the pet has a shield.
void BattlePetStatusBar::updateShieldBar() {
  const bool hasShield = pet_.shieldHealth() > 0;
  for (const char* part : {"barWithMana", "statusBarBG", "manaBar"})
    child(part).setVisible(hasShield);
  for (const char* part : {"barWithoutMana", "statusBarBGWithoutMana"})
    child(part).setVisible(!hasShield);
  write("manaTxt", hasShield ? Util::numberFormat(pet_.shieldHealth()) : "");
  Util::setGlow(&child("statusBarBG"), hasShield);
  updateHealthBar();
}

double BattlePetStatusBar::reach() const {
  const DisplayObject& frame = child(pet_.shieldHealth() ? "barWithMana" : "barWithoutMana");
  return 1 - frame.bounds(this).y;
}

void BattlePetStatusBar::updateModifier(int attackerType) {
  const PetModifierRef* modifier = SkillBook::lookupModifierLink(attackerType, pet_.element());
  const double advantage = modifier ? modifier->damageMultiplier : 0;
  modifierIcon().setVisible(advantage != 0);
  modifierIcon().goStop(advantage > 0 ? 1 : 2);
}
