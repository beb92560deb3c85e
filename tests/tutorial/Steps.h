#pragma once

// The steps of the tutorial, named after what the player does. They belong to two rails. The second
// rail begins after the third battle.
enum Step {
  STORY = 1,
  NAME,
  FIRST_ATTACK,
  LONG_PRESS,
  FIRST_BATTLE,
  FIRST_QUEST,
  SECOND_NODE,
  STRENGTHS,
  ELEMENTS,
  SECOND_BATTLE,
  EXPERIENCE,
  NEXT_QUEST,
  THIRD_NODE,
  WAVES,
  THIRD_BATTLE,
  QUEST_REWARD,
  WAY_HOME,
  SUMMON,
  WAY_BACK_TO_MAP,
  NEW_TEAM,
  END
};
constexpr int MAIN_STEPS = THIRD_BATTLE;
