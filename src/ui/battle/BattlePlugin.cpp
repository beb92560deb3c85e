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

constexpr int NO_RESPONSE_EXPECTED_ACTIONS[] = {BattleAction::RESULTS, BattleAction::SKILL_TIMEOUT,
                                                BattleAction::AUTO_PLAY,
                                                BattleAction::NO_ACTIONS_AVAILABLE};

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
  if (!side || !side->currentPet()) return;
  ServerObject request;
  request.setInteger(BATTLE_SKILL_ID, skill.id())
      .setInteger(PET_NAME, side->currentPet()->petData().petID());
  if (target)
    request.setInteger(BATTLE_TARGET_PLAYER_INDEX, target->battlePlayer()->index())
        .setInteger(BATTLE_TARGET_PET_INDEX, target->index());
  send(SKILL, std::move(request));
}

void BattlePlugin::doAutoPlay() {
  if (std::exchange(autoPlayPending_, true)) return;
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
  if (room && !room->users.empty()) {
    ServerPlugin::engine().sendToRoom(*room, std::string(EsPlugins::BATTLE_PLUGIN), request);
    if (!std::ranges::count(NO_RESPONSE_EXPECTED_ACTIONS, action)) await(request);
  } else {
    // The room is empty, so the server won't answer. Let the player leave the battle anyway.
    GameDALC::logOrphanBattleRequest(request);
    autoPlayPending_ = false;
    if (action == CONCEDE || action == REVIVE) {
      DialogManager::hideLoading();
      outcome_->concede();
      outcome_->onComplete(screen_->getCPUPlayer());
    }
  }
  screen_->updateButtons();
  screen_->battleNotification().hide();
}

void BattlePlugin::await(Message request) {
  waiting_ = true;
  silence_->restart();
  if (timeout_) timeout_->stop();
  if (VariableBook::battleTimeoutConstant() <= 0) return;
  timeout_ = Timer::once(VariableBook::battleTimeoutConstant() * 1000.0, this, [this, request] {
    send(BattleAction::SKILL_TIMEOUT, ServerObject()
                                          .setObject(EsConstants::SKILL_TIMEOUT, request)
                                          .setObjects(SKILL_TIMEOUT_ALL_ACTIONS, {}));
  });
}

// Disconnects if the server doesn't answer in time. Otherwise, the player could neither act nor
// quit.
void BattlePlugin::onSilence() {
  if (!battleComplete() && (waiting_ || autoPlayPending_)) ServerPlugin::disconnect();
}

void BattlePlugin::onPluginMessageEvent(PluginMessageEvent& event) {
  if (event.plugin != EsPlugins::BATTLE_PLUGIN) return;
  const bool waited = waiting_ || autoPlayPending_;
  waiting_ = autoPlayPending_ = false;
  if (timeout_) timeout_->stop();
  if (!battleComplete()) DialogManager::hideLoading();

  const ServerObject& message = event.parameters;
  try {
    eachObject(message, MESSAGE_LIST, [this](Message action) { parseEsObject(action); });
  } catch (const std::exception& error) {
    // Disconnect after an invalid message, because the client no longer knows the state of the
    // battle.
    reportError(error);
    return Loop::later(0, this, [] { ServerPlugin::disconnect(); });
  }
  if (!message.has(MESSAGE_LIST)) guarded([&] { parseEsObject(message); });
  queue_->startMovement();
  // Disable the abilities during the replay, or enable them again after a rejected move.
  if (screen_ && (waited || !isIdle())) screen_->updateButtons(false);
}

void BattlePlugin::parseEsObject(Message action) {
  using B = BattlePlugin;
  constexpr double atOnce = -1, bySkill = -2;
  static constexpr struct Row {
    int code;
    void (B::*replay)(Message);
    double seconds;  // time until the next action, at normal speed
  } actions[] = {
      {START_BATTLE, &B::onStartBattle, atOnce},
      {CURRENT_PET, &B::forSide<&B::onCurrentPet>, 0.25},
      {CURRENT_PLAYER, &B::onCurrentPlayer, 0.25},
      {HEALTH_CHANGE, &B::forPet<&B::onHealthChange>, 0.25},
      {MANA_CHANGE, &B::forPet<&B::onManaChange>, 0.25},
      {COMPLETE, &B::onComplete, 0.25},
      {SKILL, &B::forPet<&B::onSkill>, bySkill},
      {FX, &B::forPet<&B::onFX>, 0.25},
      {RESULTS, &B::onResults, 0.25},
      {BUFF_ADD, &B::forPet<&B::onBuffAdd>, 0.1},
      {BUFF_REMOVE, &B::forPet<&B::onBuffRemove>, 0.1},
      {DEFEND, &B::forPet<&B::onDefend>, 0.1},
      {CONCEDE, &B::forSide<&B::onConcede>, 0.1},
      {COOLDOWNS, &B::forPet<&B::onCooldowns>, 0.1},
      {SKILL_DISABLE, &B::forPet<&B::onSkillDisable>, 0.1},
      {PET_REMOVE, &B::forPet<&B::onPetRemove>, 0},
      {PET_ADD, &B::forSide<&B::onPetAdd>, 0.5},
      {POINT_CHANGE, &B::forSide<&B::onPointChange>, 0.1},
      {BUFF_DURATIONS, &B::forPet<&B::onBuffDurations>, 0.1},
      {ADVANCE_WAVE, &B::onWaveAdvance, 0.1},
      {SEND_CURRENT_PET, &B::onPetConfirmed, atOnce},
      {BattleAction::SKILL_TIMEOUT, &B::onTimedOut, atOnce},
      {REVIVE, &B::onRevive, 0.1},
      {SHIELD, &B::forPet<&B::onShield>, 0.1},
  };

  if (action.isString(ACTION_ERROR)) DialogManager::showError(action.getString(ACTION_ERROR));
  const Row* row = std::ranges::find(actions, action.getInteger(ACTION_TYPE, 0), &Row::code);
  if (row == std::end(actions)) return;
  if (row->code == FX && Droskans::SAVE_STATE().reducedAnimations()) return;
  if (row->code == RESULTS) outcome_->takeResults(action);
  if (row->seconds == atOnce) return (this->*row->replay)(action);
  const double seconds = row->seconds == bySkill ? getSkillTime(action) : row->seconds;
  queue_->insert({[this, row, action] { (this->*row->replay)(action); },
                  seconds * screen_->currentBattleSpeed()});
}

double BattlePlugin::getSkillTime(Message action) const {
  constexpr double brief = 0.5;
  if (screen_->currentBattleSpeed() < VariableBook::battleSpeed()) return brief;
  const BattlePet* pet = petOf(action);
  const auto skill =
      pet ? pet->petData().petRef()->getSkillRef(action.getInteger(BATTLE_SKILL_ID, -1)) : nullptr;
  if (!skill) return brief;
  return pet->getAnimationLength(skill->animation().empty() ? PetRef::ANIMATION_ATTACK
                                                            : skill->animation());
}

BattlePlayer* BattlePlugin::sideOf(Message action) const {
  return screen_->getBattlePlayer(action.getInteger(BATTLE_PLAYER_INDEX, -1));
}

BattlePet* BattlePlugin::petOf(Message action) const {
  const BattlePlayer* side = sideOf(action);
  return side ? side->getBattlePet(action.getInteger(BATTLE_PET_INDEX, -1)) : nullptr;
}

void BattlePlugin::onPetConfirmed(Message) { screen_->updateButtons(); }

void BattlePlugin::onTimedOut(Message) {
  DialogManager::tell(LangBook::lookupString("general", "error"),
                      LangBook::lookupString("plugin", "battle_timeout"), this,
                      [this] { doConcede(); });
}
