// Implements the turns, abilities and targets of BattleScreen.

#include "events/battle/BattleEvent.h"
#include "model/audio/AudioManager.h"
#include "model/character/CurrentPlayer.h"
#include "model/lang/LangBook.h"
#include "model/pet/PetData.h"
#include "model/skill/SkillBook.h"
#include "model/tutorial/TutorialRailManager.h"
#include "ui/battle/BattleNotices.h"
#include "ui/battle/BattlePet.h"
#include "ui/battle/BattlePetSelectWindow.h"
#include "ui/battle/BattlePlugin.h"
#include "ui/battle/BattleScreen.h"
#include "ui/dialog/DialogManager.h"
#include "ui/skill/SkillTiles.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Effects.h"

namespace {

constexpr double ABILITY_TILE_OFFSET_Y = -24;  // vertical offset of usable tiles

bool canPay(const BattlePet& pet, const SkillRef& skill) {
  return pet.currentMana() >= skill.manaCost() && pet.currentHealth() >= skill.healthCost();
}

bool isBlockedFrom(const BattlePet& pet, const SkillRef& skill) {
  const bool costs = skill.manaCost() > 0 || skill.healthCost() > 0;
  return pet.getBuffWithEffectType(SkillEffectRef::TYPE_SLEEP) ||
         pet.getBuffWithEffectType(SkillEffectRef::TYPE_STUN) ||
         (costs && pet.getBuffWithEffectType(SkillEffectRef::TYPE_SILENCE));
}

void addGlow(BattleAbilityTile& tile) {
  if (tile.isPassive()) Util::addGlow(&tile.tile(), {.strength = 3, .color = 0x9B9B9B});
  if (tile.isInstant()) Util::addGlow(&tile.tile(), {22, 1, 0x3CCD37, true});
}

}  // namespace

void BattleScreen::checkTurn(bool waveBanner) {
  if (plugin_->battleComplete()) return;
  for (const auto& pet : allPets()) pet->setTurn(current_ && pet == current_->currentPet());
  updateModifiers();
  if (waveBanner) {
    removeAbilityTiles();
    startWave(false);
  } else {
    startPlayerTurn();
  }
  dispatch(BattleScreenEvent(*this, isMyTurn() ? BattleScreenEvent::CURRENT_PLAYER_TURN
                                               : BattleScreenEvent::OPPONENT_PLAYER_TURN));
}

void BattleScreen::startPlayerTurn() {
  const TutorialRail* rail = player().railManager()->getRail(TutorialRailManager::TUTORIAL_RAIL);
  if (!isMyTurn() || !plugin_->isIdle() || offersRevive_ || !rail ||
      rail->lastStepCompletedID() <= TutorialRail::WELCOME_WARRIOR_FINISH_BATTLE_2_STEP_ID)
    return;
  const BattlePet* pet = me_->currentPet();
  if (!pet) return banner_->show("Your Turn!");
  const std::string& name = pet->petData().name();
  banner_->show(name + (name.ends_with('s') ? "'" : "'s") + " Turn!");
  setCurrentTarget(lastSelected_ && lastSelected_->isAlive() && lastSelected_->isTargetable()
                       ? lastSelected_.get()
                       : getNextAvailableTarget());
}

void BattleScreen::endTurns() {
  if (selectWindow_) selectWindow_->remove();
  removeAbilityTiles(true);
  clearCurrentTarget();
  for (const auto& pet : allPets()) pet->setTurn(false);
}

void BattleScreen::onQueueComplete() {
  checkTurn();
  updateButtons();
  checkAutoPlay();
}

bool BattleScreen::canSelectPet() const {
  return !plugin_->battleComplete() && isMyTurn() && !plugin_->queue().movementInProgress() &&
         !plugin_->waitingForMessage() && !offersRevive_;
}

bool BattleScreen::canAttack() const {
  return canSelectPet() && !plugin_->autoPlayPending() && me_->currentPet() && getCPUPlayer();
}

void BattleScreen::updateButtons(bool updateCooldowns) {
  if (plugin_->battleComplete()) return;
  const bool mayAttack = canAttack() && !plugin_->queue().paused();
  const BattlePet* pet = me_->currentPet();
  for (const auto& tile : tiles_) {
    if (pet) {
      const int cooldown = pet->getSkillCooldown(tile->petSkillRef()->id());
      const bool paid = canPay(*pet, tile->skillRef()),
                 blocked = isBlockedFrom(*pet, tile->skillRef());
      tile->setDisabled(blocked);
      tile->tile().setClickable(mayAttack && cooldown == 0 && paid && !blocked);
      tile->tile().setHasCosts(paid);
      if (updateCooldowns) tile->setCooldown(cooldown);
    }
    Tween::stop(tile);
    animate(tile, 0.5, {.y = mayAttack && tile->tile().clickable() ? ABILITY_TILE_OFFSET_Y : 0});
  }
  if (selectWindow_) selectWindow_->remove();
}

void BattleScreen::createAbilityTiles() {
  DisplayObject& backdrop = child("containerBottomCenter");
  const double shown = backdrop.alpha(), before = tiles_.empty() ? 0 : abilities_->alpha();
  removeAbilityTiles();
  BattlePet* pet = me_->currentPet();
  if (!pet) return;
  for (const auto& skill : pet->petData().getSkills()) {
    if (!skill->skillRef()) continue;
    const auto tile = make<BattleAbilityTile>(skill, &pet->petData(), std::ssize(tiles_));
    tile->name = "ability" + std::to_string(tiles_.size());
    tile->on(event::click, this, &BattleScreen::onAbilityTileClick);
    tiles_.push_back(&abilities_->add(tile));
    addGlow(*tile);
  }
  const double width = tileSpacing_ * tiles_.size();
  for (int i = 0; i < std::ssize(tiles_); ++i)
    tiles_[i]->setX((i + 0.5) * tileSpacing_ - width / 2);

  if (pet->totalMana() > 0) {
    auto& mana = abilities_->add(make<BattleManaCost>());
    mana.setPosition(-width / 2 - 40, 10);
    mana.setMana(pet->currentMana(), pet->totalMana());
    pet->on(BattleEvent::MANA_CHANGE, &mana,
            [&mana, pet] { mana.setMana(pet->currentMana(), pet->totalMana()); });
  }

  backdrop.setWidth(width + 30);
  backdrop.setAlpha(shown);
  animate(&backdrop, 0.5 * speed_, {.alpha = 1});
  abilities_->setAlpha(before);  // so that existing tiles don't blink
  animate(abilities_, 0.5 * speed_, {.alpha = 1});
}

// Disables and removes all ability tiles. If `fade` is true, they fade out first.
void BattleScreen::removeAbilityTiles(bool fade) {
  DisplayObject* backdrop = find("containerBottomCenter");
  if (!backdrop) return;
  Tween::stop(backdrop);
  Tween::stop(abilities_);
  for (const auto& tile : std::exchange(tiles_, {})) {
    tile->disable();
    if (!fade) tile->remove();
  }
  if (fade) {
    animate(backdrop, 0.5 * speed_, {.alpha = 0});
    animate(abilities_, 0.5 * speed_, {.alpha = 0}, {.done = [this] { removeAbilityTiles(); }});
  } else {
    backdrop->setAlpha(0);
    abilities_->removeChildren();
  }
}

void BattleScreen::onAbilityTileClick(Event& click) {
  const Ref<BattleAbilityTile> tile = dynamic_cast<BattleAbilityTile*>(click.current);
  if (!canAttack() || !tile->tile().clickable()) return;
  if (tile->isPassive()) return tile->timerComplete();
  AudioManager::playClick();
  if (tile->skillRef().selectTarget())
    chooseTarget(tile->petSkillRef());
  else
    plugin_->doSkill(*tile->petSkillRef());
  tile->dispatch(event::select);
}

// Uses the skill on the marked pet if possible. Otherwise asks the player to choose a target.
void BattleScreen::chooseTarget(const Record<PetSkillRef>& petSkill) {
  const SkillRef& skill = *petSkill->skillRef();
  BattlePets pets = plugin_->getTargets(skill.selectTarget(), 0, *current_, skill.selectDead(),
                                        skill.selectAlive(), skill.selectAlive());
  std::erase_if(pets, [&](const auto& pet) {
    return (skill.selectAlive() && !pet->isTargetable()) || !skill.hasTargetType(pet->element()) ||
           skill.hasExcludeType(pet->element());
  });
  BattlePet* marked = getCurrentTarget();
  if (std::ranges::count(pets, marked, &Ref<BattlePet>::get))
    return plugin_->doSkill(*petSkill, marked);
  if (pets.empty())
    return DialogManager::showError(LangBook::lookupString("error", "no_target", petSkill->name()));

  if (selectWindow_) selectWindow_->remove();
  lastSelected_ = marked;
  const auto window = make<BattlePetSelectWindow>(*this, petSkill, std::move(pets));
  selectWindow_ = window;
  window->on(event::close, this, &BattleScreen::onSelectWindowClosed);
  window->on(event::select, this, [this, window = window.get()] {
    window->remove();
    setCurrentTarget(window->selectedPet());
    plugin_->doSkill(*window->skillRef(), window->selectedPet());
  });
  banner_->hide();
  DialogManager::showDialog(window);
}

void BattleScreen::onSelectWindowClosed() {
  selectWindow_ = {};
  setCurrentTarget(lastSelected_ && lastSelected_->isMine() ? getNextAvailableTarget()
                                                            : lastSelected_.get());
}

BattlePetSelectWindow* BattleScreen::selectWindow() const { return selectWindow_.get(); }

void BattleScreen::setSelectWindow(BattlePetSelectWindow* window) { selectWindow_ = window; }

BattlePet* BattleScreen::getCurrentTarget() const {
  for (const auto& pet : allPets())
    if (pet->getTarget()) return pet;
  return nullptr;
}

void BattleScreen::setCurrentTarget(BattlePet* target) {
  for (const auto& pet : allPets()) pet->setTarget(pet == target);
  if (target && !target->isMine()) lastSelected_ = target;
}

BattlePet* BattleScreen::getNextAvailableTarget() const {
  BattlePets pets = getCPUPlayer() ? getCPUPlayer()->getAlivePets() : BattlePets();
  std::ranges::stable_partition(pets, &BattlePet::isTargetable);
  return valueAt(pets, 0);
}

BattlePet* BattleScreen::getTutorialStrengthsAndWeaknessesTarget() const {
  if (const BattlePet* attacker = me_->currentPet(); attacker && getCPUPlayer()) {
    for (const auto& pet : getCPUPlayer()->pets()) {
      const auto* modifier = SkillBook::lookupModifierLink(attacker->element(), pet->element());
      if (modifier && modifier->damageMultiplier > 0) return pet;
    }
  }
  return lastSelected_.get();
}

void BattleScreen::updateModifiers() {
  const int attacker = isMyTurn() && me_->currentPet() ? me_->currentPet()->element() : -1;
  if (const BattlePlayer* opponent = getCPUPlayer())
    for (const auto& pet : opponent->pets()) pet->updateModifier(attacker);
  dispatch(BattleScreenEvent(*this, BattleScreenEvent::UPDATE_MODIFIERS));
}
