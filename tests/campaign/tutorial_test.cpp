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

namespace {

constexpr int MAIN = TutorialRailManager::TUTORIAL_RAIL,
              BATTLE_THREE = TutorialRailManager::BATTLE_THREE_TRIGGERED_RAIL,
              GUILD = TutorialRailManager::TUTORIAL_STORY_GUILD_RAIL;

struct QuestPage : Sprite {};
struct BattleScreen : Sprite {};

std::vector<ServerObject> sent;
std::vector<std::string> happened;

class Tutorial : public testing::Test {
 protected:
  Tutorial() {
    sent.clear();
    happened.clear();
    before_ = std::exchange(DataAccess::transport,
                            [](const ServerObject& request) { sent.push_back(request); });
    TutorialRail::services = {[] { happened.push_back("quest page"); },
                              [] { happened.push_back("no guide"); },
                              [](const std::string& event) { happened.push_back(event); },
                              {}};
    // As in the game, battles run steps 8 to 10, and the quest page runs all others.
    for (int rail : {MAIN, BATTLE_THREE, GUILD})
      for (int step = 1; step <= 15; ++step) {
        const std::string name = std::to_string(rail) + "." + std::to_string(step);
        const auto say = [name](const char* what) {
          return [=](auto*) { happened.push_back(what + name); };
        };
        const auto load = [name] { happened.push_back("load " + name); };
        TutorialAction action = rail == MAIN && step >= 8 && step <= 10
                                    ? TutorialAction::on<BattleScreen>(load, say("run "))
                                    : TutorialAction::on<QuestPage>(load, say("run "), say("end "));
        if (rail == MAIN && step >= 8 && step <= 10) action.find = [this] { return battle_.get(); };
        TutorialRail::setAction(rail, step, action);
      }
  }
  ~Tutorial() override {
    DataAccess::transport = before_;
    TutorialRail::services = {};
  }

  static ServerObject rail(int id, int steps, std::initializer_list<int> done,
                           bool complete = false) {
    std::vector<bool> flags(steps + 1);
    for (int step : done) flags[step] = true;
    return ServerObject()
        .setInteger(RAIL_ID, id)
        .setBoolean(TUTORIAL_IS_COMPLETED, complete)
        .setBooleans(TUTORIAL_STEPS_COMPLETED, flags);
  }
  static Ref<TutorialRailManager> logIn(std::vector<ServerObject> rails) {
    return make<TutorialRailManager>(
        ServerObject().setObjects(TUTORIAL_ALL_RAILS, std::move(rails)));
  }
  static void confirm(ServerObject message) {
    CharacterDALC::parse(
        message.setInteger(ACTION_TYPE, CharacterDALC::UPDATE_TUTORIAL_STATUS.code));
  }
  static void confirm(int rail, int step) {
    confirm(ServerObject().setInteger(RAIL_ID, rail).setInteger(TUTORIAL_STEP, step));
  }

  Ref<DisplayObject> battle_;
  const Zones noProgress_{{}};

 private:
  void (*before_)(const ServerObject&);
};

TEST_F(Tutorial, ResumesFromServerProgress) {
  const auto tutorial = logIn({rail(MAIN, 15, {1, 2, 4}), rail(GUILD, 11, {11}), ServerObject()});
  const TutorialRail* main = tutorial->getRail(MAIN);
  EXPECT_EQ(main->lastStepCompletedID(), 4);
  EXPECT_FALSE(main->getStepByStepID(3)->isCompleted);
  EXPECT_TRUE(main->isNextStep(5));
  EXPECT_EQ(tutorial->getActiveRail(), main);
  for (int none : {-1, 0, BATTLE_THREE, 4}) EXPECT_FALSE(tutorial->getRail(none)) << none;
  EXPECT_TRUE(tutorial->tutorialComplete());              // a missing rail counts as completed
  EXPECT_FALSE(tutorial->getRail(GUILD)->isCompleted());  // its steps have no fixed order
  EXPECT_FALSE(tutorial->getRail(GUILD)->getNextStep());

  // A single request reports all steps to the server.
  ASSERT_EQ(sent.size(), 1u);
  EXPECT_EQ(sent[0].getInteger(ACTION_TYPE), 29);
  const auto& rails = sent[0].getObjects(TUTORIAL_ALL_RAILS);
  ASSERT_EQ(rails.size(), 2u);
  const auto& steps = rails[0].getObjects(TUTORIAL_STEP_INFORMATION);
  ASSERT_EQ(steps.size(), 15u);
  EXPECT_EQ(steps[9].getInteger(TUTORIAL_STEP), 10);
  EXPECT_EQ(steps[9].getInteger(TUTORIAL_BLOB_ID), 10);
  EXPECT_EQ(steps[9].getString(TUTORIAL_STEP_IDENTIFIER), "Battle Two");
  EXPECT_EQ(rails[1].getObjects(TUTORIAL_STEP_INFORMATION).size(), 11u);

  EXPECT_TRUE(logIn({rail(MAIN, 15, {15})})->getRail(MAIN)->isCompleted());
  EXPECT_TRUE(logIn({rail(GUILD, 11, {}, true)})->getRail(GUILD)->isCompleted());
  EXPECT_FALSE(logIn({rail(MAIN, 15, {15}), rail(GUILD, 11, {})})->loadNextStep(noProgress_));
}

TEST_F(Tutorial, ContinuesAfterServerConfirms) {
  const auto tutorial = logIn({rail(MAIN, 15, {1, 2, 3, 4, 5})});
  sent.clear();
  const auto page = make<QuestPage>();
  EXPECT_TRUE(tutorial->loadNextStep(noProgress_));
  tutorial->continueTutorialRail(make<Sprite>());  // not a screen of the tutorial
  tutorial->continueTutorialRail(page);
  EXPECT_THAT(happened, ElementsAre("load 1.6", "run 1.6"));

  happened.clear();
  tutorial->getRail(MAIN)->sendTutorialStepCompleteMessage(6);
  tutorial->getRail(MAIN)->sendTutorialStepCompleteMessage(16);
  ASSERT_EQ(sent.size(), 1u);
  EXPECT_EQ(sent[0].getInteger(TUTORIAL_STEP), 6);
  EXPECT_TRUE(tutorial->getRail(MAIN)->isNextStep(6));
  confirm(MAIN, 6);
  EXPECT_THAT(happened, ElementsAre("tutorial_quest_profile", "end 1.6", "run 1.7"));

  // If the next step takes place in a battle, the tutorial opens the battle first.
  happened.clear();
  confirm(MAIN, 7);
  battle_ = make<BattleScreen>();
  tutorial->continueTutorialRail(battle_);
  EXPECT_THAT(happened,
              ElementsAre("tutorial_first_pre_battle_select", "end 1.7", "load 1.8", "run 1.8"));
  happened.clear();
  confirm(MAIN, 8);
  EXPECT_THAT(happened, ElementsAre("tutorial_strengths_and_weaknesses", "run 1.9"));
  happened.clear();
  confirm(MAIN, 9);  // the battle starts step 10 by itself
  EXPECT_THAT(happened, ElementsAre("tutorial_elemental_wheel"));
}

TEST_F(Tutorial, IgnoresInvalidConfirmations) {
  const auto tutorial = logIn({rail(MAIN, 15, {1, 2, 3, 4, 5})});
  confirm(ServerObject());
  confirm(ServerObject().setInteger(RAIL_ID, MAIN));
  confirm(BATTLE_THREE, 1);
  for (int step : {-1, 0, 16}) confirm(MAIN, step);
  EXPECT_THAT(happened, IsEmpty());
  confirm(MAIN, 3);
  EXPECT_EQ(tutorial->getRail(MAIN)->lastStepCompletedID(), 5);
}

// Players can skip a step during a battle. This must not trap them in the tutorial.
TEST_F(Tutorial, EndsWithLastStepDespiteSkippedOnes) {
  const auto tutorial = logIn(
      {rail(MAIN, 15, {1, 2, 3, 4, 5, 6, 7, 8, 10, 11, 12, 13, 14}), rail(BATTLE_THREE, 5, {})});
  sent.clear();
  confirm(MAIN, 15);
  ASSERT_EQ(sent.size(), 1u);
  EXPECT_EQ(sent[0].getInteger(ACTION_TYPE), 28);
  EXPECT_EQ(sent[0].getInteger(RAIL_ID), MAIN);
  EXPECT_FALSE(tutorial->getRail(MAIN)->isCompleted());
  EXPECT_FALSE(tutorial->getRail(MAIN)->getNextStep());

  happened.clear();
  confirm(ServerObject().setInteger(RAIL_ID, MAIN).setBoolean(TUTORIAL_IS_COMPLETED, false));
  EXPECT_THAT(happened, ElementsAre("no guide"));
  EXPECT_TRUE(tutorial->getRail(MAIN)->isCompleted());
  EXPECT_EQ(tutorial->getActiveRail(), tutorial->getRail(BATTLE_THREE));
  EXPECT_FALSE(tutorial->tutorialComplete());
}

TEST_F(Tutorial, UnlocksHomePageAfterThirdBattle) {
  load<PetBook>("PetBook.xml", "<x/>");
  XMLBook::addXML("Zone.xml", std::string_view("<x><zone><difficulty/></zone></x>"));
  load<ZoneBook>("ZoneBook.xml", "<x><zones><zone id='1' xml='Zone.xml'/></zones></x>");
  const Ref<ZoneData> zone = make<ZoneData>(*ZoneBook::lookupDifficulty(1, 0));
  const Zones progress({zone});
  const auto tutorial = logIn({rail(MAIN, 15, {}, true), rail(BATTLE_THREE, 5, {1})});

  EXPECT_TRUE(tutorial->loadNextStep(noProgress_));
  EXPECT_TRUE(tutorial->loadNextStep(progress));
  zone->setNodeCompleteCount(TutorialRail::BATTLE_THREE, 1);
  EXPECT_TRUE(tutorial->loadNextStep(progress));
  EXPECT_THAT(happened, ElementsAre("quest page", "quest page", "load 2.2"));

  EXPECT_FALSE(tutorial->homePageUnlocked());
  confirm(BATTLE_THREE, 2);
  EXPECT_TRUE(tutorial->homePageUnlocked());
  EXPECT_FALSE(tutorial->tutorialComplete());
}

}  // namespace
