// Tests how the tutorial finds its next step and reports completed steps, without the game.

#include <gmock/gmock.h>

#include "../Load.h"
#include "dalcs/CharacterDALC.h"
#include "model/pet/PetBook.h"
#include "model/tutorial/TutorialRailManager.h"
#include "model/zone/ZoneBook.h"
#include "model/zone/Zones.h"
#include "runtime/display/Sprite.h"
#include "tests/tutorial/Steps.h"

using namespace EsConstants;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

// The tutorial consists of three rails, each with its own steps.
constexpr int FIRST_RAIL = TutorialRailManager::TUTORIAL_RAIL,
              SECOND_RAIL = TutorialRailManager::BATTLE_THREE_TRIGGERED_RAIL,
              GUILD_RAIL = TutorialRailManager::TUTORIAL_STORY_GUILD_RAIL;

constexpr int LAST_STEP = MAIN_STEPS;  // of the first rail

std::string nameOf(int rail, int step) {
  if (rail != FIRST_RAIL)
    return "step " + std::to_string(step) + " of rail " + std::to_string(rail);

  const char* names[] = {"",           "story",        "name",          "first attack",
                         "long press", "first battle", "first quest",   "second node",
                         "strengths",  "elements",     "second battle", "experience",
                         "next quest", "third node",   "waves",         "third battle"};
  return names[step];
}

int stepsOf(int rail) {
  if (rail == FIRST_RAIL) return LAST_STEP;
  return rail == SECOND_RAIL ? 5 : 11;
}

// The screens on which the steps run.
struct Map : Sprite {};
struct Battle : Sprite {};

std::vector<ServerObject> sent;     // the requests to the server
std::vector<std::string> happened;  // what the tutorial has done, such as "start first quest"
std::vector<std::string> counted;   // the events for analytics

// Replaces what the steps do with functions that record it.
class Tutorial : public testing::Test {
 protected:
  Tutorial() {
    sent.clear();
    happened.clear();
    counted.clear();
    DataAccess::transport = [](const ServerObject& request) { sent.push_back(request); };
    TutorialRail::services = {
        .doLoadZonePageInTutorial = [] { happened.push_back("open map"); },
        .removeOracle = [] { happened.push_back("hide guide"); },
        .trackEventOnce = [](const std::string& event) { counted.push_back(event); },
        .reportFailed = {}};

    for (int rail : {FIRST_RAIL, SECOND_RAIL, GUILD_RAIL})
      for (int step = 1; step <= stepsOf(rail); ++step)
        TutorialRail::setAction(rail, step, actionOf(rail, step));
  }
  ~Tutorial() override {
    DataAccess::transport = transport_;
    TutorialRail::services = services_;
    TutorialRail::actions() = actions_;
  }

  // Returns an action that records when the tutorial leads to the step, and starts and ends it.
  // Three steps run in the second battle, as in the game. All others run on the map here.
  TutorialAction actionOf(int rail, int step) {
    const std::string name = nameOf(rail, step);
    const auto lead = [name] { happened.push_back("lead to " + name); };
    const auto start = [name](auto*) { happened.push_back("start " + name); };
    const auto end = [name](auto*) { happened.push_back("end " + name); };

    const bool isInBattle = rail == FIRST_RAIL && step >= STRENGTHS && step <= SECOND_BATTLE;
    if (!isInBattle) return TutorialAction::on<Map>(lead, start, end);

    TutorialAction action = TutorialAction::on<Battle>(lead, start);
    action.find = [this] { return battle.get(); };
    return action;
  }

  // Returns the player's progress on a rail, as the server sends it.
  static ServerObject rail(int id, const std::vector<int>& completedSteps) {
    std::vector<bool> flags(stepsOf(id) + 1);
    for (int step : completedSteps) flags[step] = true;
    return ServerObject()
        .setInteger(RAIL_ID, id)
        .setBoolean(TUTORIAL_IS_COMPLETED, false)
        .setBooleans(TUTORIAL_STEPS_COMPLETED, flags);
  }
  static ServerObject completedRail(int id) {
    return rail(id, {}).setBoolean(TUTORIAL_IS_COMPLETED, true);
  }
  static std::vector<int> stepsUpTo(int last) {
    std::vector<int> steps;
    for (int step = 1; step <= last; ++step) steps.push_back(step);
    return steps;
  }

  // Logs in as a player with this progress.
  void logIn(std::vector<ServerObject> rails) {
    tutorial =
        make<TutorialRailManager>(ServerObject().setObjects(TUTORIAL_ALL_RAILS, std::move(rails)));
  }
  // Logs in as a player who has just completed this step of the first rail.
  void logInAfter(Step step) { logIn({rail(FIRST_RAIL, stepsUpTo(step))}); }

  // These functions show a screen, on which the tutorial can start its next step.
  void openMap() {
    map = make<Map>();
    tutorial->continueTutorialRail(map);
  }
  void openBattle() {
    battle = make<Battle>();
    tutorial->continueTutorialRail(battle);
  }

  // The server confirms that a step is completed.
  static void confirm(int rail, int step) {
    receive(ServerObject().setInteger(RAIL_ID, rail).setInteger(TUTORIAL_STEP, step));
  }
  // The server confirms that a rail is completed. It does so by sending TUTORIAL_IS_COMPLETED, with
  // any value.
  static void confirmEnd(int rail) {
    receive(ServerObject().setInteger(RAIL_ID, rail).setBoolean(TUTORIAL_IS_COMPLETED, false));
  }
  static void receive(ServerObject message) {
    CharacterDALC::parse(
        message.setInteger(ACTION_TYPE, CharacterDALC::UPDATE_TUTORIAL_STATUS.code));
  }

  Ref<TutorialRailManager> tutorial;  // null before the login
  Ref<DisplayObject> map, battle;     // null while they are closed
  const Zones noVictories{{}};

 private:
  // What the tests replace
  void (*transport_)(const ServerObject&) = DataAccess::transport;
  const TutorialRail::Services services_ = TutorialRail::services;
  const std::map<int, std::map<int, TutorialAction>> actions_ = TutorialRail::actions();
};

TEST_F(Tutorial, ContinuesAfterLastCompletedStep) {
  logIn({rail(FIRST_RAIL, {STORY, NAME, LONG_PRESS})});

  const TutorialRail* active = tutorial->getActiveRail();
  EXPECT_EQ(active, tutorial->getRail(FIRST_RAIL));
  EXPECT_EQ(active->lastStepCompletedID(), LONG_PRESS);
  EXPECT_TRUE(active->isNextStep(FIRST_BATTLE));
  EXPECT_FALSE(active->getStepByStepID(FIRST_ATTACK)->isCompleted);
}

TEST_F(Tutorial, IsCompleteIfServerSendsNoRail) {
  logIn({ServerObject()});

  EXPECT_TRUE(tutorial->tutorialComplete());
  for (int missing : {-1, 0, SECOND_RAIL, 4}) EXPECT_FALSE(tutorial->getRail(missing)) << missing;
}

TEST_F(Tutorial, RailIsCompleteWithItsLastStep) {
  logIn({rail(FIRST_RAIL, {LAST_STEP})});

  EXPECT_TRUE(tutorial->getRail(FIRST_RAIL)->isCompleted());
}

TEST_F(Tutorial, GuildRailHasNoFixedOrder) {
  const int lastStep = stepsOf(GUILD_RAIL);
  logIn({completedRail(FIRST_RAIL), rail(GUILD_RAIL, {lastStep})});

  EXPECT_FALSE(tutorial->getRail(GUILD_RAIL)->isCompleted());
  EXPECT_FALSE(tutorial->getRail(GUILD_RAIL)->getNextStep());
  EXPECT_FALSE(tutorial->loadNextStep(noVictories));
}

TEST_F(Tutorial, DescribesItsStepsToServer) {
  logIn({rail(FIRST_RAIL, {})});

  ASSERT_THAT(sent, SizeIs(1));
  const ServerObject rail = sent[0].getObjects(TUTORIAL_ALL_RAILS).at(0);
  const ServerObject firstStep = rail.getObjects(TUTORIAL_STEP_INFORMATION).at(0);
  EXPECT_EQ(firstStep.getInteger(TUTORIAL_STEP), STORY);
  EXPECT_EQ(firstStep.getString(TUTORIAL_STEP_IDENTIFIER), "Story Panel 1");
}

TEST_F(Tutorial, LeadsToScreenOfNextStep) {
  logInAfter(FIRST_BATTLE);

  EXPECT_TRUE(tutorial->loadNextStep(noVictories));

  EXPECT_THAT(happened, ElementsAre("lead to first quest"));
}

TEST_F(Tutorial, StartsStepOnlyOnItsScreen) {
  logInAfter(FIRST_BATTLE);

  tutorial->continueTutorialRail(make<Sprite>());  // any other screen
  EXPECT_THAT(happened, IsEmpty());

  openMap();
  EXPECT_THAT(happened, ElementsAre("start first quest"));
}

TEST_F(Tutorial, StaysAtReportedStepUntilServerConfirmsIt) {
  logInAfter(FIRST_BATTLE);
  const TutorialRail& rail = *tutorial->getRail(FIRST_RAIL);

  rail.sendTutorialStepCompleteMessage(FIRST_QUEST);

  EXPECT_EQ(sent.back().getInteger(TUTORIAL_STEP), FIRST_QUEST);
  EXPECT_TRUE(rail.isNextStep(FIRST_QUEST));
}

TEST_F(Tutorial, ContinuesWhenServerConfirmsStep) {
  logInAfter(FIRST_BATTLE);
  openMap();
  ASSERT_THAT(happened, ElementsAre("start first quest"));

  confirm(FIRST_RAIL, FIRST_QUEST);

  EXPECT_THAT(happened, ElementsAre("start first quest", "end first quest", "start second node"));
}

TEST_F(Tutorial, DoesNotGoBackWhenServerConfirmsOldStepAgain) {
  logInAfter(FIRST_BATTLE);

  confirm(FIRST_RAIL, NAME);

  EXPECT_TRUE(tutorial->getActiveRail()->isNextStep(FIRST_QUEST));
}

TEST_F(Tutorial, CountsConfirmedStepsForAnalytics) {
  logInAfter(FIRST_BATTLE);

  confirm(FIRST_RAIL, FIRST_QUEST);

  EXPECT_THAT(counted, ElementsAre("tutorial_quest_profile"));
}

TEST_F(Tutorial, DoesNotReportUnknownStep) {
  logIn({rail(FIRST_RAIL, {})});
  sent.clear();

  tutorial->getRail(FIRST_RAIL)->sendTutorialStepCompleteMessage(LAST_STEP + 1);

  EXPECT_THAT(sent, IsEmpty());
}

TEST_F(Tutorial, LeadsToBattleForLessonsThere) {
  logInAfter(SECOND_NODE);

  openMap();
  EXPECT_THAT(happened, ElementsAre("lead to strengths"));

  openBattle();
  EXPECT_THAT(happened, ElementsAre("lead to strengths", "start strengths"));
}

// After the lesson about the elements, the player only has to win the battle.
TEST_F(Tutorial, StartsNothingAfterLastLessonOfBattle) {
  logInAfter(STRENGTHS);
  openBattle();
  ASSERT_THAT(happened, ElementsAre("start elements"));

  confirm(FIRST_RAIL, ELEMENTS);

  EXPECT_THAT(happened, ElementsAre("start elements"));
}

TEST_F(Tutorial, IgnoresConfirmationsOfUnknownSteps) {
  logInAfter(FIRST_BATTLE);
  openMap();
  ASSERT_THAT(happened, ElementsAre("start first quest"));

  receive(ServerObject());
  receive(ServerObject().setInteger(RAIL_ID, FIRST_RAIL));
  confirm(SECOND_RAIL, 1);  // the server didn't send this rail
  for (int unknownStep : {-1, 0, LAST_STEP + 1}) confirm(FIRST_RAIL, unknownStep);

  EXPECT_THAT(happened, ElementsAre("start first quest"));
}

// Players can skip a lesson during a battle. That must not trap them in the tutorial.
TEST_F(Tutorial, EndsWithLastStepDespiteSkippedOne) {
  std::vector<int> completed = stepsUpTo(WAVES);
  std::erase(completed, ELEMENTS);
  logIn({rail(FIRST_RAIL, completed)});

  confirm(FIRST_RAIL, LAST_STEP);

  EXPECT_EQ(sent.back().getInteger(ACTION_TYPE), CharacterDALC::UPDATE_TUTORIAL_COMPLETE.code);
  EXPECT_EQ(sent.back().getInteger(RAIL_ID), FIRST_RAIL);
}

TEST_F(Tutorial, ContinuesOnNextRailWhenServerConfirmsEnd) {
  logIn({rail(FIRST_RAIL, stepsUpTo(WAVES)), rail(SECOND_RAIL, {})});
  confirm(FIRST_RAIL, LAST_STEP);
  EXPECT_EQ(tutorial->getActiveRail(), tutorial->getRail(FIRST_RAIL));

  confirmEnd(FIRST_RAIL);

  EXPECT_EQ(tutorial->getActiveRail(), tutorial->getRail(SECOND_RAIL));
}

TEST_F(Tutorial, HidesGuideAtEndOfRail) {
  logIn({rail(FIRST_RAIL, stepsUpTo(WAVES))});

  confirmEnd(FIRST_RAIL);

  EXPECT_THAT(happened, ElementsAre("hide guide"));
}

// Returns the progress of a player who has won the battle at this node of the first zone.
Zones victoryAt(int node) {
  load<PetBook>("PetBook.xml", "<x/>");
  XMLBook::addXML("Zone.xml", std::string_view("<x><zone><difficulty/></zone></x>"));
  load<ZoneBook>("ZoneBook.xml", "<x><zones><zone id='1' xml='Zone.xml'/></zones></x>");
  const auto zone = make<ZoneData>(*ZoneBook::lookupDifficulty(1, ZoneDifficultyRef::TYPE_STORY));
  zone->setNodeCompleteCount(node, 1);
  return Zones({zone});
}

// Before the third victory, the tutorial only shows the map, where the player can start the battle.
TEST_F(Tutorial, SecondRailWaitsForThirdVictory) {
  logIn({completedRail(FIRST_RAIL), rail(SECOND_RAIL, {})});

  tutorial->loadNextStep(victoryAt(2));
  EXPECT_THAT(happened, ElementsAre("open map"));

  tutorial->loadNextStep(victoryAt(3));
  EXPECT_THAT(happened, ElementsAre("open map", "lead to step 1 of rail 2"));
}

// The player returns home in the middle of the second rail.
TEST_F(Tutorial, UnlocksHomePageBeforeItsEnd) {
  logIn({completedRail(FIRST_RAIL), rail(SECOND_RAIL, {})});
  EXPECT_FALSE(tutorial->homePageUnlocked());

  confirm(SECOND_RAIL, TutorialRail::BACK_HOME_STEP_ID);

  EXPECT_TRUE(tutorial->homePageUnlocked());
  EXPECT_FALSE(tutorial->tutorialComplete());
}

}  // namespace
