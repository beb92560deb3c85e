#include "tests/battle/Stadium.h"

namespace {

// Tells the game how many points the player's team has now.
Json teamPoints(int points) {
  return Stadium::action(BattleAction::POINT_CHANGE,
                         {{BATTLE_PLAYER_INDEX, Stadium::OWN}, {BATTLE_POINTS, points}});
}

// In some events, a team can win and lose points during a battle. The server sends the new total,
// and the game shows the difference.
TEST_F(Stadium, WonAndLostPointsAppearWithTheirSign) {
  startBattle(eventBattle(BattleType::TYPE_PVE_EVENT, EventRef::EVENT_TYPE_PVE));

  startShowing({teamPoints(1500)});
  EXPECT_EQ(text("BattleDisplayText/displayTxt"), "+1,500");
  game.untilGone("BattleDisplayText");

  startShowing({teamPoints(1500 - 200)});
  EXPECT_EQ(text("BattleDisplayText/displayTxt"), "-200");
}

}  // namespace
