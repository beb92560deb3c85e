#include "tests/battle/Stadium.h"

namespace {

// Tells the game how many points the player's team has now.
Json teamPoints(int points) {
  return Stadium::action(BattleAction::POINT_CHANGE,
                         {{BATTLE_PLAYER_INDEX, Stadium::OWN}, {BATTLE_POINTS, points}});
}

// In some events, a team can win and lose points during a battle.
TEST_F(Stadium, WonAndLostPointsAppearWithTheirSign) {
  startBattle(battleMessage(BattleType::TYPE_PVE_EVENT, eventOf(EventRef::EVENT_TYPE_PVE)));

  serverSends({teamPoints(1500)}, 500);
  EXPECT_EQ(text("BattleDisplayText/displayTxt"), "+1,500");

  game.wait(4000);  // the text disappears
  serverSends({teamPoints(1000)}, 500);
  EXPECT_EQ(text("BattleDisplayText/displayTxt"), "-500");
}

}  // namespace
