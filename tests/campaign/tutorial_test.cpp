// Tests how the tutorial finds its next step and reports completed steps, without the game.

#include <gmock/gmock.h>

#include "../Load.h"
#include "dalcs/CharacterDALC.h"
#include "model/pet/PetBook.h"
#include "model/tutorial/TutorialRailManager.h"
#include "model/zone/ZoneBook.h"
#include "model/zone/Zones.h"
#include "runtime/display/Sprite.h"

using namespace EsConstants;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

constexpr int MAIN = TutorialRailManager::TUTORIAL_RAIL,
              BATTLE_THREE = TutorialRailManager::BATTLE_THREE_TRIGGERED_RAIL,
              GUILD = TutorialRailManager::TUTORIAL_STORY_GUILD_RAIL;

// The screens of the tutorial.
struct Map : Sprite {};
struct Battle : Sprite {};

std::vector<ServerObject> sent;     // the requests to the server
std::vector<std::string> happened;  // what the tutorial has done

class Tutorial : public testing::Test {
 protected:
  Tutorial() {
    sent.clear();
    happened.clear();
    transport_ = std::exchange(DataAccess::transport,
                               [](const ServerObject& request) { sent.push_back(request); });
    TutorialRail::services = {
        .doLoadZonePageInTutorial = [] { happened.push_back("open map"); },
        .removeOracle = [] { happened.push_back("hide guide"); },
        .trackEventOnce = [](const std::string& event) { happened.push_back(event); },
        .reportFailed = {}};

    // As in the game, three steps of the main rail run in the second battle. All others run on the
    // map here.
    for (int rail : {MAIN, BATTLE_THREE, GUILD}) {
      for (int step = 1; step <= stepsOf(rail); ++step) {
        const bool isInBattle = rail == MAIN && step >= 8 && step <= 10;
        TutorialRail::setAction(rail, step, isInBattle ? battleStep(step) : mapStep(rail, step));
      }
    }
  }
  ~Tutorial() override {
    DataAccess::transport = transport_;
    TutorialRail::services = {};
  }

  // These functions return a step that records when it is loaded, run and cleaned up.
  TutorialAction battleStep(int step) {
    const std::string name = "battle step " + std::to_string(step);
    TutorialAction action =
        TutorialAction::on<Battle>([name] { happened.push_back("load " + name); },
                                   [name](Battle*) { happened.push_back("run " + name); });
    action.find = [this] { return battle.get(); };
    return action;
  }
  static TutorialAction mapStep(int rail, int step) {
    std::string name = "step " + std::to_string(step);
    if (rail != MAIN) name += " of rail " + std::to_string(rail);
    return TutorialAction::on<Map>([name] { happened.push_back("load " + name); },
                                   [name](Map*) { happened.push_back("run " + name); },
                                   [name](Map*) { happened.push_back("end " + name); });
  }

  static int stepsOf(int rail) {
    if (rail == MAIN) return 15;
    return rail == BATTLE_THREE ? 5 : 11;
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
  static Ref<TutorialRailManager> logIn(std::vector<ServerObject> rails) {
    return make<TutorialRailManager>(
        ServerObject().setObjects(TUTORIAL_ALL_RAILS, std::move(rails)));
  }

  // The server confirms that a step is completed.
  static void confirm(ServerObject message) {
    CharacterDALC::parse(
        message.setInteger(ACTION_TYPE, CharacterDALC::UPDATE_TUTORIAL_STATUS.code));
  }
  static void confirm(int rail, int step) {
    confirm(ServerObject().setInteger(RAIL_ID, rail).setInteger(TUTORIAL_STEP, step));
  }

  Ref<DisplayObject> battle;  // the current battle
  const Zones noProgress{{}};

 private:
  void (*transport_)(const ServerObject&);
};

TEST_F(Tutorial, ContinuesAfterLastCompletedStep) {
  const auto tutorial = logIn({rail(MAIN, {1, 2, 4})});

  const TutorialRail* main = tutorial->getRail(MAIN);
  EXPECT_EQ(main->lastStepCompletedID(), 4);
  EXPECT_FALSE(main->getStepByStepID(3)->isCompleted);
  EXPECT_TRUE(main->isNextStep(5));
  EXPECT_EQ(tutorial->getActiveRail(), main);
}

TEST_F(Tutorial, IsCompleteIfServerSendsNoRail) {
  const auto tutorial = logIn({ServerObject()});

  EXPECT_TRUE(tutorial->tutorialComplete());
  for (int missing : {-1, 0, BATTLE_THREE, 4}) EXPECT_FALSE(tutorial->getRail(missing)) << missing;
}

TEST_F(Tutorial, RailIsCompleteWithItsLastStep) {
  EXPECT_TRUE(logIn({rail(MAIN, {15})})->getRail(MAIN)->isCompleted());
  EXPECT_TRUE(logIn({completedRail(GUILD)})->getRail(GUILD)->isCompleted());
}

TEST_F(Tutorial, GuildRailHasNoFixedOrder) {
  const auto tutorial = logIn({rail(MAIN, {15}), rail(GUILD, {11})});

  EXPECT_FALSE(tutorial->getRail(GUILD)->isCompleted());
  EXPECT_FALSE(tutorial->getRail(GUILD)->getNextStep());
  EXPECT_FALSE(tutorial->loadNextStep(noProgress));
}

TEST_F(Tutorial, DescribesAllStepsInOneRequest) {
  logIn({rail(MAIN, {}), rail(GUILD, {})});

  ASSERT_THAT(sent, SizeIs(1));
  EXPECT_EQ(sent[0].getInteger(ACTION_TYPE), CharacterDALC::SEND_RAIL_INFO.code);
  const auto& rails = sent[0].getObjects(TUTORIAL_ALL_RAILS);
  ASSERT_THAT(rails, SizeIs(2));
  EXPECT_THAT(rails[1].getObjects(TUTORIAL_STEP_INFORMATION), SizeIs(stepsOf(GUILD)));

  const auto& mainSteps = rails[0].getObjects(TUTORIAL_STEP_INFORMATION);
  ASSERT_THAT(mainSteps, SizeIs(stepsOf(MAIN)));
  const ServerObject& tenth = mainSteps[9];
  EXPECT_EQ(tenth.getInteger(TUTORIAL_STEP), 10);
  EXPECT_EQ(tenth.getInteger(TUTORIAL_BLOB_ID), 10);
  EXPECT_EQ(tenth.getString(TUTORIAL_STEP_IDENTIFIER), "Battle Two");
}

TEST_F(Tutorial, RunsStepOnlyOnItsScreen) {
  const auto tutorial = logIn({rail(MAIN, stepsUpTo(5))});
  EXPECT_TRUE(tutorial->loadNextStep(noProgress));

  tutorial->continueTutorialRail(make<Sprite>());  // not a screen of the tutorial
  EXPECT_THAT(happened, ElementsAre("load step 6"));

  tutorial->continueTutorialRail(make<Map>());
  EXPECT_THAT(happened, ElementsAre("load step 6", "run step 6"));
}

TEST_F(Tutorial, CompletesStepWhenServerConfirmsIt) {
  const auto tutorial = logIn({rail(MAIN, stepsUpTo(5))});
  const auto map = make<Map>();
  tutorial->continueTutorialRail(map);  // runs step 6
  happened.clear();

  tutorial->getRail(MAIN)->sendTutorialStepCompleteMessage(6);
  EXPECT_EQ(sent.back().getInteger(TUTORIAL_STEP), 6);
  EXPECT_TRUE(tutorial->getRail(MAIN)->isNextStep(6)) << "the server hasn't confirmed it yet";

  confirm(MAIN, 6);
  const std::string eventForAnalytics = "tutorial_quest_profile";
  EXPECT_THAT(happened, ElementsAre(eventForAnalytics, "end step 6", "run step 7"));
}

TEST_F(Tutorial, DoesNotReportUnknownStep) {
  const auto tutorial = logIn({rail(MAIN, {})});
  sent.clear();

  tutorial->getRail(MAIN)->sendTutorialStepCompleteMessage(16);

  EXPECT_THAT(sent, IsEmpty());
}

TEST_F(Tutorial, OpensBattleForStepsThatRunThere) {
  const auto tutorial = logIn({rail(MAIN, stepsUpTo(6))});
  const auto map = make<Map>();
  tutorial->continueTutorialRail(map);
  happened.clear();

  confirm(MAIN, 7);
  EXPECT_THAT(happened,
              ElementsAre("tutorial_first_pre_battle_select", "end step 7", "load battle step 8"));

  happened.clear();
  battle = make<Battle>();
  tutorial->continueTutorialRail(battle);
  EXPECT_THAT(happened, ElementsAre("run battle step 8"));
}

// The tenth step is to win the second battle, so there is nothing to run after the ninth.
TEST_F(Tutorial, LeavesTenthStepToBattle) {
  const auto tutorial = logIn({rail(MAIN, stepsUpTo(7))});
  battle = make<Battle>();
  tutorial->continueTutorialRail(battle);
  happened.clear();

  confirm(MAIN, 8);
  EXPECT_THAT(happened, ElementsAre("tutorial_strengths_and_weaknesses", "run battle step 9"));

  happened.clear();
  confirm(MAIN, 9);
  const std::string eventForAnalytics = "tutorial_elemental_wheel";
  EXPECT_THAT(happened, ElementsAre(eventForAnalytics));
}

TEST_F(Tutorial, IgnoresInvalidConfirmations) {
  const auto tutorial = logIn({rail(MAIN, stepsUpTo(5))});

  confirm(ServerObject());
  confirm(ServerObject().setInteger(RAIL_ID, MAIN));
  confirm(BATTLE_THREE, 1);  // the server didn't send this rail
  for (int unknownStep : {-1, 0, 16}) confirm(MAIN, unknownStep);
  EXPECT_THAT(happened, IsEmpty());

  confirm(MAIN, 3);  // already completed
  EXPECT_EQ(tutorial->getRail(MAIN)->lastStepCompletedID(), 5);
}

// Players can skip a step during a battle. This must not trap them in the tutorial.
TEST_F(Tutorial, EndsWithLastStepDespiteSkippedOnes) {
  std::vector<int> completed = stepsUpTo(14);
  std::erase(completed, 9);  // skipped
  const auto tutorial = logIn({rail(MAIN, completed), rail(BATTLE_THREE, {})});
  sent.clear();

  confirm(MAIN, 15);

  ASSERT_THAT(sent, SizeIs(1));
  EXPECT_EQ(sent[0].getInteger(ACTION_TYPE), CharacterDALC::UPDATE_TUTORIAL_COMPLETE.code);
  EXPECT_EQ(sent[0].getInteger(RAIL_ID), MAIN);
  EXPECT_FALSE(tutorial->getRail(MAIN)->getNextStep());
}

TEST_F(Tutorial, ContinuesOnNextRailWhenServerConfirmsTheEnd) {
  const auto tutorial = logIn({rail(MAIN, stepsUpTo(14)), rail(BATTLE_THREE, {})});
  confirm(MAIN, 15);
  EXPECT_FALSE(tutorial->getRail(MAIN)->isCompleted());
  happened.clear();

  // This message confirms the end of the rail. The value of TUTORIAL_IS_COMPLETED doesn't matter.
  confirm(ServerObject().setInteger(RAIL_ID, MAIN).setBoolean(TUTORIAL_IS_COMPLETED, false));

  EXPECT_THAT(happened, ElementsAre("hide guide"));
  EXPECT_TRUE(tutorial->getRail(MAIN)->isCompleted());
  EXPECT_EQ(tutorial->getActiveRail(), tutorial->getRail(BATTLE_THREE));
  EXPECT_FALSE(tutorial->tutorialComplete());
}

// Until the player has won the third battle, the second rail only opens the map.
TEST_F(Tutorial, StartsSecondRailAfterThirdBattle) {
  load<PetBook>("PetBook.xml", "<x/>");
  XMLBook::addXML("Zone.xml", std::string_view("<x><zone><difficulty/></zone></x>"));
  load<ZoneBook>("ZoneBook.xml", "<x><zones><zone id='1' xml='Zone.xml'/></zones></x>");
  const auto story = ZoneBook::lookupDifficulty(1, ZoneDifficultyRef::TYPE_STORY);
  const Ref<ZoneData> zone = make<ZoneData>(*story);
  const Zones progress({zone});
  const auto tutorial = logIn({completedRail(MAIN), rail(BATTLE_THREE, {1})});

  EXPECT_TRUE(tutorial->loadNextStep(noProgress));
  EXPECT_TRUE(tutorial->loadNextStep(progress));
  EXPECT_THAT(happened, ElementsAre("open map", "open map"));

  happened.clear();
  zone->setNodeCompleteCount(TutorialRail::BATTLE_THREE, 1);
  EXPECT_TRUE(tutorial->loadNextStep(progress));
  EXPECT_THAT(happened, ElementsAre("load step 2 of rail 2"));
}

// The player returns home in the middle of the second rail.
TEST_F(Tutorial, UnlocksHomePageBeforeItsEnd) {
  const auto tutorial = logIn({completedRail(MAIN), rail(BATTLE_THREE, {1})});
  EXPECT_FALSE(tutorial->homePageUnlocked());

  confirm(BATTLE_THREE, TutorialRail::BACK_HOME_STEP_ID);

  EXPECT_TRUE(tutorial->homePageUnlocked());
  EXPECT_FALSE(tutorial->tutorialComplete());
}

}  // namespace
