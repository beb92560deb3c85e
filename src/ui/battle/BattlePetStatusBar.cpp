#include "ui/battle/BattlePetStatusBar.h"

#include "events/battle/BattleEvent.h"
#include "model/pet/PetData.h"
#include "model/pet/PetTypeBook.h"
#include "model/skill/SkillBook.h"
#include "runtime/art/Art.h"
#include "ui/battle/BattlePet.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

BattlePetStatusBar::BattlePetStatusBar(BattlePet& pet, bool large) : pet_(pet) {
  Art::fill(*this, large ? "BattlePetStatusBarLarge" : "BattlePetStatusBar");
  name = large ? "statusBarLarge" : "statusBarSmall";
  goStop(pet.isMine() ? 1 : 2);
  mouseChildren = false;
  child<Sprite>("healthBar").child(pet.isMine() ? "foe" : "own").detach();

  const PetData& data = pet.petData();
  write("levelTxt", Util::numberFormat(data.level()));
  DisplayObject& level = child("levelTxt");
  if (data.level() < 10) level.setX(level.x() + (pet.isMine() ? 1 : -1));
  write("starsTxt", Util::numberFormat(data.rarity() + 1 + data.fusion()));
  if (const auto& type = data.petRef()->petTypeRef())
    Util::showPicture(child("placeholderIcon"), type->icon());

  pet.on(BattleEvent::HEALTH_CHANGE, this, [this] { updateHealthBar(true); });
  pet.on(BattleEvent::SHIELD_CHANGE, this, &BattlePetStatusBar::updateShieldBar);
  updateShieldBar();
  updateModifier();
}

// Ignores missing fields, because the small bar doesn't have all of them.
void BattlePetStatusBar::write(const char* name, const std::string& text) {
  if (auto* field = dynamic_cast<TextField*>(find(name))) Util::setFittedText(*field, text);
}

void BattlePetStatusBar::updateHealthBar(bool animated) {
  DisplayObject& bar = child("healthBar");
  Tween::stop(&bar);
  if (animated)
    animate(&bar, 0.5, {.scaleX = pet_.percHealth()});
  else
    bar.setScaleX(pet_.percHealth());
  mouseEnabled = pet_.isAlive();
  setAlpha(pet_.isAlive() ? 1 : 0);
  write("healthTxt",
        Util::numberFormat(pet_.currentHealth()) + " / " + Util::numberFormat(pet_.totalHealth()));
}

void BattlePetStatusBar::updateShieldBar() {
  const int shield = pet_.shieldHealth();
  for (const char* part : {"barWithMana", "statusBarBG", "manaBar"})
    child(part).setVisible(shield != 0);
  for (const char* part : {"barWithoutMana", "statusBarBGWithoutMana"})
    child(part).setVisible(shield == 0);
  write("manaTxt", shield > 0 ? Util::numberFormat(shield) : "");
  updateHealthBar(false);
  Util::setGlow(&child("statusBarBG"), shield > 0);
}

double BattlePetStatusBar::reach() const {
  return -child(pet_.shieldHealth() ? "barWithMana" : "barWithoutMana").bounds(this).y + 1;
}

void BattlePetStatusBar::updateModifier(int attackerType) {
  const PetModifierRef* modifier = SkillBook::lookupModifierLink(attackerType, pet_.element());
  const double advantage = modifier ? modifier->damageMultiplier : 0;
  modifierIcon().setVisible(advantage != 0);
  modifierIcon().goStop(advantage > 0 ? 1 : 2);
}
