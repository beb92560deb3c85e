#include "ui/battle/BattlePlugin.h"

#include "Droskans.h"
#include "dalcs/GameDALC.h"
#include "es/Lists.h"
#include "model/lang/LangBook.h"
#include "model/pet/PetData.h"
#include "model/utility/SaveState.h"
#include "model/variable/VariableBook.h"
#include "ui/battle/BattleNotices.h"
#include "ui/battle/BattlePet.h"
#include "ui/battle/BattleScreen.h"
#include "ui/dialog/DialogManager.h"

using namespace EsConstants;

namespace {

bool expectsAnswer(int action) {
  constexpr int NO_RESPONSE_EXPECTED_ACTIONS[] = {
      BattleAction::RESULTS, BattleAction::SKILL_TIMEOUT, BattleAction::AUTO_PLAY,
      BattleAction::NO_ACTIONS_AVAILABLE};
  return std::ranges::count(NO_RESPONSE_EXPECTED_ACTIONS, action) == 0;
}

}  // namespace

BattlePlugin::BattlePlugin(BattleScreen& screen)
    : screen_(&screen),
      outcome_(make<BattleOutcome>(screen)),
      silence_(Timer::every(ServerPlugin::TIMEOUT, this, [this] { onSilence(); })) {
  ServerPlugin::engine().on(event::pluginMessage, this, &BattlePlugin::onPluginMessageEvent);
}

void BattlePlugin::clear() {
  endBonds();
  outcome_->endBonds();
  queue_->clear();
  screen_ = nullptr;
}

bool BattlePlugin::isIdle() const {
  return queue_->isEmpty() && !queue_->movementInProgress() && !queue_->paused();
}

void BattlePlugin::doSendCurrentPet(const BattlePet& pet) {
  send(SEND_CURRENT_PET, ServerObject()
                             .setInteger(BATTLE_TARGET_PLAYER_INDEX, pet.battlePlayer()->index())
                             .setInteger(BATTLE_CURRENT_PET_INDEX, pet.index()));
}

void BattlePlugin::doSkill(const PetSkillRef& skill, const BattlePet* target) {
  const BattlePlayer* side = screen_ ? screen_->currentPlayer() : nullptr;
  const BattlePet* pet = side ? side->currentPet() : nullptr;
  if (!pet) return;

  // Despite its name, PET_NAME contains the id of the pet's kind.
  const int kind = pet->petData().petID();
  ServerObject request;
  request.setInteger(BATTLE_SKILL_ID, skill.id());
  request.setInteger(PET_NAME, kind);
  if (target) {
    request.setInteger(BATTLE_TARGET_PLAYER_INDEX, target->battlePlayer()->index());
    request.setInteger(BATTLE_TARGET_PET_INDEX, target->index());
  }
  send(SKILL, std::move(request));
}

void BattlePlugin::doAutoPlay() {
  if (autoPlayPending_) return;
  autoPlayPending_ = true;
  silence_->restart();
  send(AUTO_PLAY);
}

void BattlePlugin::doReviveBuy() {
  send(REVIVE, ServerObject().setInteger(BATTLE_REVIVE_ACTION, RES_BUY));
}

void BattlePlugin::sendResults() {
  send(RESULTS, ServerObject().setObjects(BATTLE_MESSAGES, {}).setBoolean(BATTLE_DEAD, true));
}

void BattlePlugin::send(int action, ServerObject request) {
  if (!screen_) return;
  request.setInteger(ACTION_TYPE, action);

  const Room* room = ServerPlugin::getRoom(screen_->room().zoneId, screen_->room().id);
  const bool serverHasClosedBattle = !room || room->users.empty();
  if (serverHasClosedBattle) {
    onEmptyRoom(action, request);
  } else {
    ServerPlugin::engine().sendToRoom(*room, std::string(EsPlugins::BATTLE_PLUGIN), request);
    if (expectsAnswer(action)) await(request);
  }

  screen_->updateButtons();
  screen_->battleNotification().hide();
}

// Called for requests that nobody would answer, because the server has closed the battle.
void BattlePlugin::onEmptyRoom(int action, const ServerObject& request) {
  GameDALC::logOrphanBattleRequest(request);
  autoPlayPending_ = false;

  // Let the player leave the battle. A team that can't be revived has lost, too.
  const bool playerIsStuck = action == CONCEDE || action == REVIVE;
  if (!playerIsStuck) return;
  DialogManager::hideLoading();
  outcome_->concede();
  const BattlePlayer* winner = screen_->getCPUPlayer();
  outcome_->onComplete(winner);
}

void BattlePlugin::await(const ServerObject& request) {
  waiting_ = true;
  silence_->restart();
  if (timeout_) timeout_->stop();
  const int seconds = VariableBook::battleTimeoutConstant();
  if (seconds <= 0) return;
  timeout_ = Timer::once(seconds * 1000.0, this, [this, request] { onNoAnswer(request); });
}

// Tells the server about a request that it hasn't answered.
void BattlePlugin::onNoAnswer(const ServerObject& request) {
  send(BattleAction::SKILL_TIMEOUT, ServerObject()
                                        .setObject(EsConstants::SKILL_TIMEOUT, request)
                                        .setObjects(SKILL_TIMEOUT_ALL_ACTIONS, {}));
}

// Disconnects if the server doesn't answer in time. Otherwise, the player could neither act nor
// quit.
void BattlePlugin::onSilence() {
  if (!battleComplete() && (waiting_ || autoPlayPending_)) ServerPlugin::disconnect();
}

void BattlePlugin::onPluginMessageEvent(PluginMessageEvent& event) {
  if (event.plugin != EsPlugins::BATTLE_PLUGIN) return;

  const bool wasWaiting = waiting_ || autoPlayPending_;
  stopWaiting();
  if (!battleComplete()) DialogManager::hideLoading();

  try {
    parseMessage(event.parameters);
  } catch (const std::exception& error) {
    // Disconnect, because the client no longer knows the state of the battle.
    reportError(error);
    return Loop::later(0, this, [] { ServerPlugin::disconnect(); });
  }
  queue_->startMovement();

  // The player can't use abilities while waiting for an answer or watching the replay.
  const bool abilitiesMayChange = wasWaiting || !isIdle();
  if (screen_ && abilitiesMayChange) screen_->updateButtons({.cooldowns = false});
}

void BattlePlugin::stopWaiting() {
  waiting_ = false;
  autoPlayPending_ = false;
  if (timeout_) timeout_->stop();
}

// Handles a message, which is a list of actions or a single action. Skips actions that can't be
// read, but throws if the list itself can't be read.
void BattlePlugin::parseMessage(const ServerObject& message) {
  const auto parse = [this](const ServerObject& action) { parseEsObject(action); };
  if (message.has(MESSAGE_LIST))
    eachObject(message, MESSAGE_LIST, parse);
  else
    guarded([&] { parse(message); });
}

const BattlePlugin::Replay* BattlePlugin::findReplay(int action) {
  using B = BattlePlugin;
  static constexpr Replay replays[] = {
      {CURRENT_PET, &B::onCurrentPet, 0.25},
      {CURRENT_PLAYER, &B::onCurrentPlayer, 0.25},
      {HEALTH_CHANGE, &B::onHealthChange, 0.25},
      {MANA_CHANGE, &B::onManaChange, 0.25},
      {COMPLETE, &B::onComplete, 0.25},
      {SKILL, &B::onSkill, 0},  // getSkillTime() returns the time instead
      {FX, &B::onFX, 0.25},
      {RESULTS, &B::onResults, 0.25},
      {BUFF_ADD, &B::onBuffAdd, 0.1},
      {BUFF_REMOVE, &B::onBuffRemove, 0.1},
      {DEFEND, &B::onDefend, 0.1},
      {CONCEDE, &B::onConcede, 0.1},
      {COOLDOWNS, &B::onCooldowns, 0.1},
      {SKILL_DISABLE, &B::onSkillDisable, 0.1},
      {PET_REMOVE, &B::onPetRemove, 0},
      {PET_ADD, &B::onPetAdd, 0.5},
      {POINT_CHANGE, &B::onPointChange, 0.1},
      {BUFF_DURATIONS, &B::onBuffDurations, 0.1},
      {ADVANCE_WAVE, &B::onWaveAdvance, 0.1},
      {REVIVE, &B::onRevive, 0.1},
      {SHIELD, &B::onShield, 0.1},
  };
  const Replay* found = std::ranges::find(replays, action, &Replay::action);
  return found == std::end(replays) ? nullptr : found;
}

// Handles an action of the server. Most actions wait for their turn in the replay.
void BattlePlugin::parseEsObject(const ServerObject& action) {
  if (action.isString(ACTION_ERROR)) DialogManager::showError(action.getString(ACTION_ERROR));

  const int code = action.getInteger(ACTION_TYPE, 0);
  switch (code) {
    case START_BATTLE:
      return onStartBattle(action);
    case SEND_CURRENT_PET:
      return screen_->updateButtons();
    case BattleAction::SKILL_TIMEOUT:
      return onTimedOut();
    case FX:
      if (!Droskans::SAVE_STATE().reducedAnimations()) addToReplay(code, action);
      break;
    case RESULTS:
      outcome_->takeResults(action);
      addToReplay(code, action);
      break;
    default:
      addToReplay(code, action);
  }
}

// Adds an action to the queue, which replays all actions one after another. Ignores unknown ones.
void BattlePlugin::addToReplay(int code, const ServerObject& action) {
  const Replay* replay = findReplay(code);
  if (!replay) return;

  const double seconds = code == SKILL ? getSkillTime(action) : replay->seconds;
  const double durationFactor = screen_->currentBattleSpeed();
  queue_->insert({.func = [this, replay, action] { (this->*replay->show)(action); },
                  .duration = seconds * durationFactor});
}

// Returns the seconds until the next action. The caller multiplies them by the battle's speed.
double BattlePlugin::getSkillTime(const ServerObject& action) const {
  constexpr double brief = 0.5;
  // If the player has chosen a higher speed, don't wait for the end of the animation. Speeds are
  // factors for durations, so a smaller one is faster.
  const bool isFasterThanNormal = screen_->currentBattleSpeed() < VariableBook::battleSpeed();
  if (isFasterThanNormal) return brief;

  const BattlePet* pet = petOf(action);
  if (!pet) return brief;
  const auto skill = pet->petData().petRef()->getSkillRef(action.getInteger(BATTLE_SKILL_ID, -1));
  if (!skill) return brief;

  const bool hasOwnAnimation = !skill->animation().empty();
  return pet->getAnimationLength(hasOwnAnimation ? skill->animation() : PetRef::ANIMATION_ATTACK);
}

BattlePlayer* BattlePlugin::sideOf(const ServerObject& action) const {
  return screen_->getBattlePlayer(action.getInteger(BATTLE_PLAYER_INDEX, -1));
}

BattlePet* BattlePlugin::petOf(const ServerObject& action) const {
  const BattlePlayer* side = sideOf(action);
  return side ? side->getBattlePet(action.getInteger(BATTLE_PET_INDEX, -1)) : nullptr;
}

// Tells the player that the battle ends because nothing has happened for too long.
void BattlePlugin::onTimedOut() {
  DialogManager::tell(LangBook::lookupString("general", "error"),
                      LangBook::lookupString("plugin", "battle_timeout"), this,
                      [this] { doConcede(); });
}
