#include <random>
#include <set>

#include "model/pet/PetTeam.h"
#include "runtime/display/Stage.h"
#include "tests/tutorial/Newcomer.h"

using namespace EsConstants;
using testing::IsEmpty;

namespace {

const char* nameOf(Interruption interruption) {
  return interruption == RESTART ? "restart" : "cut";
}

class Interrupted : public Newcomer, public testing::WithParamInterface<Interruption> {};

TEST_P(Interrupted, ContinuesAtNextLogIn) {
  for (int step = STORY; step <= ALL_STEPS; ++step) {
    playThrough(step);
    interrupt(GetParam());
  }

  expectFinished();
}

INSTANTIATE_TEST_SUITE_P(AfterEveryStep, Interrupted, testing::Values(RESTART, LOST_CONNECTION));

// Interrupts the game in every third scene.
struct Midway {
  const char* platform;
  Interruption interruption;
  int remainder;  // number of the interrupted scenes, modulo 3
};

void PrintTo(const Midway& each, std::ostream* out) {
  *out << nameOf(each.interruption) << each.remainder << "on" << each.platform;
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

// The game may skip the rest of an interrupted scene. Three runs interrupt different scenes, so
// that each scene is also played to its end.
TEST_P(InterruptedMidway, ContinuesAtNextLogIn) {
  const auto [platform, interruption, remainder] = GetParam();
  startOn(platform);

  std::set<std::string> seen;
  playThrough(ALL_STEPS, [&] {
    const bool isNew = seen.insert(scene()).second;
    const bool isChosen = std::ssize(seen) % 3 == remainder;
    if (isNew && isChosen) interrupt(interruption);
  });

  expectFinished();
}

INSTANTIATE_TEST_SUITE_P(InEveryScene, InterruptedMidway,
                         testing::Values(Midway{"0", RESTART, 0}, Midway{"1", RESTART, 1},
                                         Midway{"7", RESTART, 2}, Midway{"7", LOST_CONNECTION, 0},
                                         Midway{"0", LOST_CONNECTION, 1},
                                         Midway{"1", LOST_CONNECTION, 2}));

class Restless : public Newcomer, public testing::WithParamInterface<int> {};

// Before each move, the player presses the back key and sometimes clicks a random place. Platform,
// connection and screen size vary, too.
TEST_P(Restless, NeverGetsStuck) {
  const int seed = GetParam();
  std::mt19937 random(seed);
  const auto oneOf = [&random]<class T>(std::initializer_list<T> all) {
    return all.begin()[random() % all.size()];
  };
  const char *web = "0", *phone = "1", *desktop = "7";
  startOn(std::array{web, phone, desktop}[seed % 3]);
  delayRequests(oneOf({0.0, 0.3, 1.5}));

  const auto pressBackKey = [&] {
    // Don't always go back from the name window, or the player will never get past it.
    if (!game.has("RevampedCharacterCustomizeWindow") || random() % 2) game.key("F1");
  };
  const auto clickAnywhereInNewSize = [&] {
    const auto [width, height] = oneOf({std::pair{800, 480}, {640, 480}, {1120, 480}, {480, 800}});
    game.setSize(width, height);
    game.click(Point{double(random() % width), double(random() % height)});
  };
  playThrough(ALL_STEPS, [&] {
    doubleClickGap = oneOf({0, 60, 250});
    pressBackKey();
    if (random() % 2 == 0) clickAnywhereInNewSize();
  });
  game.wait(4000);

  expectFinished();
}

INSTANTIATE_TEST_SUITE_P(WithStrayClicksTheBackKeyAndOtherSizes, Restless, testing::Range(0, 6));

// The server completes the other steps without a report, for example when the player wins a battle.
constexpr Step reportedSteps[] = {FIRST_QUEST,  SECOND_NODE, STRENGTHS,  ELEMENTS,
                                  EXPERIENCE,   NEXT_QUEST,  THIRD_NODE, WAVES,
                                  QUEST_REWARD, WAY_HOME,    SUMMON,     WAY_BACK_TO_MAP};

TEST_F(Newcomer, ContinuesAfterEveryRejectedReport) {
  for (const Step reported : reportedSteps) {
    playThrough(reported - 1);
    game.wait(100);
    refuseNext(game.server(), CharacterDALC::UPDATE_TUTORIAL_STATUS, ErrorCode::BAD_CLIENT_DATA);
    playThrough(reported);
  }

  playThrough(ALL_STEPS);
  expectFinished();
}

// Sends all requests to the server, except for the one that ends a rail.
void holdBackEndOfRail(const ServerObject& request) {
  const bool endsRail =
      request.getInteger(DALC_ID) == ServerPlugin::CHARACTER_DALC &&
      request.getInteger(ACTION_TYPE) == CharacterDALC::UPDATE_TUTORIAL_COMPLETE.code;
  if (!endsRail) ServerPlugin::send(request);
}

// On a slow connection, the third battle may have closed before its rail ends.
TEST_F(Newcomer, ContinuesWhenFirstRailEndsAfterLastBattle) {
  constexpr int firstRail = TutorialRailManager::TUTORIAL_RAIL;
  playThrough(WAVES);
  DataAccess::transport = holdBackEndOfRail;
  playUntilGone("BattleScreen");
  game.wait(2000);
  ASSERT_FALSE(Character::current()->railManager()->isRailCompleted(firstRail));

  DataAccess::transport = ServerPlugin::send;
  CharacterDALC::doUpdateTutorialCompleted(firstRail);

  playThrough(QUEST_REWARD);  // the first step of the second rail
}

// The server has given the pet, but its answer doesn't reach the game.
TEST_F(Newcomer, KeepsSummonedPetWhoseAnswerWasLost) {
  constexpr int summonedPet = 14;
  winFirstBattles(3);
  restartAfter(WAY_HOME);  // the summon comes next
  dropNextReply(game.server(), CharacterDALC::TUTORIAL_GET_RAVADAZO);

  const auto reconnectIfAsked = [&] { press("\"Reconnect\""); };
  playThrough(ALL_STEPS, reconnectIfAsked);

  EXPECT_TRUE(Character::current()->getPetByID(summonedPet));
}

// The first victory is followed by a conversation of the story, and then by a lesson on the map.
TEST_F(Newcomer, SeesStoryAfterBattleBeforeGuide) {
  playUntil("RevampedVictoryWindow");
  game.wait(3000);
  game.click("nextBtn");
  game.until("DialogPopup");

  // The guide mustn't appear even for a moment.
  const auto expectNoGuide = [this](int frames) {
    for (int frame = 0; frame < frames; ++frame) {
      ASSERT_FALSE(game.has("OracleLarge"));
      game.wait(34);
    }
  };
  expectNoGuide(7);
  // The conversation must also block clicks on the map while it fades in.
  game.click(Sight::shownBox(game.find("node2/battleBtn")).center());
  expectNoGuide(23);
  game.wait(2000);
  game.expect("DialogPopup");
}

// Closing the profile of the new pet completes a step. The next one starts when the server has
// confirmed it.
TEST_F(Newcomer, CannotOpenQuestsWhileStepIsConfirmed) {
  playThrough(SECOND_BATTLE);
  delayRequests(2);
  playUntil("OracleSmall\"taller\"");  // the guide asks the player to close the profile

  move();  // closes it
  game.wait(600);

  EXPECT_FALSE(press("HomePageQuestButton/button"));
  playThrough(THIRD_NODE);
}

TEST_F(Newcomer, SeesFightButtonDuringTeamLesson) {
  winFirstBattles(3);
  game.server().control("give newcomer pet 14 1");  // the guide asks the player to drag it
  restartAfter(WAY_BACK_TO_MAP);

  game.click("node4/battleBtn");

  game.expect("OracleSmall", "Drag");
  const Rect guide = Sight::shownBox(game.find("OracleSmall"));
  EXPECT_FALSE(guide.intersects(Sight::shownBox(game.find("fightIcon"))));
}

TEST_F(Newcomer, IsRemindedOfBattleAfterClosingTeamEditor) {
  winFirstBattles(3);
  restartAfter(WAY_BACK_TO_MAP);

  game.click("node4/battleBtn");
  game.click("RevampedPreBattleSelectWindow/closeBtn");
  game.gone("RevampedPreBattleSelectWindow");

  game.expect("OracleHolder/target");  // an arrow at the battle's button
}

TEST_F(Newcomer, SeesWaveNumberDuringItsLesson) {
  playThrough(NEXT_QUEST);
  playUntil("OracleLarge\"waves\"");
  game.wait(1000);

  game.check();  // fails if the guide hides the text that she points at
}

// The screen stays empty until the server confirms the first step.
TEST(FirstStep, IsReportedAgainAfterError) {
  Driver game;
  refuseNext(game.server(), CharacterDALC::UPDATE_TUTORIAL_STATUS, ErrorCode::BAD_CLIENT_DATA);
  EXPECT_ANY_THROW(game.login("newcomer", {.keepWindows = true}));  // no screen appears
  game.click("RevampedDialogWindow/closeBtn");
  game.until("RevampedCharacterCustomizeWindow");
}

// The server has saved the new player's name, but the confirmation of the tutorial's step is lost.
class AcceptedName : public testing::Test {
 protected:
  AcceptedName() {
    game.login("newcomer", {.keepWindows = true});
    game.server().control("silence on");
    game.click("nameTxt");
    game.type("Fern");
    game.key("ENTER");

    localserver::Json& account = game.account("newcomer").state();
    account[CHARACTER_NAME] = "Fern";
    account[TUTORIAL_ALL_RAILS][0][TUTORIAL_STEPS_COMPLETED][NAME] = true;
  }

  // Sends the answer to the game, which contains the name.
  void answerWith(const localserver::Json& name) {
    pushToAll(game.server(), CharacterDALC::CUSTOMIZE, {{CHARACTER_NAME, name}});
    game.wait(2000);
    game.server().control("silence off");
  }

  void reconnect() {
    game.click("saveBtn");
    game.click("\"Reconnect\"");
    game.until("OracleLarge");  // the first battle
  }

  Driver game;
};

TEST_F(AcceptedName, IsKeptIfPlayerSavesItAgain) {
  answerWith("Fern");

  reconnect();

  EXPECT_EQ(Character::current()->name(), "Fern");
}

TEST_F(AcceptedName, IsKeptIfAnswerIsUnreadable) {
  answerWith(localserver::Json::array());
  game.click("RevampedDialogWindow/closeBtn");

  reconnect();

  EXPECT_EQ(Character::current()->name(), "Fern");
}

// After the first battle, the game reports that the player has looked at the first quest.
TEST_F(Newcomer, CanReconnectWhenReportIsNotAnswered) {
  playThrough(FIRST_BATTLE);

  game.server().control("silence on");
  playUntil("\"Reconnect\"");
  game.server().control("silence off");
  game.click("\"Reconnect\"");

  playThrough(SECOND_NODE);
}

// After the second quest, the game puts all pets into the team. The guide would hide the error
// message, so the message must appear first.
TEST_F(Newcomer, SeesErrorWhenTeamIsRejectedAndKeepsTeam) {
  playThrough(EXPERIENCE);
  refuseNext(game.server(), CharacterDALC::SET_TEAM_PETS, ErrorCode::BAD_CLIENT_DATA);
  playThrough(NEXT_QUEST);

  game.click("RevampedDialogWindow/closeBtn");

  game.expect("OracleLarge", "windmill");  // the next lesson
  EXPECT_FALSE(Character::current()->getTeamList(PetTeam::TYPE_ATTACK).empty());
}

TEST_F(Newcomer, IsGuidedBackToRejectedSummon) {
  playThrough(WAY_HOME);
  refuseNext(game.server(), CharacterDALC::TUTORIAL_GET_RAVADAZO, ErrorCode::BAD_CLIENT_DATA);
  playThrough(ALL_STEPS);
  expectFinished();
}

// The server refuses the summon if it has already given the pet.
TEST_F(Newcomer, ContinuesWhenSummonGivesNoPet) {
  winFirstBattles(3);
  account()["_gift"] = true;  // the pet was given
  restartAfter(WAY_HOME);     // the summon comes next

  playThrough(ALL_STEPS);

  game.wait(1000);
  EXPECT_TRUE(Character::current()->railManager()->tutorialComplete());
  EXPECT_FALSE(game.has("OracleHolder"));
}

// The lessons of the first battle need a second pet and a second skill.
TEST_F(Newcomer, SkipsLessonsThatTeamCannotFollow) {
  constexpr int firstSkill = 1;
  account()[CHARACTER_TEAMS][0][TEAM_PET_UIDS] = localserver::Json::array({1});
  account()[CHARACTER_PETS][0][PET_SKILL_SLOTS] = localserver::Json::array({firstSkill});

  playThrough(LONG_PRESS);

  game.until("ability0");
  EXPECT_FALSE(game.has("OracleHolder"));
  EXPECT_THAT(game.unseenFlaws(), IsEmpty());
}

TEST_F(Newcomer, RepeatsLostBattle) {
  playThrough(LONG_PRESS);
  // An enemy that a new player can't beat
  game.server().data.put("Zone1.xml", R"(<data><zone><difficulty type="story"><nodes><node id="1">
      <battles><battle level="50"><pets><pet id="2" skillSlots="1"/></pets></battle></battles>
      </node></nodes></difficulty></zone></data>)");

  startFirstBattle();
  game.clickUntil("ability0", "RevampedDefeatWindow");  // without an offer to revive
  game.click("nextBtn");

  game.untilGone("BattleScreen");
  game.until("ability0");  // the same battle again
}

}  // namespace
