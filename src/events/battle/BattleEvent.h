#pragma once

#include <memory>

#include "runtime/core/Dispatcher.h"

class BattleScreen;
class ZoneRef;

// News of a battle's pets and sides, and of battles as they come and go.
class BattleEvent : public Event {
 public:
  // On a pet of the battle; PET_CHANGE on a side whose acting pet is set.
  static constexpr Name HEALTH_CHANGE{"HEALTH_CHANGE"}, MANA_CHANGE{"MANA_CHANGE"},
      SHIELD_CHANGE{"SHIELD_CHANGE"}, DEFEND_CHANGE{"DEFEND_CHANGE"},
      COOLDOWN_CHANGE{"COOLDOWN_CHANGE"}, PET_CHANGE{"PET_CHANGE"};
  // On the main screen: a wipe has covered it or the battle, the battle is over, and the wipe after
  // it has ended.
  static constexpr Name BATTLE_TOGGLE_ON{"BATTLE_TOGGLE_ON"},
      BATTLE_TOGGLE_OFF{"BATTLE_TOGGLE_OFF"}, BATTLE_CLOSED{"BATTLE_CLOSED"},
      BATTLE_CLOSED_TRANSITION_COMPLETE{"BATTLE_CLOSED_TRANSITION_COMPLETE"};
  // On the session controller: the player wants the same battle again, or to go home, and a victory
  // has opened a zone.
  static constexpr Name BATTLE_RESET{"BATTLE_RESET"}, BATTLE_GO_HOME{"BATTLE_GO_HOME"},
      BATTLE_ZONE_COMPLETE{"BATTLE_ZONE_COMPLETE"};

  struct Params {
    int eventType = 0, eventID = 0;            // BATTLE_CLOSED: 0 when it was not for an event
    std::shared_ptr<const ZoneRef> zone = {};  // BATTLE_ZONE_COMPLETE: the one that has opened
  };

  explicit BattleEvent(Name type) : Event(type) {}
  BattleEvent(Name type, Params params) : Event(type), params(std::move(params)) {}

  Params params;
};

// On the battle screen, for whoever acts when the turn changes.
class BattleScreenEvent : public Event {
 public:
  // One turn may raise the first two several times.
  static constexpr Name CURRENT_PLAYER_TURN{"CURRENT_PLAYER_TURN"},
      OPPONENT_PLAYER_TURN{"OPPONENT_PLAYER_TURN"}, UPDATE_MODIFIERS{"UPDATE_MODIFIERS"};

  BattleScreenEvent(BattleScreen& screen, Name type) : Event(type), screen(screen) {}

  BattleScreen& screen;
};
