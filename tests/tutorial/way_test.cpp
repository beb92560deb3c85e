#include <random>

#include "model/pet/PetTeam.h"
#include "runtime/display/Stage.h"
#include "tests/tutorial/Newcomer.h"

using namespace EsConstants;
using testing::IsEmpty;

namespace {

struct Break {
  bool restart;     // else the connection is cut
  int first, last;  // after each of these steps
};

void PrintTo(const Break& each, std::ostream* out) {
  *out << (each.restart ? "restart" : "cut") << each.first << "to" << each.last;
}

class Interrupted : public Newcomer, public testing::WithParamInterface<Break> {};

TEST_P(Interrupted, GoesOnAtTheNextLogIn) {
  const auto [restart, first, last] = GetParam();
  for (int wanted = first; wanted <= last; ++wanted) {
    playTo(wanted);
    if (restart) {
      game.restart();
      logIn();
    } else {
      game.server().control("drop");
      game.click("\"Reconnect\"");
    }
  }
  playTo(ALL_STEPS);
  expectFinished();
}

INSTANTIATE_TEST_SUITE_P(AfterEveryStep, Interrupted,
                         testing::Values(Break{true, 1, 7}, Break{true, 8, 14}, Break{true, 15, 20},
                                         Break{false, 1, 7}, Break{false, 8, 14},
                                         Break{false, 15, 20}));

TEST_F(Newcomer, IsNotShutInByStrayClicksTheBackKeyOrAnotherSize) {
  game.restart({{"platform", "7"}, {"userID", "fern"}});  // which has a back key
  logIn();
  std::mt19937 random(1);
  playTo(ALL_STEPS, [&] {
    game.key("F1");
    if (!game.has("OracleHolder/GameSpriteBG")) return;  // the player is free anyway
    const bool wide = random() % 2;
    game.setSize(wide ? 1120 : 640, 480);
    game.click(Point{double(random() % 640), double(random() % 480)});
  });
  expectFinished();
}

TEST_F(Newcomer, GoesOnAfterEveryReportThatWasRefused) {
  for (int before : {5, 6, 7, 8, 10, 11, 12, 13, 15, 16, 17, 18}) {
    playTo(before);
    game.wait(100);
    refuseNext(CharacterDALC::UPDATE_TUTORIAL_STATUS);
    playTo(before + 1);
  }
  playTo(ALL_STEPS);
  expectFinished();
}

TEST_F(Newcomer, GoesOnWhenTheFirstRailEndsOnlyAfterItsLastBattle) {
  playTo(14);
  const auto transport = std::exchange(DataAccess::transport, [](const ServerObject& request) {
    if (request.getInteger(DALC_ID) != ServerPlugin::CHARACTER_DALC ||
        request.getInteger(ACTION_TYPE) != CharacterDALC::UPDATE_TUTORIAL_COMPLETE.code)
      ServerPlugin::send(request);
  });
  for (int looks = 0; looks < PATIENCE && game.has("BattleScreen"); ++looks) {
    move();
    game.wait(1000);
  }
  game.wait(2000);
  DataAccess::transport = transport;
  ASSERT_FALSE(Character::current()->railManager()->isRailCompleted(1));
  CharacterDALC::doUpdateTutorialCompleted(1);
  playTo(16);
}

TEST_F(Newcomer, KeepsASummonWhoseAnswerWasLost) {
  playTo(17);
  game.server().control("cut 2 " + std::to_string(CharacterDALC::TUTORIAL_GET_RAVADAZO.code));
  playTo(ALL_STEPS, [&] { press("\"Reconnect\""); });
  expectFinished();
}

// Nothing is on the screen before the first step is confirmed.
TEST(FirstStep, IsReportedAgainAfterARefusal) {
  Driver game;
  game.server().control("refuse " + std::to_string(ErrorCode::BAD_CLIENT_DATA) + " 2 27");
  EXPECT_ANY_THROW(game.login("newcomer", true));  // it waits for a screen
  game.click("RevampedDialogWindow/closeBtn");
  game.until("RevampedCharacterCustomizeWindow");
}

TEST_F(Newcomer, MayReconnectWhenAReportGetsNoAnswer) {
  playTo(5);
  game.server().control("silence on");
  for (int looks = 0; looks < PATIENCE && !game.has("\"Reconnect\""); ++looks) {
    move();
    game.wait(1000);
  }
  game.server().control("silence off");
  game.click("\"Reconnect\"");
  playTo(7);
}

// The message would lie under the guide.
TEST_F(Newcomer, ReadsThatTheTeamWasRefusedAndKeepsIt) {
  playTo(11);
  refuseNext(CharacterDALC::SET_TEAM_PETS);
  playTo(12);
  game.click("RevampedDialogWindow/closeBtn");
  game.expect("OracleLarge", "windmill");
  EXPECT_FALSE(Character::current()->getTeamList(PetTeam::TYPE_ATTACK).empty());
}

TEST_F(Newcomer, GetsASummonThatWasRefusedThroughItsQuest) {
  playTo(17);
  refuseNext(CharacterDALC::TUTORIAL_GET_RAVADAZO);
  playTo(18);
  game.click("RevampedDialogWindow/closeBtn");
  playTo(19);
  game.click("HomePageQuestButton/button");
  game.click("gotoButton");
  game.expect("OracleLarge", "Summons");
  playTo(ALL_STEPS);
  expectFinished();
}

TEST_F(Newcomer, SkipsTheLessonsForWhichTheTeamIsTooPoor) {
  game.server().control("set newcomer cha31/0/tea2 [1]");
  game.server().control("set newcomer cha12/0/pet5 [1]");
  playTo(4);
  game.until("ability0");
  EXPECT_FALSE(game.has("OracleHolder"));
  EXPECT_THAT(game.unseenFlaws(), IsEmpty());
}

TEST_F(Newcomer, FightsABattleAgainThatWasLost) {
  playTo(4);
  game.server().control("set newcomer cha31/0/tea2 [3]");
  game.server().data.put("Zone1.xml", R"(<data><zone><difficulty type="story"><nodes><node id="1">
      <battles><battle level="50"><pets><pet id="2" skillSlots="1"/></pets></battle></battles>
      </node></nodes></difficulty></zone></data>)");
  game.server().control("fight newcomer 1 0 1");
  game.clickUntil("ability0", "RevampedDefeatWindow");  // and no revive is offered
  game.click("nextBtn");
  game.untilGone("BattleScreen");
  game.until("ability0");
}

}  // namespace
