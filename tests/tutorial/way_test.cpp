#include <random>
#include <set>

#include "model/pet/PetTeam.h"
#include "runtime/display/Stage.h"
#include "tests/tutorial/Newcomer.h"

using namespace EsConstants;
using testing::IsEmpty;

namespace {

// Interrupts the game after each step of a range.
struct Break {
  Interruption interruption;
  int firstStep, lastStep;
};

const char* nameOf(Interruption interruption) {
  return interruption == RESTART ? "restart" : "cut";
}

void PrintTo(const Break& each, std::ostream* out) {
  *out << nameOf(each.interruption) << each.firstStep << "to" << each.lastStep;
}

class Interrupted : public Newcomer, public testing::WithParamInterface<Break> {};

TEST_P(Interrupted, ContinuesAtNextLogIn) {
  const auto [interruption, firstStep, lastStep] = GetParam();

  for (int step = firstStep; step <= lastStep; ++step) {
    playTo(step);
    interrupt(interruption);
  }
  playTo(ALL_STEPS);

  expectFinished();
}

INSTANTIATE_TEST_SUITE_P(AfterEveryStep, Interrupted,
                         testing::Values(Break{RESTART, 1, 7}, Break{RESTART, 8, 14},
                                         Break{RESTART, 15, 20}, Break{LOST_CONNECTION, 1, 7},
                                         Break{LOST_CONNECTION, 8, 14},
                                         Break{LOST_CONNECTION, 15, 20}));

struct Midway {
  const char* platform;
  Interruption interruption;
  int first;  // first scene to interrupt, followed by every third one
};

void PrintTo(const Midway& each, std::ostream* out) {
  *out << nameOf(each.interruption) << each.first << "on" << each.platform;
}

class InterruptedMidway : public Newcomer, public testing::WithParamInterface<Midway> {
 protected:
  // Describes what the player sees: the step, the open windows and the words of the guide.
  std::string scene() {
    std::string scene = std::to_string(step());
    for (const char* window : {"BattleScreen", "RevampedVictoryWindow", "DialogPopup",
                               "JobCompletePopup", "RevampedQuestWindow", "PetModifiersWindow",
                               "RevampedShopPage", "RevampedShopItemsRecievedPage"})
      if (game.has(window)) scene += window;
    if (game.has("OracleHolder")) scene += Sight::textsOf(game.find("OracleHolder"));
    return scene;
  }
};

// An interrupted scene may not appear again, so each run interrupts only one scene in three.
TEST_P(InterruptedMidway, ContinuesAtNextLogIn) {
  const auto [platform, interruption, first] = GetParam();
  startOn(platform);

  std::set<std::string> seen;
  playTo(ALL_STEPS, [&] {
    const bool isNew = seen.insert(scene()).second;
    if (isNew && std::ssize(seen) % 3 == first) interrupt(interruption);
  });

  expectFinished();
}

INSTANTIATE_TEST_SUITE_P(InEveryScene, InterruptedMidway,
                         testing::Values(Midway{"0", RESTART, 0}, Midway{"1", RESTART, 1},
                                         Midway{"7", RESTART, 2}, Midway{"7", LOST_CONNECTION, 0},
                                         Midway{"0", LOST_CONNECTION, 1},
                                         Midway{"1", LOST_CONNECTION, 2}));

class Restless : public Newcomer, public testing::WithParamInterface<int> {};

TEST_P(Restless, NeverGetsStuck) {
  const int seed = GetParam();
  std::mt19937 random(seed);
  const auto oneOf = [&random]<class T>(std::initializer_list<T> all) {
    return all.begin()[random() % all.size()];
  };
  startOn(std::array{"0", "1", "7"}[seed % 3]);
  slowDown(oneOf({0.0, 0.3, 1.5}));

  const auto pressBackKey = [&] {
    // Don't always go back from the name window, or the player will never get past it.
    if (!game.has("RevampedCharacterCustomizeWindow") || random() % 2) game.key("F1");
  };
  const auto clickAnywhereInNewSize = [&] {
    const auto [width, height] = oneOf({std::pair{800, 480}, {640, 480}, {1120, 480}, {480, 800}});
    game.setSize(width, height);
    game.click(Point{double(random() % width), double(random() % height)});
  };
  playTo(ALL_STEPS, [&] {
    doubleClickGap = oneOf({0, 60, 250});
    pressBackKey();
    if (random() % 2 == 0) clickAnywhereInNewSize();
  });
  game.wait(4000);

  expectFinished();
}

INSTANTIATE_TEST_SUITE_P(WithStrayClicksTheBackKeyAndOtherSizes, Restless, testing::Range(0, 6));

TEST_F(Newcomer, ContinuesAfterEveryRejectedReport) {
  for (int before : {5, 6, 7, 8, 10, 11, 12, 13, 15, 16, 17, 18}) {
    playTo(before);
    game.wait(100);
    refuseNext(game.server(), CharacterDALC::UPDATE_TUTORIAL_STATUS, ErrorCode::BAD_CLIENT_DATA);
    playTo(before + 1);
  }
  playTo(ALL_STEPS);
  expectFinished();
}

TEST_F(Newcomer, ContinuesWhenFirstRailEndsAfterLastBattle) {
  constexpr int firstRail = TutorialRailManager::TUTORIAL_RAIL;
  playTo(14);

  // Hold back the message that ends the rail until the battle has closed.
  const auto transport = DataAccess::transport;
  DataAccess::transport = [](const ServerObject& request) {
    const bool endsRail =
        request.getInteger(DALC_ID) == ServerPlugin::CHARACTER_DALC &&
        request.getInteger(ACTION_TYPE) == CharacterDALC::UPDATE_TUTORIAL_COMPLETE.code;
    if (!endsRail) ServerPlugin::send(request);
  };
  for (int seconds = 0; seconds < TIMEOUT && game.has("BattleScreen"); ++seconds) {
    move();
    game.wait(1000);
  }
  game.wait(2000);
  DataAccess::transport = transport;
  ASSERT_FALSE(Character::current()->railManager()->isRailCompleted(firstRail));

  CharacterDALC::doUpdateTutorialCompleted(firstRail);

  playTo(16);  // the first step of the second rail
}

TEST_F(Newcomer, KeepsSummonedPetWhoseAnswerWasLost) {
  playTo(17);
  dropNextReply(game.server(), CharacterDALC::TUTORIAL_GET_RAVADAZO);
  playTo(ALL_STEPS, [&] { press("\"Reconnect\""); });
  expectFinished();
}

TEST_F(Newcomer, SeesLessonDespiteDoubleClick) {
  playTo(18);
  playUntil("JobCompletePopup");
  playUntil("OracleHolder/target");
  doubleClickGap = 200;
  click(game.aim("backBtn"));
  game.wait(1000);
  game.expect("OracleLarge", "road");
}

TEST_F(Newcomer, SeesStoryAfterBattleBeforeGuide) {
  playUntil("RevampedVictoryWindow");
  game.wait(3000);
  game.click("nextBtn");
  game.until("DialogPopup");

  for (int frame = 0; frame < 30; ++frame) {
    ASSERT_FALSE(game.has("OracleLarge"));
    // Click a button behind the dialogue.
    if (frame == 7) game.click(Sight::shownBox(game.find("node2/battleBtn")).center());
    game.wait(34);
  }

  game.wait(2000);
  game.expect("DialogPopup");
}

TEST_F(Newcomer, StaysOnMapWhileStepIsConfirmed) {
  playTo(10);
  slowDown(2);
  playUntil("OracleSmall\"taller\"");
  move();
  game.wait(600);
  EXPECT_FALSE(press("HomePageQuestButton/button"));
  playTo(13);
}

TEST_F(Newcomer, SeesFightButtonDuringTeamLesson) {
  playTo(19);
  game.click("zone1/hitbox");
  game.click("node4/battleBtn");
  game.expect("OracleSmall", "Drag");
  EXPECT_FALSE(Sight::shownBox(game.find("OracleSmall"))
                   .intersects(Sight::shownBox(game.find("fightIcon"))));
  game.click("RevampedPreBattleSelectWindow/closeBtn");
  game.gone("RevampedPreBattleSelectWindow");
  game.expect("OracleHolder/target");
}

TEST_F(Newcomer, SeesWaveNumberDuringItsLesson) {
  playTo(12);
  playUntil("OracleLarge\"waves\"");
  game.wait(1000);
  game.check();
}

// The screen stays empty until the server confirms the first step.
TEST(FirstStep, IsReportedAgainAfterError) {
  Driver game;
  refuseNext(game.server(), CharacterDALC::UPDATE_TUTORIAL_STATUS, ErrorCode::BAD_CLIENT_DATA);
  EXPECT_ANY_THROW(game.login("newcomer", {.keepWindows = true}));  // no screen appears
  game.click("RevampedDialogWindow/closeBtn");
  game.until("RevampedCharacterCustomizeWindow");
}

class GarbledName : public testing::TestWithParam<const char*> {
 protected:
  void enterName(const std::string& name) {
    game.click("nameTxt");
    game.type(name);
    game.key("ENTER");
    game.wait(2000);
  }

  Driver game;
};

// With both seeds, the server's messages lack required fields after the player has chosen a name.
TEST_P(GarbledName, OffersReconnect) {
  game.login("newcomer", {.keepWindows = true});
  game.server().control(std::string("garble ") + GetParam());
  enterName("Momo17");
  ASSERT_TRUE(game.has("RevampedCharacterCustomizeWindow")) << game.tree();
  if (game.has("RevampedDialogWindow")) game.click("RevampedDialogWindow/closeBtn");

  enterName("Momo18");
  game.click("\"Reconnect\"");

  game.server().control("garble 0 0");
  game.until("OracleLarge");
  EXPECT_EQ(Character::current()->name(), "Momo17");
}

INSTANTIATE_TEST_SUITE_P(Seeds, GarbledName, testing::Values("52 4", "64 4"));

TEST_F(Newcomer, CanReconnectWhenReportIsNotAnswered) {
  playTo(5);
  game.server().control("silence on");
  for (int looks = 0; looks < TIMEOUT && !game.has("\"Reconnect\""); ++looks) {
    move();
    game.wait(1000);
  }
  game.server().control("silence off");
  game.click("\"Reconnect\"");
  playTo(7);
}

// The guide would hide the error message, so the message must appear first.
TEST_F(Newcomer, SeesErrorWhenTeamIsRejectedAndKeepsTeam) {
  playTo(11);
  refuseNext(game.server(), CharacterDALC::SET_TEAM_PETS, ErrorCode::BAD_CLIENT_DATA);
  playTo(12);
  game.click("RevampedDialogWindow/closeBtn");
  game.expect("OracleLarge", "windmill");
  EXPECT_FALSE(Character::current()->getTeamList(PetTeam::TYPE_ATTACK).empty());
}

TEST_F(Newcomer, IsGuidedBackToRejectedSummon) {
  playTo(17);
  refuseNext(game.server(), CharacterDALC::TUTORIAL_GET_RAVADAZO, ErrorCode::BAD_CLIENT_DATA);
  playTo(ALL_STEPS);
  expectFinished();
}

TEST_F(Newcomer, ContinuesWhenSummonGivesNoPet) {
  playTo(17);
  game.server().control("set newcomer _gift true");
  playTo(ALL_STEPS);
  game.wait(1000);
  EXPECT_TRUE(Character::current()->railManager()->tutorialComplete());
  EXPECT_FALSE(game.has("OracleHolder"));
}

TEST_F(Newcomer, SkipsLessonsThatTeamCannotFollow) {
  game.server().control("set newcomer cha31/0/tea2 [1]");
  game.server().control("set newcomer cha12/0/pet5 [1]");
  playTo(4);
  game.until("ability0");
  EXPECT_FALSE(game.has("OracleHolder"));
  EXPECT_THAT(game.unseenFlaws(), IsEmpty());
}

TEST_F(Newcomer, RepeatsLostBattle) {
  playTo(4);
  game.server().control("set newcomer cha31/0/tea2 [3]");
  game.server().data.put("Zone1.xml", R"(<data><zone><difficulty type="story"><nodes><node id="1">
      <battles><battle level="50"><pets><pet id="2" skillSlots="1"/></pets></battle></battles>
      </node></nodes></difficulty></zone></data>)");
  game.server().control("fight newcomer 1 0 1");
  game.clickUntil("ability0", "RevampedDefeatWindow");  // without an offer to revive
  game.click("nextBtn");
  game.untilGone("BattleScreen");
  game.until("ability0");
}

}  // namespace
