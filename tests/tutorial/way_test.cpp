#include <gmock/gmock.h>
#include <random>

#include "dalcs/CharacterDALC.h"
#include "es/EsConstants.h"
#include "model/character/Character.h"
#include "model/error/ErrorCode.h"
#include "model/job/Jobs.h"
#include "model/pet/PetData.h"
#include "model/pet/PetTeam.h"
#include "model/tutorial/TutorialRailManager.h"
#include "runtime/display/Stage.h"
#include "tools/Driver.h"
#include "tools/Sight.h"

using namespace EsConstants;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace {

// The steps of both rails are counted in one line here.
constexpr int MAIN_STEPS = 15, ALL_STEPS = 20;
constexpr int PATIENCE = 240;  // seconds for each step

// A new player who does what the guide asks, and in a battle what comes first.
class Newcomer : public testing::Test {
 protected:
  Newcomer() { logIn(); }

  void logIn() {
    game.login("newcomer", true);
    player_ = game.server().sessions.back()->player;
  }

  // The furthest one that the server knows to be done.
  int step() {
    int furthest = 0;
    for (int rail : {0, 1}) {
      const auto& done = player_->state.at(TUTORIAL_ALL_RAILS)[rail].at(TUTORIAL_STEPS_COMPLETED);
      for (int i = 1; i < std::ssize(done); ++i)
        if (done[i]) furthest = rail * MAIN_STEPS + i;
    }
    return furthest;
  }

  bool press(const std::string& path) {
    if (!game.has(path)) return false;
    const auto at = Sight::reach(game.find(path));
    if (at) game.click(*at);
    return at.has_value();
  }

  void move() {
    if (game.has("RevampedCharacterCustomizeWindow") && press("nameTxt")) {
      game.type("Fern");
      press("saveBtn");
    } else if (game.has("RevampedPreBattleSelectWindow") && game.has("OracleLarge")) {
      game.drag("roster/PetPortraitSmall", "slot1");
    } else if (game.has("OracleHolder/target")) {
      game.click(Sight::shownBox(game.find("OracleHolder/target")).center());
    } else {
      for (const char* way :
           {"OracleHolder", "DialogPopup", "JobCompletePopup", "nextBtn", "achievementNameText",
            "StarLevelUpPopup", "PetModifiersWindow/closeBtn", "SkillBubble",
            "RevampedDialogWindow/closeBtn", "BattlePetSelectWindow/hitbox"})
        if (press(way)) return;
      press(step() == ALL_STEPS - 1 ? "zone1/hitbox" : "ability0");  // the map has its own arrow
    }
  }

  // Until the server has that step or a later one. `meddle` runs before each move.
  void playTo(int wanted, const std::function<void()>& meddle = {}) {
    for (int looks = 0, last = step(); step() < wanted; ++looks) {
      if (std::exchange(last, step()) != step()) looks = 0;
      if (looks > PATIENCE) throw std::runtime_error(stuck());
      game.wait(1000);
      if (meddle) meddle();
      if (step() < wanted) move();
    }
  }

  void refuseNext(const DALCAction& action) {
    game.server().control("refuse " + std::to_string(ErrorCode::BAD_CLIENT_DATA) + " 2 " +
                          std::to_string(action.code));
  }

  std::string stuck() {
    return "no way on after step " + std::to_string(step()) + "\n" + game.tree();
  }

  void expectFinished() {
    game.wait(1000);
    const Character& player = *Character::current();
    EXPECT_TRUE(player.railManager()->tutorialComplete());
    std::vector<int> pets;
    for (const auto& pet : player.pets()) pets.push_back(pet->petID());
    EXPECT_THAT(pets, UnorderedElementsAre(1, 2, 3, 4, 14));
    EXPECT_THAT(player.jobs()->completeJobs(), UnorderedElementsAre(1, 2, 3, 4));
    EXPECT_EQ(player.gold(), player_->state.at(CHARACTER_GOLD));
    EXPECT_FALSE(game.has("OracleHolder"));
    EXPECT_THAT(game.unseenFlaws(), IsEmpty());
  }

  Driver game;
  const localserver::Player* player_;  // as the server has it
};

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
