#include "tests/battle/Stadium.h"

// In some events, the player's team has points, which can rise and fall during a battle.
TEST_F(Stadium, ChangeOfPointsAppearsWithOneSign) {
  const auto pointsBecome = [](int points) {
    return action(A::POINT_CHANGE, {{BATTLE_PLAYER_INDEX, OWN}, {BATTLE_POINTS, points}});
  };
  startBattle(battleMessage(BattleType::TYPE_PVE_EVENT, eventOf(EventRef::EVENT_TYPE_PVE)));

  serverSends({pointsBecome(1500)}, 500);
  EXPECT_EQ(text("BattleDisplayText/displayTxt"), "+1,500");

  game.wait(4000);  // the first change disappears
  serverSends({pointsBecome(300)}, 500);
  EXPECT_EQ(text("BattleDisplayText/displayTxt"), "-1,200");
}
