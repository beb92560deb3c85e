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
  const bool cannotAct = pet.getBuffWithEffectType(SkillEffectRef::TYPE_SLEEP) ||
                         pet.getBuffWithEffectType(SkillEffectRef::TYPE_STUN);
  const bool silenced = pet.getBuffWithEffectType(SkillEffectRef::TYPE_SILENCE);
  const bool costs = skill.manaCost() > 0 || skill.healthCost() > 0;
  return cannotAct || (silenced && costs);
}

// Returns a caption such as "Fernfox's Turn!".
std::string turnCaption(const std::string& name) {
  const std::string possessive = name.ends_with('s') ? "'" : "'s";
  return name + possessive + " Turn!";
}

// Shows whether the pet can use the skill now.
void showUsability(BattleAbilityTile& tile, const BattlePet& pet, bool mayAttack) {
  const SkillRef& skill = tile.skillRef();
  const bool ready = pet.getSkillCooldown(tile.petSkillRef()->id()) == 0;
  const bool affordable = canPay(pet, skill);
  const bool blocked = isBlockedFrom(pet, skill);

  tile.setDisabled(blocked);
  tile.tile().setHasCosts(affordable);
  tile.tile().setClickable(mayAttack && ready && affordable && !blocked);
}

void showCooldown(BattleAbilityTile& tile, const BattlePet& pet) {
  tile.setCooldown(pet.getSkillCooldown(tile.petSkillRef()->id()));
}

// Moves a tile up if the player can use it now, and down otherwise.
void raiseIfUsable(BattleAbilityTile& tile, bool mayAttack) {
  const bool usable = mayAttack && tile.tile().clickable();
  Tween::stop(&tile);
  animate(&tile, 0.5, {.y = usable ? ABILITY_TILE_OFFSET_Y : 0});
}

void addGlow(BattleAbilityTile& tile) {
  const Util::GlowLook grey{.strength = 3, .color = 0x9B9B9B};
  const Util::GlowLook green{.blur = 22, .strength = 1, .color = 0x3CCD37, .inner = true};
  if (tile.isPassive()) Util::addGlow(&tile.tile(), grey);
  if (tile.isInstant()) Util::addGlow(&tile.tile(), green);
}

}  // namespace

// True if a banner shows whose turn it is. The tutorial's first two battles do without it.
bool BattleScreen::announcesTurns(const TutorialRail* rail) {
  return rail &&
         rail->lastStepCompletedID() > TutorialRail::WELCOME_WARRIOR_FINISH_BATTLE_2_STEP_ID;
}

void BattleScreen::checkTurn() {
  if (plugin_->battleComplete()) return;
  markActingPet();
  startPlayerTurn();
  announceTurn();
}

void BattleScreen::markActingPet() {
  const BattlePet* acting = current_ ? current_->currentPet() : nullptr;
  for (const auto& pet : allPets()) pet->setTurn(pet == acting);
  updateModifiers();
}

void BattleScreen::announceTurn() {
  dispatch(BattleScreenEvent(*this, isMyTurn() ? BattleScreenEvent::CURRENT_PLAYER_TURN
                                               : BattleScreenEvent::OPPONENT_PLAYER_TURN));
}

// Shows whose turn it is, and marks a target for the acting pet. Does nothing if the player can't
// choose a move yet, or in the first battles of the tutorial, which marks the targets itself.
void BattleScreen::startPlayerTurn() {
  const bool canChooseMove = isMyTurn() && plugin_->isIdle() && !offersRevive_;
  if (!canChooseMove) return;
  const TutorialRail* rail = player().railManager()->getRail(TutorialRailManager::TUTORIAL_RAIL);
  if (!announcesTurns(rail)) return;

  const BattlePet* pet = me_->currentPet();
  if (!pet) return banner_->show("Your Turn!");
  banner_->show(turnCaption(pet->petData().name()));
  restoreTarget();
}

// Marks the last target again, or another opponent if skills can't hit it any more.
void BattleScreen::restoreTarget() {
  const bool canKeepTarget =
      lastSelected_ && lastSelected_->isAlive() && lastSelected_->isTargetable();
  setCurrentTarget(canKeepTarget ? lastSelected_.get() : getNextAvailableTarget());
}

void BattleScreen::endTurns() {
  if (selectWindow_) selectWindow_->remove();
  fadeOutAbilityTiles();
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

void BattleScreen::updateButtons(ButtonUpdate update) {
  if (plugin_->battleComplete()) return;

  const bool mayAttack = canAttack() && !plugin_->queue().paused();
  const BattlePet* pet = me_->currentPet();
  for (const auto& tile : tiles_) {
    if (pet) showUsability(*tile, *pet, mayAttack);
    if (pet && update.cooldowns) showCooldown(*tile, *pet);
    raiseIfUsable(*tile, mayAttack);
  }

  // Close the question for a target, because its skill may not be usable any more.
  if (selectWindow_) selectWindow_->remove();
}

// Shows the skills of the player's acting pet.
void BattleScreen::createAbilityTiles() {
  // removeAbilityTiles() makes the skills transparent, and the new ones fade in. If there are tiles
  // already, start from their opacity, so that the skills don't blink.
  DisplayObject& backdrop = child("containerBottomCenter");
  const double backdropAlpha = backdrop.alpha();
  const double tilesAlpha = tiles_.empty() ? 0 : abilities_->alpha();
  removeAbilityTiles();
  BattlePet* pet = me_->currentPet();
  if (!pet) return;

  for (const auto& skill : pet->petData().getSkills()) {
    if (skill->skillRef()) addAbilityTile(skill, *pet);
  }
  arrangeAbilities(*pet);

  backdrop.setAlpha(backdropAlpha);
  abilities_->setAlpha(tilesAlpha);
  animate(&backdrop, 0.5 * durationFactor_, {.alpha = 1});
  animate(abilities_, 0.5 * durationFactor_, {.alpha = 1});
}

// Centres the skills on their backdrop, and shows the pet's mana to the left of them.
void BattleScreen::arrangeAbilities(BattlePet& pet) {
  constexpr double gapBeforeMana = 40, backdropMargin = 15;
  const double width = tileSpacing_ * tiles_.size();
  const double left = -width / 2;
  for (int i = 0; i < std::ssize(tiles_); ++i) tiles_[i]->setX((i + 0.5) * tileSpacing_ + left);
  if (pet.totalMana() > 0) showMana(pet, left - gapBeforeMana);
  child("containerBottomCenter").setWidth(width + 2 * backdropMargin);
}

void BattleScreen::addAbilityTile(const Record<PetSkillRef>& skill, BattlePet& pet) {
  const int place = std::ssize(tiles_);
  const auto tile =
      make<BattleAbilityTile>(skill, &pet.petData(), AbilityTileOptions{.place = place});
  tile->name = "ability" + std::to_string(place);
  tile->on(event::click, this, &BattleScreen::onAbilityTileClick);
  abilities_->add(tile);
  tiles_.push_back(tile);
  addGlow(*tile);
}

// Shows the pet's mana beside its skills. `x` is the position in the row of skills.
void BattleScreen::showMana(BattlePet& pet, double x) {
  auto& mana = abilities_->add(make<BattleManaCost>());
  mana.setPosition(x, 10);
  const auto update = [&mana, &pet] { mana.setMana(pet.currentMana(), pet.totalMana()); };
  update();
  pet.on(BattleEvent::MANA_CHANGE, &mana, update);
}

void BattleScreen::removeAbilityTiles() {
  DisplayObject* backdrop = find("containerBottomCenter");
  if (!backdrop) return;  // the screen has already been removed

  Tween::stop(backdrop);
  Tween::stop(abilities_);
  // Empty the list first, because each tile dispatches `close` and a listener may use the list.
  Tiles removed;
  removed.swap(tiles_);
  for (const auto& tile : removed) {
    tile->disable();
    tile->remove();
  }
  abilities_->removeChildren();  // removes the pet's mana, and tiles that were fading out
  backdrop->setAlpha(0);
}

// Disables the tiles at once, and removes them when they have faded out.
void BattleScreen::fadeOutAbilityTiles() {
  for (const auto& tile : tiles_) tile->disable();
  tiles_.clear();

  DisplayObject& backdrop = child("containerBottomCenter");
  Tween::stop(&backdrop);
  Tween::stop(abilities_);
  animate(&backdrop, 0.5 * durationFactor_, {.alpha = 0});
  animate(abilities_, 0.5 * durationFactor_, {.alpha = 0},
          {.done = [this] { removeAbilityTiles(); }});
}

void BattleScreen::onAbilityTileClick(Event& click) {
  const Ref<BattleAbilityTile> tile = dynamic_cast<BattleAbilityTile*>(click.current);
  if (!canAttack() || !tile->tile().clickable()) return;
  // A passive skill can't be used, so describe it instead.
  if (tile->isPassive()) return tile->showDescription();

  AudioManager::playClick();
  if (tile->skillRef().selectTarget())
    chooseTarget(tile->petSkillRef());
  else
    plugin_->doSkill(*tile->petSkillRef());
  tile->dispatch(event::select);
}

// Uses the skill on the marked pet if possible. Otherwise asks the player to choose a target.
void BattleScreen::chooseTarget(const Record<PetSkillRef>& petSkill) {
  BattlePets pets = possibleTargets(*petSkill->skillRef());
  BattlePet* marked = getCurrentTarget();
  if (std::ranges::count(pets, marked, &Ref<BattlePet>::get))
    plugin_->doSkill(*petSkill, marked);
  else if (pets.empty())
    DialogManager::showError(LangBook::lookupString("error", "no_target", petSkill->name()));
  else
    askForTarget(petSkill, std::move(pets));
}

BattlePets BattleScreen::possibleTargets(const SkillRef& skill) const {
  BattlePets pets = plugin_->getTargets(skill, *current_);
  std::erase_if(pets, [&](const auto& pet) {
    const bool hidden = skill.selectAlive() && !pet->isTargetable();
    const bool wrongElement =
        !skill.hasTargetType(pet->element()) || skill.hasExcludeType(pet->element());
    return hidden || wrongElement;
  });
  return pets;
}

void BattleScreen::askForTarget(const Record<PetSkillRef>& skill, BattlePets pets) {
  // Closing the old window marks another pet, so find out first which one is marked now.
  BattlePet* marked = getCurrentTarget();
  if (selectWindow_) selectWindow_->remove();
  lastSelected_ = marked;  // onSelectWindowClosed() marks it again

  const auto window = make<BattlePetSelectWindow>(*this, skill, std::move(pets));
  selectWindow_ = window;
  window->on(event::close, this, &BattleScreen::onSelectWindowClosed);
  window->on(event::select, this, &BattleScreen::onTargetChosen);
  banner_->hide();
  DialogManager::showDialog(window);
}

void BattleScreen::onTargetChosen() {
  const Ref<BattlePetSelectWindow> window = selectWindow_.get();
  // Close the window first, because that marks another pet.
  window->remove();
  setCurrentTarget(window->selectedPet());
  plugin_->doSkill(*window->skillRef(), window->selectedPet());
}

// Marks the pet that was marked before the window opened, or an opponent if that was one of the
// player's own pets.
void BattleScreen::onSelectWindowClosed() {
  selectWindow_ = {};
  const bool wasOwnPet = lastSelected_ && lastSelected_->isMine();
  setCurrentTarget(wasOwnPet ? getNextAvailableTarget() : lastSelected_.get());
}

BattlePetSelectWindow* BattleScreen::selectWindow() const { return selectWindow_.get(); }

void BattleScreen::setSelectWindow(BattlePetSelectWindow* window) { selectWindow_ = window; }

// Returns the pet that is marked as the target, or null.
BattlePet* BattleScreen::getCurrentTarget() const {
  for (const auto& pet : allPets()) {
    const bool isMarked = pet->getTarget();
    if (isMarked) return pet;
  }
  return nullptr;
}

void BattleScreen::setCurrentTarget(BattlePet* target) {
  for (const auto& pet : allPets()) pet->setTarget(pet == target);
  if (target && !target->isMine()) lastSelected_ = target;
}

// Returns the first opponent that skills can hit. If all of them are hidden, returns the first one
// that is alive.
BattlePet* BattleScreen::getNextAvailableTarget() const {
  const BattlePlayer* opponent = getCPUPlayer();
  if (!opponent) return nullptr;

  const BattlePets alive = opponent->getAlivePets();
  for (const auto& pet : alive)
    if (pet->isTargetable()) return pet;
  return valueAt(alive, 0);
}

// Returns an opponent against which the acting pet has an advantage, or the opponent that was
// marked last if there is none.
BattlePet* BattleScreen::getTutorialStrengthsAndWeaknessesTarget() const {
  const BattlePet* attacker = me_->currentPet();
  const BattlePlayer* opponent = getCPUPlayer();
  if (!attacker || !opponent) return lastSelected_.get();

  for (const auto& pet : opponent->pets()) {
    const auto* modifier = SkillBook::lookupModifierLink(attacker->element(), pet->element());
    if (modifier && modifier->damageMultiplier > 0) return pet;
  }
  return lastSelected_.get();
}

// Shows which opponents are strong or weak against the player's acting pet. Hides these marks
// during the opponent's turn.
void BattleScreen::updateModifiers() {
  const BattlePet* attacker = isMyTurn() ? me_->currentPet() : nullptr;
  const int attackerType = attacker ? attacker->element() : BattlePet::NO_ELEMENT;
  if (const BattlePlayer* opponent = getCPUPlayer()) {
    for (const auto& pet : opponent->pets()) pet->updateModifier(attackerType);
  }
  dispatch(BattleScreenEvent(*this, BattleScreenEvent::UPDATE_MODIFIERS));
}
