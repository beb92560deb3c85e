#pragma once

#include <memory>

#include "runtime/core/Dispatcher.h"

class BattleScreen;
class ZoneRef;

// Events about pets and teams in a battle, and about the battle as a whole.
class BattleEvent : public Event {
 public:
  // Dispatched by a pet in a battle. PET_CHANGE is dispatched by a team when its acting pet
  // changes.
  static constexpr Name HEALTH_CHANGE{"HEALTH_CHANGE"}, MANA_CHANGE{"MANA_CHANGE"},
      SHIELD_CHANGE{"SHIELD_CHANGE"}, DEFEND_CHANGE{"DEFEND_CHANGE"},
      COOLDOWN_CHANGE{"COOLDOWN_CHANGE"}, PET_CHANGE{"PET_CHANGE"};
  // Dispatched by the main screen when a battle appears, disappears or ends, and when the
  // transition back to the main screen is complete.
  static constexpr Name BATTLE_TOGGLE_ON{"BATTLE_TOGGLE_ON"},
      BATTLE_TOGGLE_OFF{"BATTLE_TOGGLE_OFF"}, BATTLE_CLOSED{"BATTLE_CLOSED"},
      BATTLE_CLOSED_TRANSITION_COMPLETE{"BATTLE_CLOSED_TRANSITION_COMPLETE"};
  // Dispatched by Project when the player wants to repeat a battle or go to the home page, and when
  // a victory has unlocked a zone.
  static constexpr Name BATTLE_RESET{"BATTLE_RESET"}, BATTLE_GO_HOME{"BATTLE_GO_HOME"},
      BATTLE_ZONE_COMPLETE{"BATTLE_ZONE_COMPLETE"};

  struct Params {
    int eventType = 0, eventID = 0;            // set for BATTLE_CLOSED after an event battle
    std::shared_ptr<const ZoneRef> zone = {};  // unlocked zone, set for BATTLE_ZONE_COMPLETE
  };

  explicit BattleEvent(Name type) : Event(type) {}
  BattleEvent(Name type, Params params) : Event(type), params(std::move(params)) {}

  Params params;
};

// Dispatched by the battle screen at the start of a turn.
class BattleScreenEvent : public Event {
 public:
  // The first two may be dispatched several times in a turn.
  static constexpr Name CURRENT_PLAYER_TURN{"CURRENT_PLAYER_TURN"},
      OPPONENT_PLAYER_TURN{"OPPONENT_PLAYER_TURN"}, UPDATE_MODIFIERS{"UPDATE_MODIFIERS"};

  BattleScreenEvent(BattleScreen& screen, Name type) : Event(type), screen(screen) {}

  BattleScreen& screen;
};
