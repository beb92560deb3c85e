#pragma once

// Action codes of the messages in a battle room.
struct BattleAction {
  enum {
    START_BATTLE = 1,
    CURRENT_PET,
    CURRENT_PLAYER,
    HEALTH_CHANGE,
    MANA_CHANGE,
    COMPLETE,
    SKILL,
    FX,
    RESULTS,
    BUFF_ADD,
    BUFF_REMOVE,
    DEFEND,
    CONCEDE,
    COOLDOWNS,
    SKILL_DISABLE,
    AUTO_PLAY,
    PET_REMOVE,
    PET_ADD,
    POINT_CHANGE,
    BUFF_DURATIONS,
    ADVANCE_WAVE,
    SEND_CURRENT_PET,
    NEXT_PLAYER,
    SKILL_TIMEOUT,
    NO_ACTIONS_AVAILABLE,
    REVIVE,
    SHIELD
  };
  // Steps of REVIVE: the server's offer, the purchase and its result.
  enum { RES_CHECK, RES_BUY, RES_STATUS };
};
