#pragma once

#include <optional>

#include "es/BattleAction.h"
#include "model/utility/Queue.h"
#include "runtime/core/Loop.h"
#include "ui/battle/BattleOutcome.h"
#include "ui/battle/BattlePlayer.h"
#include "utility/ZQMRandom.h"

class PetSkillRef;
class PluginMessageEvent;

// Connects a battle to its room on the server. Sends the player's choices and replays the server's
// actions one at a time, so that the player can follow them. BattleReplay.cpp implements the
// actions.
class BattlePlugin : public Object, public BattleAction {
 public:
  explicit BattlePlugin(BattleScreen& screen);
  // Stops sending, receiving and replaying.
  void clear();

  void doSendCurrentPet(const BattlePet& pet);
  void doSkill(const PetSkillRef& skill, const BattlePet* target = nullptr);
  void doDefend() { send(DEFEND); }
  void doConcede() { send(CONCEDE); }
  void doAutoPlay();
  void doReviveBuy();
  void sendResults();  // call when all of the player's pets have fainted

  // Returns the possible targets of a skill. `kind` is a BattleTarget constant. If `count` is
  // positive, returns that many random targets, which are the same as on the server.
  BattlePets getTargets(int kind, int count, const BattlePlayer& side, bool dead, bool alive,
                        bool checkTargetable, const BattlePet* selected = nullptr);

  Queue& queue() const { return *queue_; }
  bool isIdle() const;  // true if nothing is being replayed and no banner delays the battle
  bool waitingForMessage() const { return waiting_; }
  // True while waiting for the server to play the player's turn.
  bool autoPlayPending() const { return autoPlayPending_; }
  BattleOutcome& outcome() const { return *outcome_; }
  bool battleComplete() const { return outcome_->battleComplete(); }
  bool defeated() const { return outcome_->defeated(); }

 private:
  using Message = const ServerObject&;

  void send(int action, ServerObject request = {});
  void await(Message request);
  void onPluginMessageEvent(PluginMessageEvent& event);
  void parseEsObject(Message action);
  double getSkillTime(Message action) const;
  void onSilence();

  BattlePlayer* sideOf(Message action) const;
  BattlePet* petOf(Message action) const;
  // forSide() and forPet() call the handler only if the side or pet exists.
  template <void (BattlePlugin::*replay)(BattlePlayer&, Message)>
  void forSide(Message action) {
    if (BattlePlayer* side = sideOf(action)) (this->*replay)(*side, action);
  }
  template <void (BattlePlugin::*replay)(BattlePet&, Message)>
  void forPet(Message action) {
    if (BattlePet* pet = petOf(action)) (this->*replay)(*pet, action);
  }

  void onStartBattle(Message action);
  void onCurrentPlayer(Message action);
  void onComplete(Message action) { outcome_->onComplete(sideOf(action)); }
  void onResults(Message action) { outcome_->onResults(action); }
  void onWaveAdvance(Message action);
  void onRevive(Message action);
  void onPetConfirmed(Message);
  void onTimedOut(Message);
  void onCurrentPet(BattlePlayer& side, Message action);
  void onConcede(BattlePlayer& side, Message);
  void onPetAdd(BattlePlayer& side, Message action);
  void onPointChange(BattlePlayer& side, Message action);
  void onHealthChange(BattlePet& pet, Message action);
  void onManaChange(BattlePet& pet, Message action);
  void onSkill(BattlePet& pet, Message action);
  void onFX(BattlePet& pet, Message action);
  void onBuffAdd(BattlePet& pet, Message action);
  void onBuffRemove(BattlePet& pet, Message action);
  void onBuffDurations(BattlePet& pet, Message action);
  void onDefend(BattlePet& pet, Message action);
  void onCooldowns(BattlePet& pet, Message action);
  void onSkillDisable(BattlePet& pet, Message action);
  void onPetRemove(BattlePet& pet, Message);
  void onShield(BattlePet& pet, Message action);

  BattleScreen* screen_;  // owner of this object
  const Ref<Queue> queue_ = make<Queue>();
  const Ref<BattleOutcome> outcome_;
  bool waiting_ = false, autoPlayPending_ = false;
  Ref<Timer> timeout_, silence_;
  int turnCount_ = 0;
  std::optional<ZQMRandom> random_;
};
