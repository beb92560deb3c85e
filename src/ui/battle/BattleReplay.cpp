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
constexpr double WORD_HEIGHT = 25;  // height of a word such as "Critical!" above a number

BattleScreen& screenOf(const BattlePet& pet) { return *pet.battlePlayer()->battleScreen(); }

void log(const BattlePlayer& side, const BattlePet& pet, const std::string& what) {
  side.battleScreen()->battleLog().addText(side.coloredName() + "'s " + pet.coloredName() + what);
}

void log(const BattlePet& pet, const std::string& what) { log(*pet.battlePlayer(), pet, what); }

std::string withSign(int number) { return (number >= 0 ? "+" : "") + std::to_string(number); }

// Returns text such as " loses 12 (+3)".
std::string gainsOrLoses(int change, int modifier) {
  // An int can't hold the absolute value of the smallest int.
  const std::int64_t amount = std::abs(std::int64_t{change});
  std::string text = (change >= 0 ? " gains " : " loses ") + std::to_string(amount);
  if (modifier) text += " (" + withSign(modifier) + ")";
  return text;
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

// Says whether the attacker's element was strong or weak against the pet's element.
void showAdvantage(BattlePet& pet, const PetTypeRef& attacker, bool strong, FloatingText look) {
  look.icon = attacker.icon();
  look.iconPlus = strong;
  if (strong)
    showText(pet, "Strong", attacker.color(), look);
  else
    showText(pet, "Weak", Text::COLOR_GREY, look);
}

// A change of a pet's health, as described by the server.
struct HealthChange {
  int amount;      // negative if the pet loses health
  int modifier;    // bonus that the change includes, shown in the log
  int sourceType;  // element of the attacker
  bool critical;
};

// Returns how much the attacker's element has strengthened or weakened a health change. `match` is
// null if neither element has an advantage.
double bonusFor(int change, const PetModifierRef* match) {
  if (!match) return 0;
  return change < 0 ? match->damageMultiplier : match->healMultiplier;
}

// Shows the words that explain a health change, such as "Critical!" and "Weak", one below the
// other. `match` is null if neither element has an advantage.
void showWords(BattlePet& pet, const HealthChange& change, const PetModifierRef* match,
               Point place) {
  FloatingText word{.x = place.x, .y = place.y, .scale = DISPLAY_TEXT_BONUS_SCALE};
  if (change.critical) {
    showText(pet, "Critical!", Text::COLOR_WHITE, word);
    word.y += WORD_HEIGHT;
  }
  const double bonus = bonusFor(change.amount, match);
  if (bonus != 0) showAdvantage(pet, *match->attackerType, bonus > 0, word);
}

// Shows a health change as a number, with up to two words above it.
void showHealthChange(BattlePet& pet, const HealthChange& change) {
  const PetModifierRef* match = SkillBook::lookupModifierLink(change.sourceType, pet.element());
  const double bonus = bonusFor(change.amount, match);
  double wordsHeight = 0;
  if (change.critical) wordsHeight += WORD_HEIGHT;
  if (bonus != 0) wordsHeight += WORD_HEIGHT;
  const bool hasWords = wordsHeight > 0;
  const double gap = hasWords ? DISPLAY_TEXT_SIZE / 4 : 0;
  pet.makeRoomForTexts(DISPLAY_TEXT_SIZE + wordsHeight + gap);

  const auto [x, top] = textPlace(pet);
  showWords(pet, change, match, {x, top - DISPLAY_TEXT_SIZE / 2});

  constexpr double overlap = 6;  // keeps the number close to the last word
  FloatingText number{.x = x, .y = top};
  if (hasWords) number.y += wordsHeight - overlap;
  const bool isLarge = change.critical || bonus > 0;
  number.scale = isLarge ? 0.75 : 0.5;
  const char* color = change.amount < 0 ? Text::COLOR_WHITE : Text::COLOR_GREEN;
  showText(pet, withSign(change.amount), color, number);
}

// Plays an effect once over a pet.
void playFX(BattlePet& pet, const Record<SkillFXRef>& fx) {
  if (!fx || !pet.parent()) return;
  const Rect box = pet.hitbox().bounds(pet.parent());
  const Point place{box.center().x, fx->grounded() ? box.bottom() : box.center().y};
  const EffectOptions look{.scale = Droskans::SCREEN_SCALE(), .flipped = !pet.isMine()};
  BattleTypeFX::playOver(pet, fx, place, look);
  pet.flash();
  AudioManager::playSound(fx->sound());
}

BattlePets petsOf(const BattlePlayer* side) { return side ? side->pets() : BattlePets(); }

BattlePets only(const BattlePet* wanted, BattlePets pets) {
  std::erase_if(pets, [=](const auto& pet) { return pet != wanted; });
  return pets;
}

BattlePets without(const BattlePet* unwanted, BattlePets pets) {
  std::erase_if(pets, [=](const auto& pet) { return pet == unwanted; });
  return pets;
}

// True if this kind of target is a group around the pet that the player has selected.
bool refersToSelected(int targetKind) {
  return targetKind == BattleTarget::TYPE_SELECT || targetKind == BattleTarget::TYPE_SELECT_TEAM ||
         targetKind == BattleTarget::TYPE_SELECT_TEAM_OTHERS;
}

// True if the query asks for fainted pets and this one has fainted, or if it asks for living pets
// and this one is alive. A query that asks for both finds none.
bool asksFor(const TargetQuery& query, const BattlePet& pet) {
  const bool asksForOneState = query.dead != query.alive;
  return asksForOneState && query.dead == pet.isDead();
}

// Subtracts one turn from cooldowns that have just started, because the current turn counts.
void subtractCurrentTurn(std::vector<int>& cooldowns, const BattlePet& pet) {
  for (int skill = 0; skill < std::ssize(cooldowns); ++skill) {
    const bool hasJustStarted = cooldowns[skill] > pet.getSkillCooldown(skill);
    if (hasJustStarted) --cooldowns[skill];
  }
}

void logHealthChange(const BattlePet& pet, const HealthChange& change) {
  const std::string note = change.critical ? " Critical Hit!" : "";
  log(pet, gainsOrLoses(change.amount, change.modifier) + " health." + note);
}

void showFallOrRevival(BattlePet& pet) {
  log(pet, pet.isDead() ? " has fainted." : " has revived.");
  pet.updateAsset();
}

// Returns the group that the query's kind names, including pets that can't be targeted now.
BattlePets groupOf(const TargetQuery& query, const BattlePlayer* opponent) {
  const BattlePlayer& own = query.side;
  const BattlePet* selected = query.selected;
  const BattlePlayer* selectedSide = selected ? selected->battlePlayer() : nullptr;
  switch (query.kind) {
    case BattleTarget::TYPE_ALL: {
      BattlePets all = own.pets();
      for (const auto& pet : petsOf(opponent)) all.push_back(pet);
      return all;
    }
    case BattleTarget::TYPE_SELF:
      return only(own.currentPet(), own.pets());
    case BattleTarget::TYPE_SELF_TEAM:
      return own.pets();
    case BattleTarget::TYPE_SELF_TEAM_OTHERS:
      return without(own.currentPet(), own.pets());
    case BattleTarget::TYPE_ENEMY_TEAM:
      return petsOf(opponent);
    case BattleTarget::TYPE_SELECT:
      return only(selected, petsOf(selectedSide));
    case BattleTarget::TYPE_SELECT_TEAM:
      return petsOf(selectedSide);
    case BattleTarget::TYPE_SELECT_TEAM_OTHERS:
      return without(selected, petsOf(selectedSide));
    default:
      return {};
  }
}

}  // namespace

void BattlePlugin::onStartBattle(const ServerObject& action) {
  random_.emplace(action.getInteger(BATTLE_SEED));
  onCurrentPet(action);
}

void BattlePlugin::onCurrentPet(const ServerObject& action) {
  BattlePlayer* side = sideOf(action);
  if (!side) return;
  side->setCurrentPet(side->getBattlePet(action.getInteger(BATTLE_CURRENT_PET_INDEX)));
  screen_->checkTurn();
}

void BattlePlugin::onCurrentPlayer(const ServerObject& action) {
  BattlePlayer* side = screen_->getBattlePlayer(action.getInteger(BATTLE_CURRENT_PLAYER_INDEX));
  if (!side) return;

  side->setCurrentPet(side->getBattlePet(action.getInteger(BATTLE_CURRENT_PET_INDEX)));
  // Pets that have been revived since their side's last turn no longer count as fainted.
  for (const auto& pet : side->getAlivePets()) pet->deadTriggered = false;
  screen_->setCurrentPlayer(side);
  if (const BattlePet* pet = side->currentPet()) log(*pet, "'s turn begins.");
  screen_->checkTurn();
  unloadUnusedArt();
}

// Called in each turn. Unloads unused art from time to time, because a battle can be long.
void BattlePlugin::unloadUnusedArt() {
  constexpr int turnsBetweenCollections = 6;
  ++turnCount_;
  if (turnCount_ % turnsBetweenCollections == 0) Util::runGarbageCollection();
}

void BattlePlugin::onHealthChange(const ServerObject& action) {
  BattlePet* pet = petOf(action);
  if (!pet) return;
  const HealthChange change{.amount = action.getInteger(BATTLE_HEALTH_CHANGE),
                            .modifier = action.getInteger(BATTLE_EFFECT_MODIFIER),
                            .sourceType = action.getInteger(BATTLE_EFFECT_TYPE),
                            .critical = action.getBoolean(BATTLE_EFFECT_CRIT)};
  const bool wasDead = pet->isDead();

  pet->setHealth(action.getInteger(BATTLE_PET_CURRENT_HEALTH));
  if (change.amount < 0 && !pet->jumping()) pet->hit();
  showHealthChange(*pet, change);
  screen_->updateButtons({.cooldowns = false});
  logHealthChange(*pet, change);
  if (pet->isDead() != wasDead) showFallOrRevival(*pet);

  const bool isMarkedAsTarget = pet->getTarget();
  if (isMarkedAsTarget && pet->isDead())
    screen_->setCurrentTarget(screen_->getNextAvailableTarget());
}

void BattlePlugin::onManaChange(const ServerObject& action) {
  BattlePet* pet = petOf(action);
  if (!pet) return;
  const int change = action.getInteger(BATTLE_MANA_CHANGE);
  pet->setMana(action.getInteger(BATTLE_PET_CURRENT_MANA));

  pet->makeRoomForTexts(DISPLAY_TEXT_SIZE);
  const auto [x, y] = textPlace(*pet);
  showText(*pet, withSign(change), Text::COLOR_BLUE, {.x = x, .y = y});
  screen_->updateButtons({.cooldowns = false});
  log(*pet, gainsOrLoses(change, action.getInteger(BATTLE_EFFECT_MODIFIER)) + " mana.");
}

void BattlePlugin::onShield(const ServerObject& action) {
  BattlePet* pet = petOf(action);
  if (!pet) return;
  const int before = pet->shieldHealth();
  pet->setShieldHealth(action.getInteger(BATTLE_SHIELD));
  if (pet->shieldHealth() < before) pet->hit();
}

void BattlePlugin::onSkill(const ServerObject& action) {
  BattlePet* pet = petOf(action);
  if (!pet) return;
  const auto skill = pet->petData().petRef()->getSkillRef(action.getInteger(BATTLE_SKILL_ID));
  if (!skill) return;

  // Every skill with an animation of its own uses the second attack.
  const bool usesFirstAttack = skill->animation().empty();
  pet->playAnimation(usesFirstAttack ? PetRef::ANIMATION_ATTACK : PetRef::ANIMATION_ATTACK_TWO);
  pet->setCooldowns(action.getIntegers(BATTLE_PET_COOLDOWNS));
  pet->shout(skill->name());
  log(*pet, " used " + skill->coloredName() + ".");
}

void BattlePlugin::onSkillDisable(const ServerObject& action) {
  const BattlePet* pet = petOf(action);
  if (!pet) return;
  const auto skill = pet->petData().petRef()->getSkillRef(action.getInteger(BATTLE_PET_SKILL_ID));
  if (!skill) return;
  const int turns = action.getInteger(BATTLE_PET_SKILL_DURATION);
  log(*pet, "'s " + skill->coloredName() + " is disabled for " + std::to_string(turns) + " turns.");
}

void BattlePlugin::onCooldowns(const ServerObject& action) {
  BattlePet* pet = petOf(action);
  if (!pet) return;

  std::vector<int> turns = action.getIntegers(BATTLE_PET_COOLDOWNS);
  const bool isOnTurn = pet->getTurn();
  const bool acting = isOnTurn && pet->battlePlayer() == screen_->currentPlayer();
  if (acting) subtractCurrentTurn(turns, *pet);
  pet->setCooldowns(std::move(turns));
  if (acting) screen_->updateButtons();
}

void BattlePlugin::onFX(const ServerObject& action) {
  if (BattlePet* pet = petOf(action))
    playFX(*pet, SkillBook::lookupFX(action.getInteger(BATTLE_FX)));
}

void BattlePlugin::onDefend(const ServerObject& action) {
  BattlePet* pet = petOf(action);
  if (!pet) return;
  pet->setDefending(action.getBoolean(BATTLE_PET_DEFENDING));
  if (!pet->defending()) return log(*pet, " is no longer defending.");

  pet->shout(VariableBook::battleDefendName());
  if (!Droskans::SAVE_STATE().reducedAnimations())
    playFX(*pet, SkillBook::lookupFXLink(VariableBook::battleDefendFX()));
  log(*pet, " is now defending.");
}

void BattlePlugin::onBuffAdd(const ServerObject& action) {
  BattlePet* pet = petOf(action);
  const auto buff = pet ? BattlePetBuff::fromEsObject(action) : nullptr;
  if (!buff) return;
  pet->addBuff(buff);
  screen_->updateButtons({.cooldowns = false});
  log(*pet, " gains " + buff->buffRef().coloredName() + ".");
}

void BattlePlugin::onBuffRemove(const ServerObject& action) {
  BattlePet* pet = petOf(action);
  const auto buff = pet ? pet->removeBuff(action.getInteger(BATTLE_PET_BUFF_INDEX)) : nullptr;
  if (!buff) return;
  screen_->updateButtons({.cooldowns = false});
  log(*pet, "'s " + buff->buffRef().coloredName() + " fades.");
}

void BattlePlugin::onBuffDurations(const ServerObject& action) {
  const BattlePet* pet = petOf(action);
  if (!pet) return;
  for (const ServerObject& entry : action.getObjects(BATTLE_PET_BUFFS)) {
    if (BattlePetBuff* buff = pet->getBuff(entry.getInteger(BATTLE_PET_BUFF_INDEX)))
      buff->setDuration(entry.getInteger(BATTLE_PET_BUFF_DURATION));
  }
}

void BattlePlugin::onPetAdd(const ServerObject& action) {
  BattlePlayer* side = sideOf(action);
  const auto pet = side ? BattlePet::fromEsObject(action) : nullptr;
  if (!pet) return;
  side->addPet(pet);
  log(*side, *pet, " enters the battle.");
}

void BattlePlugin::onPetRemove(const ServerObject& action) {
  const BattlePet* pet = petOf(action);
  if (!pet) return;
  log(*pet, " is removed from the battle.");
  pet->battlePlayer()->removePet(pet->index());
}

void BattlePlugin::onWaveAdvance(const ServerObject& action) {
  const BattlePlayer* computer = screen_->getCPUPlayer();
  const int side = action.getInteger(BATTLE_PLAYER_INDEX, computer ? computer->index() : -1);
  queue_->setPaused(true);  // until the banner of the wave is gone
  screen_->advanceWave(side);
}

void BattlePlugin::onPointChange(const ServerObject& action) {
  BattlePlayer* side = sideOf(action);
  if (!side || !side->isMe()) return;
  const double before = side->points;  // a double, so that the difference can't overflow
  side->points = action.getInteger(BATTLE_POINTS);
  screen_->setPoints(side->points);

  const double change = side->points - before;
  const std::string plus = change >= 0 ? "+" : "";  // numberFormat() only writes a minus sign
  const Rect panel = screen_->child("pointBG").bounds(screen_);
  const FloatingText belowPanel{.x = panel.center().x,
                                .y = panel.bottom() + 5,
                                .scale = DISPLAY_TEXT_BONUS_SCALE,
                                .rise = 35};
  screen_->add(make<Text>(plus + Util::numberFormat(change), Text::COLOR_CYAN, belowPanel));
}

void BattlePlugin::onRevive(const ServerObject& action) {
  const int step = action.getInteger(BATTLE_REVIVE_ACTION);
  if (step == RES_CHECK) screen_->checkRevive();
  if (step != RES_STATUS) return;

  if (action.has(CHARACTER_CREDITS)) player().setCredits(action.getInteger(CHARACTER_CREDITS));
  screen_->reviveStatus(action.getInteger(ACTION_ERROR, 0));
}

void BattlePlugin::onConcede(const ServerObject& action) {
  const BattlePlayer* side = sideOf(action);
  if (!side) return;
  if (side->isMe()) outcome_->concede();
  screen_->battleLog().addText(side->coloredName() + " has conceded.");
}

void BattlePlugin::onComplete(const ServerObject& action) { outcome_->onComplete(sideOf(action)); }

void BattlePlugin::onResults(const ServerObject& action) { outcome_->onResults(action); }

BattlePets BattlePlugin::getTargets(const SkillRef& skill, const BattlePlayer& side) {
  TargetQuery query{.kind = skill.selectTarget(), .side = side};
  query.dead = skill.selectDead();
  query.alive = skill.selectAlive();
  query.checkTargetable = skill.selectAlive();  // fainted pets can't hide
  return getTargets(query);
}

BattlePets BattlePlugin::getTargets(const TargetQuery& query) {
  if (!screen_) return {};

  const BattlePlayer* opponent = screen_->getOpponent(&query.side);
  // Groups around the selected pet end at the first hidden pet.
  const bool stopsAtHidden = query.checkTargetable && refersToSelected(query.kind);

  BattlePets targets;
  for (const auto& pet : groupOf(query, opponent)) {
    if (!asksFor(query, *pet) || pet->hasLeft()) continue;
    if (stopsAtHidden && !pet->isTargetable()) break;
    targets.push_back(pet);
  }

  const bool wantsAll = query.count <= 0;
  return wantsAll ? targets : drawTargets(targets, query.count);
}

// Draws pets at random. The same pet can be drawn several times.
BattlePets BattlePlugin::drawTargets(const BattlePets& pets, int count) {
  if (pets.empty()) return {};
  ZQMRandom* generator = random_ ? &*random_ : nullptr;
  const int last = std::ssize(pets) - 1;

  BattlePets drawn;
  for (int i = 0; i < count; ++i) drawn.push_back(pets[Util::randomInt(0, last, generator)]);
  return drawn;
}
