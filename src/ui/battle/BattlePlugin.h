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
class SkillRef;

// Describes the pets that a skill or an effect can target.
struct TargetQuery {
  int kind;                  // a BattleTarget constant
  const BattlePlayer& side;  // the side that acts
  // Set one of these: `dead` to find fainted pets, or `alive` to find the others. If both or none
  // are set, no pet matches.
  bool dead = false, alive = true;
  // For the kinds that refer to `selected`: stops at the first pet that is hidden by a skill.
  bool checkTargetable = false;
  const BattlePet* selected = nullptr;
  // The number of random targets to draw, or 0 for all. The server draws the same targets.
  int count = 0;
};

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

  // Returns all pets of the group from which the player chooses the target of a skill.
  BattlePets getTargets(const SkillRef& skill, const BattlePlayer& side);
  BattlePets getTargets(const TargetQuery& query);

  Queue& queue() const { return *queue_; }
  bool isIdle() const;  // true if nothing is being replayed and no banner delays the battle
  bool waitingForMessage() const { return waiting_; }
  // True while waiting for the server to play the player's turn.
  bool autoPlayPending() const { return autoPlayPending_; }
  BattleOutcome& outcome() const { return *outcome_; }
  bool battleComplete() const { return outcome_->battleComplete(); }
  bool defeated() const { return outcome_->defeated(); }

 private:
  // Describes how a kind of action is replayed.
  struct Replay {
    int action;
    void (BattlePlugin::*show)(const ServerObject& action);
    double seconds;  // time until the next action, at normal speed
  };
  static const Replay* findReplay(int action);

  void send(int action, ServerObject request = {});
  void onEmptyRoom(int action, const ServerObject& request);
  void await(const ServerObject& request);
  void onNoAnswer(const ServerObject& request);
  void onSilence();
  void onPluginMessageEvent(PluginMessageEvent& event);
  void stopWaiting();
  void parseMessage(const ServerObject& message);
  void parseEsObject(const ServerObject& action);
  void addToReplay(int code, const ServerObject& action);
  double getSkillTime(const ServerObject& action) const;

  BattlePets drawTargets(const BattlePets& pets, int count);
  void unloadUnusedArt();

  // The side and the pet to which an action refers, or null if they don't exist.
  BattlePlayer* sideOf(const ServerObject& action) const;
  BattlePet* petOf(const ServerObject& action) const;

  void onStartBattle(const ServerObject& action);
  void onTimedOut();
  void onCurrentPlayer(const ServerObject& action);
  void onCurrentPet(const ServerObject& action);
  void onHealthChange(const ServerObject& action);
  void onManaChange(const ServerObject& action);
  void onShield(const ServerObject& action);
  void onSkill(const ServerObject& action);
  void onSkillDisable(const ServerObject& action);
  void onCooldowns(const ServerObject& action);
  void onFX(const ServerObject& action);
  void onDefend(const ServerObject& action);
  void onBuffAdd(const ServerObject& action);
  void onBuffRemove(const ServerObject& action);
  void onBuffDurations(const ServerObject& action);
  void onPetAdd(const ServerObject& action);
  void onPetRemove(const ServerObject& action);
  void onWaveAdvance(const ServerObject& action);
  void onPointChange(const ServerObject& action);
  void onRevive(const ServerObject& action);
  void onConcede(const ServerObject& action);
  void onComplete(const ServerObject& action);
  void onResults(const ServerObject& action);

  BattleScreen* screen_;  // owner of this object
  const Ref<Queue> queue_ = make<Queue>();
  const Ref<BattleOutcome> outcome_;
  bool waiting_ = false, autoPlayPending_ = false;
  Ref<Timer> timeout_;  // reports a request that the server hasn't answered
  Ref<Timer> silence_;  // ends the session if the server stays silent
  int turnCount_ = 0;
  std::optional<ZQMRandom> random_;
};
