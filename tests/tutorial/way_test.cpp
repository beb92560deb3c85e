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
  for (int next = NAME; next <= END; ++next) {
    playTo(next);
    interrupt(GetParam());
  }

  expectFinished();
}

INSTANTIATE_TEST_SUITE_P(AfterEveryStep, Interrupted, testing::Values(RESTART, LOST_CONNECTION));

// Interrupts the game in every third scene. The game may skip the rest of an interrupted scene, so
// three runs interrupt different scenes. Each scene is then also played to its end.
struct Midway {
  const char* platform;
  Interruption interruption;
  int firstScene;  // 0, 1 or 2
};

void PrintTo(const Midway& each, std::ostream* out) {
  *out << nameOf(each.interruption) << each.firstScene << "on" << each.platform;
}

class InterruptedMidway : public Newcomer, public testing::WithParamInterface<Midway> {
 protected:
  void interruptEveryThirdScene() {
    const bool isNew = seenScenes_.insert(scene()).second;
    const bool isChosen = std::ssize(seenScenes_) % 3 == GetParam().firstScene;
    if (isNew && isChosen) interrupt(GetParam().interruption);
  }

 private:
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

  std::set<std::string> seenScenes_;
};

TEST_P(InterruptedMidway, ContinuesAtNextLogIn) {
  startOn(GetParam().platform);

  playTo(END, [this] { interruptEveryThirdScene(); });

  expectFinished();
}

INSTANTIATE_TEST_SUITE_P(InEveryScene, InterruptedMidway,
                         testing::Values(Midway{"0", RESTART, 0}, Midway{"1", RESTART, 1},
                                         Midway{"7", RESTART, 2}, Midway{"7", LOST_CONNECTION, 0},
                                         Midway{"0", LOST_CONNECTION, 1},
                                         Midway{"1", LOST_CONNECTION, 2}));

// A player who often presses the back key and clicks anywhere. Each run uses another platform,
// connection and series of clicks, which are always the same for this run.
class Restless : public Newcomer, public testing::WithParamInterface<int> {
 protected:
  Restless() {
    const char *web = "0", *phone = "1", *desktop = "7";
    startOn(std::array{web, phone, desktop}[GetParam() % 3]);
    delayRequests(oneOf({0, 300, 1500}));
  }

  void fidget() {
    doubleClickGap = oneOf({0, 60, 250});
    pressBackKey();
    if (random_() % 2 == 0) clickAnywhereInNewSize();
  }

 private:
  void pressBackKey() {
    // Don't always go back from the name window, or the player will never get past it.
    if (!game.has("RevampedCharacterCustomizeWindow") || random_() % 2) game.key("F1");
  }

  void clickAnywhereInNewSize() {
    const auto [width, height] = oneOf({std::pair{800, 480}, {640, 480}, {1120, 480}, {480, 800}});
    game.setSize(width, height);
    game.click(Point{double(random_() % width), double(random_() % height)});
  }

  template <class T>
  T oneOf(std::initializer_list<T> all) {
    return all.begin()[random_() % all.size()];
  }

  std::mt19937 random_{static_cast<unsigned>(GetParam())};
};

TEST_P(Restless, FinishesTutorial) {
  playTo(END, [this] { fidget(); });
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
    playTo(reported);
    refuseNext(game.server(), CharacterDALC::UPDATE_TUTORIAL_STATUS, ErrorCode::BAD_CLIENT_DATA);
  }

  playTo(END);
  expectFinished();
}

// A connection on which the report that ends the first rail takes long.
class DelayedEndOfRail : public Newcomer {
 protected:
  static constexpr int FIRST_RAIL = TutorialRailManager::TUTORIAL_RAIL;

  void holdBackEndOfRail() { DataAccess::transport = sendUnlessItEndsRail; }

  void sendEndOfRail() {
    ASSERT_FALSE(Character::current()->railManager()->isRailCompleted(FIRST_RAIL));
    DataAccess::transport = ServerPlugin::send;
    CharacterDALC::doUpdateTutorialCompleted(FIRST_RAIL);
  }

 private:
  static void sendUnlessItEndsRail(const ServerObject& request) {
    const bool endsRail =
        request.getInteger(DALC_ID) == ServerPlugin::CHARACTER_DALC &&
        request.getInteger(ACTION_TYPE) == CharacterDALC::UPDATE_TUTORIAL_COMPLETE.code;
    if (!endsRail) ServerPlugin::send(request);
  }
};

// The third battle is the last step of the first rail.
TEST_F(DelayedEndOfRail, DoesNotStopTutorialAfterBattle) {
  playTo(THIRD_BATTLE);
  holdBackEndOfRail();
  playUntilGone("BattleScreen");
  game.wait(2000);

  sendEndOfRail();

  EXPECT_NO_THROW(playTo(WAY_HOME));
}

// The server has given the pet, but its answer doesn't reach the game.
TEST_F(Newcomer, KeepsSummonedPetWhoseAnswerWasLost) {
  startAt(SUMMON);
  dropNextReply(game.server(), SUMMON_REQUEST);

  const auto reconnectIfAsked = [this] { press("\"Reconnect\""); };
  playTo(END, reconnectIfAsked);

  EXPECT_TRUE(Character::current()->getPetByID(SUMMONED_PET));
}

// The first victory is followed by a conversation of the story, and then by a lesson on the map.
class StoryAfterVictory : public Newcomer {
 protected:
  StoryAfterVictory() {
    playUntil("RevampedVictoryWindow");
    game.wait(3000);
    game.click("nextBtn");
    game.until("DialogPopup");
  }
};

TEST_F(StoryAfterVictory, IsShownBeforeGuide) {
  const auto guideAppears = [this] { return game.has("OracleLarge"); };

  EXPECT_FALSE(game.waitFor(3000, guideAppears));
  EXPECT_TRUE(game.has("DialogPopup"));
}

TEST_F(StoryAfterVictory, CoversButtonsOnMap) {
  EXPECT_TRUE(game.has("node2/battleBtn"));
  EXPECT_FALSE(canClick("node2/battleBtn"));
}

// Closing the profile of the new pet completes a step. The next one starts when the server has
// confirmed it.
TEST_F(Newcomer, CannotOpenQuestsWhileStepIsConfirmed) {
  constexpr const char* questButton = "HomePageQuestButton/button";
  playTo(EXPERIENCE);
  delayRequests(2000);
  playUntil("OracleSmall\"taller\"");  // the guide asks the player to close the profile

  followGuide();
  game.wait(600);

  EXPECT_TRUE(game.has(questButton));
  EXPECT_FALSE(canClick(questButton));
}

TEST_F(Newcomer, SeesFightButtonDuringTeamLesson) {
  startAt(NEW_TEAM);

  game.click("node4/battleBtn");

  game.expect("OracleSmall", "Drag");  // the guide asks the player to drag the new pet
  const Rect guide = Sight::shownBox(game.find("OracleSmall"));
  EXPECT_FALSE(guide.intersects(Sight::shownBox(game.find("fightIcon"))));
}

TEST_F(Newcomer, IsRemindedOfBattleAfterClosingTeamEditor) {
  startAt(NEW_TEAM);

  game.click("node4/battleBtn");
  game.click("RevampedPreBattleSelectWindow/closeBtn");
  game.gone("RevampedPreBattleSelectWindow");

  game.expect("OracleHolder/target");  // an arrow at the battle's button
}

TEST_F(Newcomer, SeesWaveNumberDuringItsLesson) {
  playTo(THIRD_NODE);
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
  playTo(FIRST_QUEST);
  game.server().control("silence on");
  playUntil("\"Reconnect\"");

  game.server().control("silence off");
  game.click("\"Reconnect\"");

  EXPECT_NO_THROW(playTo(STRENGTHS));
}

// After the second quest, the game puts all pets into the team.
TEST_F(Newcomer, ContinuesWithOldTeamWhenNewOneIsRejected) {
  playTo(NEXT_QUEST);
  refuseNext(game.server(), CharacterDALC::SET_TEAM_PETS, ErrorCode::BAD_CLIENT_DATA);
  playTo(THIRD_NODE);

  game.click("RevampedDialogWindow/closeBtn");

  game.expect("OracleLarge", "windmill");  // the next lesson
  const auto oldTeam = Character::current()->getTeamList(PetTeam::TYPE_ATTACK);
  EXPECT_FALSE(oldTeam.empty());
}

TEST_F(Newcomer, IsGuidedBackToRejectedSummon) {
  playTo(SUMMON);
  refuseNext(game.server(), SUMMON_REQUEST, ErrorCode::BAD_CLIENT_DATA);

  playTo(END);

  expectFinished();
}

// The server gives the pet only once, and rejects all later requests.
TEST_F(Newcomer, ContinuesWhenPetWasAlreadyGiven) {
  markSummonedPetAsGiven();
  startAt(SUMMON);

  playTo(END);

  game.wait(1000);
  EXPECT_TRUE(Character::current()->railManager()->tutorialComplete());
  EXPECT_FALSE(game.has("OracleHolder"));
}

// The first battle. Its lessons need a second pet and a second skill.
class FirstBattle : public Newcomer {
 protected:
  void leaveOnlyOnePet() {
    constexpr int firstPet = 1;
    account()[CHARACTER_TEAMS][0][TEAM_PET_UIDS] = localserver::Json::array({firstPet});
    account()[CHARACTER_PETS][0][PET_LEVEL] = 20;  // strong enough to win on its own
  }

  void leaveOnlyOneSkill() {
    pugi::xml_document book;
    book.append_copy(game.server().data.root("PetBook.xml"));
    const char* otherSkills = "//pet[@id = 1]/skills/skill[position() > 1]";
    for (const pugi::xpath_node& skill : book.select_nodes(otherSkills))
      skill.parent().remove_child(skill.node());

    std::ostringstream file;
    book.save(file);
    game.server().data.put("PetBook.xml", file.str());
  }

  void makeEnemyUnbeatable() {
    game.server().data.put("Zone1.xml",
                           R"(<data><zone><difficulty type="story"><nodes><node id="1"><battles>
        <battle level="50"><pets><pet id="2" skillSlots="1"/></pets></battle>
        </battles></node></nodes></difficulty></zone></data>)");
  }
};

TEST_F(FirstBattle, SkipsLessonsThatTeamCannotFollow) {
  leaveOnlyOnePet();
  leaveOnlyOneSkill();

  EXPECT_NO_THROW(playTo(FIRST_QUEST));  // fails if the player gets stuck

  EXPECT_THAT(game.unseenFlaws(), IsEmpty());
}

TEST_F(FirstBattle, IsRepeatedAfterDefeat) {
  playTo(FIRST_BATTLE);
  makeEnemyUnbeatable();
  startFirstBattle();
  game.clickUntil("ability0", "RevampedDefeatWindow");

  game.click("nextBtn");
  game.untilGone("BattleScreen");

  game.until("ability0");  // the same battle again
}

}  // namespace
