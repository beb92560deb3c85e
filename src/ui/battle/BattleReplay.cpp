// Implements BattlePlugin's handlers for the server's actions.

#include "Droskans.h"
#include "es/EsConstants.h"
#include "model/audio/AudioManager.h"
#include "model/battle/BattleTarget.h"
#include "model/character/CurrentPlayer.h"
#include "model/pet/PetData.h"
#include "model/pet/PetTypeBook.h"
#include "model/skill/SkillBook.h"
#include "model/utility/SaveState.h"
#include "model/variable/VariableBook.h"
#include "ui/assets/Asset.h"
#include "ui/battle/BattleDisplayText.h"
#include "ui/battle/BattleNotices.h"
#include "ui/battle/BattlePet.h"
#include "ui/battle/BattlePetBuff.h"
#include "ui/battle/BattlePlugin.h"
#include "ui/battle/BattleScreen.h"
#include "ui/battle/BattleTypeFX.h"
#include "ui/game/GameContainer.h"
#include "ui/utility/Memory.h"
#include "utility/Format.h"
#include "utility/Random.h"

using namespace EsConstants;

namespace {

using Text = BattleDisplayText;

constexpr double DISPLAY_TEXT_SIZE = 30, DISPLAY_TEXT_BONUS_SCALE = 0.4;

BattleScreen& screenOf(const BattlePet& pet) { return *pet.battlePlayer()->battleScreen(); }

void log(const BattlePlayer& side, const BattlePet& pet, const std::string& what) {
  side.battleScreen()->battleLog().addText(side.coloredName() + "'s " + pet.coloredName() + what);
}

void log(const BattlePet& pet, const std::string& what) { log(*pet.battlePlayer(), pet, what); }

std::string withSign(int number) { return (number >= 0 ? "+" : "") + std::to_string(number); }

// Returns text such as " loses 12 (+3)".
std::string gainsOrLoses(int change, int modifier) {
  return (change >= 0 ? " gains " : " loses ") + std::to_string(std::abs(std::int64_t{change})) +
         (modifier ? " (" + withSign(modifier) + ")" : "");
}

void showText(BattlePet& pet, const std::string& text, const std::string& color,
              const FloatingText& look) {
  const auto shown = make<Text>(text, color, look);
  screenOf(pet).container().addToLayer(shown, BattleContainer::LAYER_TEXTS);
  pet.keepText(*shown);
}

// Returns the starting point for text that rises over a pet. The point is low enough for the text
// to fade before it covers the status bar.
Point textPlace(const BattlePet& pet) {
  const Rect box = pet.hitbox().bounds(&pet);
  return {pet.x() + box.center().x, pet.y() + box.y + 0.6 * box.height};
}

// Shows a health change as a number, with words such as "Critical!" above it.
void showHealthChange(BattlePet& pet, int change, bool critical, int sourceType) {
  const PetModifierRef* match = SkillBook::lookupModifierLink(sourceType, pet.element());
  const double bonus = !match ? 0 : change < 0 ? match->damageMultiplier : match->healMultiplier;
  const auto [x, top] = textPlace(pet);
  const double half = DISPLAY_TEXT_SIZE / 2;
  const double below = (critical ? 25 : 0) + (bonus ? 25 : 0);
  pet.makeRoomForTexts(DISPLAY_TEXT_SIZE + (below ? below + half / 2 : 0));

  FloatingText word{.x = x, .y = top - half, .scale = DISPLAY_TEXT_BONUS_SCALE};
  if (critical) {
    showText(pet, "Critical!", Text::COLOR_WHITE, word);
    word.y += 25;
  }
  if (bonus) {
    word.icon = match->attackerType->icon();
    word.iconPlus = bonus > 0;
    showText(pet, bonus > 0 ? "Strong" : "Weak",
             bonus > 0 ? match->attackerType->color() : Text::COLOR_GREY, word);
  }
  showText(
      pet, withSign(change), change < 0 ? Text::COLOR_WHITE : Text::COLOR_GREEN,
      {.x = x, .y = top + (below ? below - 6 : 0), .scale = critical || bonus > 0 ? 0.75 : 0.5});
}

void playFX(BattlePet& pet, const Record<SkillFXRef>& fx) {
  if (!fx || !pet.parent()) return;
  const Rect box = pet.hitbox().bounds(pet.parent());
  make<BattleTypeFX>(fx, &pet,
                     Point{box.center().x, fx->grounded() ? box.bottom() : box.center().y},
                     Droskans::SCREEN_SCALE(), !pet.isMine());
  pet.flash();
  AudioManager::playSound(fx->sound());
}

}  // namespace

void BattlePlugin::onStartBattle(Message action) {
  random_.emplace(action.getInteger(BATTLE_SEED));
  forSide<&BattlePlugin::onCurrentPet>(action);
}

void BattlePlugin::onCurrentPet(BattlePlayer& side, Message action) {
  side.setCurrentPet(side.getBattlePet(action.getInteger(BATTLE_CURRENT_PET_INDEX)));
  screen_->checkTurn();
}

void BattlePlugin::onCurrentPlayer(Message action) {
  BattlePlayer* side = screen_->getBattlePlayer(action.getInteger(BATTLE_CURRENT_PLAYER_INDEX));
  if (!side) return;
  side->setCurrentPet(side->getBattlePet(action.getInteger(BATTLE_CURRENT_PET_INDEX)));
  for (const auto& pet : side->getAlivePets()) pet->deadTriggered = false;
  screen_->setCurrentPlayer(side);
  if (const BattlePet* pet = side->currentPet()) log(*pet, "'s turn begins.");
  screen_->checkTurn();
  if (++turnCount_ % 6 == 0) Util::runGarbageCollection();
}

void BattlePlugin::onHealthChange(BattlePet& pet, Message action) {
  const int change = action.getInteger(BATTLE_HEALTH_CHANGE);
  const int modifier = action.getInteger(BATTLE_EFFECT_MODIFIER);
  const int sourceType = action.getInteger(BATTLE_EFFECT_TYPE);
  const bool critical = action.getBoolean(BATTLE_EFFECT_CRIT), wasDead = pet.isDead();
  pet.setHealth(action.getInteger(BATTLE_PET_CURRENT_HEALTH));
  if (change < 0 && !pet.jumping()) pet.hit();
  showHealthChange(pet, change, critical, sourceType);
  screen_->updateButtons(false);

  log(pet, gainsOrLoses(change, modifier) + " health." + (critical ? " Critical Hit!" : ""));
  if (pet.isDead() != wasDead) {
    log(pet, wasDead ? " has revived." : " has fainted.");
    pet.updateAsset();
  }
  if (pet.getTarget() && pet.isDead()) screen_->setCurrentTarget(screen_->getNextAvailableTarget());
}

void BattlePlugin::onManaChange(BattlePet& pet, Message action) {
  const int change = action.getInteger(BATTLE_MANA_CHANGE);
  pet.setMana(action.getInteger(BATTLE_PET_CURRENT_MANA));
  pet.makeRoomForTexts(DISPLAY_TEXT_SIZE);
  const auto [x, y] = textPlace(pet);
  showText(pet, withSign(change), Text::COLOR_BLUE, {.x = x, .y = y});
  screen_->updateButtons(false);
  log(pet, gainsOrLoses(change, action.getInteger(BATTLE_EFFECT_MODIFIER)) + " mana.");
}

void BattlePlugin::onSkill(BattlePet& pet, Message action) {
  const auto skill = pet.petData().petRef()->getSkillRef(action.getInteger(BATTLE_SKILL_ID));
  if (!skill) return;
  pet.playAnimation(skill->animation().empty() ? PetRef::ANIMATION_ATTACK
                                               : PetRef::ANIMATION_ATTACK_TWO);
  pet.setCooldowns(action.getIntegers(BATTLE_PET_COOLDOWNS));
  pet.say(skill->name());
  log(pet, " used " + skill->coloredName() + ".");
}

void BattlePlugin::onFX(BattlePet& pet, Message action) {
  playFX(pet, SkillBook::lookupFX(action.getInteger(BATTLE_FX)));
}

void BattlePlugin::onBuffAdd(BattlePet& pet, Message action) {
  const auto buff = BattlePetBuff::fromEsObject(action);
  if (!buff) return;
  pet.addBuff(buff);
  screen_->updateButtons(false);
  log(pet, " gains " + buff->buffRef().coloredName() + ".");
}

void BattlePlugin::onBuffRemove(BattlePet& pet, Message action) {
  const auto buff = pet.removeBuff(action.getInteger(BATTLE_PET_BUFF_INDEX));
  if (!buff) return;
  screen_->updateButtons(false);
  log(pet, "'s " + buff->buffRef().coloredName() + " fades.");
}

void BattlePlugin::onBuffDurations(BattlePet& pet, Message action) {
  for (Message entry : action.getObjects(BATTLE_PET_BUFFS))
    if (BattlePetBuff* buff = pet.getBuff(entry.getInteger(BATTLE_PET_BUFF_INDEX)))
      buff->setDuration(entry.getInteger(BATTLE_PET_BUFF_DURATION));
}

void BattlePlugin::onDefend(BattlePet& pet, Message action) {
  pet.setDefending(action.getBoolean(BATTLE_PET_DEFENDING));
  if (!pet.defending()) return log(pet, " is no longer defending.");
  pet.say(VariableBook::battleDefendName());
  if (!Droskans::SAVE_STATE().reducedAnimations())
    playFX(pet, SkillBook::lookupFXLink(VariableBook::battleDefendFX()));
  log(pet, " is now defending.");
}

void BattlePlugin::onConcede(BattlePlayer& side, Message) {
  if (side.isMe()) outcome_->concede();
  screen_->battleLog().addText(side.coloredName() + " has conceded.");
}

void BattlePlugin::onCooldowns(BattlePet& pet, Message action) {
  std::vector<int> turns = action.getIntegers(BATTLE_PET_COOLDOWNS);
  const bool acting = pet.battlePlayer() == screen_->currentPlayer() && pet.getTurn();
  // Subtract one turn from new cooldowns, because the current turn counts.
  for (int skill = 0; acting && skill < std::ssize(turns); ++skill)
    if (turns[skill] > pet.getSkillCooldown(skill)) --turns[skill];
  pet.setCooldowns(std::move(turns));
  if (acting) screen_->updateButtons();
}

void BattlePlugin::onSkillDisable(BattlePet& pet, Message action) {
  if (const auto skill =
          pet.petData().petRef()->getSkillRef(action.getInteger(BATTLE_PET_SKILL_ID)))
    log(pet, "'s " + skill->coloredName() + " is disabled for " +
                 std::to_string(action.getInteger(BATTLE_PET_SKILL_DURATION)) + " turns.");
}

void BattlePlugin::onPetRemove(BattlePet& pet, Message) {
  log(pet, " is removed from the battle.");
  pet.battlePlayer()->removePet(pet.index());
}

void BattlePlugin::onPetAdd(BattlePlayer& side, Message action) {
  const auto pet = BattlePet::fromEsObject(action);
  if (!pet) return;
  side.addPet(pet);
  log(side, *pet, " enters the battle.");
}

void BattlePlugin::onPointChange(BattlePlayer& side, Message action) {
  if (!side.isMe()) return;
  const double before = std::exchange(side.points, action.getInteger(BATTLE_POINTS));
  screen_->setPoints(side.points);
  const Rect panel = screen_->child("pointBG").bounds(screen_);
  screen_->add(make<Text>("+" + Util::numberFormat(side.points - before), Text::COLOR_CYAN,
                          FloatingText{.x = panel.center().x,
                                       .y = panel.bottom() + 5,
                                       .scale = DISPLAY_TEXT_BONUS_SCALE,
                                       .rise = 35}));
}

void BattlePlugin::onWaveAdvance(Message action) {
  const BattlePlayer* computer = screen_->getCPUPlayer();
  const int side = action.getInteger(BATTLE_PLAYER_INDEX, computer ? computer->index() : -1);
  queue_->setPaused(true);
  screen_->advanceWave(side);
}

void BattlePlugin::onRevive(Message action) {
  const int step = action.getInteger(BATTLE_REVIVE_ACTION);
  if (step == RES_CHECK) screen_->checkRevive();
  if (step != RES_STATUS) return;
  if (action.has(CHARACTER_CREDITS)) player().setCredits(action.getInteger(CHARACTER_CREDITS));
  screen_->reviveStatus(action.getInteger(ACTION_ERROR, 0));
}

void BattlePlugin::onShield(BattlePet& pet, Message action) {
  const int before = pet.shieldHealth();
  pet.setShieldHealth(action.getInteger(BATTLE_SHIELD));
  if (pet.shieldHealth() < before) pet.hit();
}

BattlePets BattlePlugin::getTargets(int kind, int count, const BattlePlayer& side, bool dead,
                                    bool alive, bool checkTargetable, const BattlePet* selected) {
  using T = BattleTarget;
  if (!screen_) return {};
  BattlePets found;
  const auto take = [&](const BattlePlayer* from, auto wanted) {
    if (!from) return;
    for (const auto& pet : from->pets()) {
      if (pet->hasLeft() || pet->isDead() != dead || pet->isDead() == alive || !wanted(pet.get()))
        continue;
      if (kind >= T::TYPE_SELECT && checkTargetable && !pet->isTargetable()) return;
      found.push_back(pet);
    }
  };
  const auto any = [](const BattlePet*) { return true; };
  const auto only = [](const BattlePet* one) { return [=](auto* pet) { return pet == one; }; };
  const auto but = [](const BattlePet* one) { return [=](auto* pet) { return pet != one; }; };
  const BattlePlayer* selectedSide = selected ? selected->battlePlayer() : nullptr;

  if (kind == T::TYPE_ALL || kind == T::TYPE_SELF_TEAM) take(&side, any);
  if (kind == T::TYPE_ALL || kind == T::TYPE_ENEMY_TEAM) take(screen_->getOpponent(&side), any);
  if (kind == T::TYPE_SELF) take(&side, only(side.currentPet()));
  if (kind == T::TYPE_SELF_TEAM_OTHERS) take(&side, but(side.currentPet()));
  if (kind == T::TYPE_SELECT) take(selectedSide, only(selected));
  if (kind == T::TYPE_SELECT_TEAM) take(selectedSide, any);
  if (kind == T::TYPE_SELECT_TEAM_OTHERS) take(selectedSide, but(selected));
  if (count <= 0 || found.empty()) return found;

  BattlePets drawn;
  while (std::ssize(drawn) < count)
    drawn.push_back(found[Util::randomInt(0, found.size() - 1, random_ ? &*random_ : nullptr)]);
  return drawn;
}
