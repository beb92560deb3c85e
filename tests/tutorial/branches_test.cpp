// Tests screens that behave differently during the tutorial.

#include <iterator>
#include <sstream>

#include "Droskans.h"
#include "model/equipment/EquipmentBook.h"
#include "model/equipment/EquipmentData.h"
#include "model/utility/SaveState.h"
#include "tests/tutorial/Newcomer.h"

namespace {

// The events that analysts evaluate, in the order of the tutorial. The spelling mistakes in their
// names must stay.
constexpr const char* TUTORIAL_EVENTS = R"(
    tutorial_story_panel_1 tutorial_enter_name_screen
    tutorial_target_select tutorial_target_attacked tutorial_welcome_warrior
    tutorial_long_press_function tutorial_battle_one
    tutorial_quest_profile tutorial_first_pre_battle_select
    tutorial_strengths_and_weaknesses tutorial_open_wheel tutorial_elemental_wheel
    tutorial_battle_two
    tutorial_open_zuvuda tutorial_add_xp tutorial_drosks_popup
    tutorial_goto_quest tutorial_click_battle_3
    tutorial_waves_battle_3 tutorial_bthree_wave_two tutorial_bthree_wave_three
    tutorial_battle_three
    battlethree_collect_battle_3 battlethree_back_home
    tutorial_bag_select tutorial_buy_select battlethree_shop_click
    tutorial_break_crystal_ravadazo tutorial_accpet_ravadazo tutorial_leave_shop
    battlethree_campaign_click tutorial_select_zone tutorial_select_node_four
    battlethree_pre_battle_select tutorial_remove_drosk
    tutorial_bfour_wave_two tutorial_bfour_wave_three)";

std::vector<std::string> wordsOf(const char* text) {
  std::istringstream words(text);
  return {std::istream_iterator<std::string>(words), {}};
}

// Returns the tutorial's events that the server has received.
std::vector<std::string> receivedEvents(localserver::Server& server) {
  std::vector<std::string> received;
  for (const localserver::Json& event : server.web.analyticsEvents) {
    const std::string id = event.at("event_id");
    const bool isFromTutorial = id.starts_with("tutorial_") || id.starts_with("battlethree_");
    if (isFromTutorial) received.push_back(id);
  }
  return received;
}

TEST_F(Newcomer, SendsAnalyticsEventAtEveryStage) {
  playTo(END);
  game.click("fightIcon");
  winBattle();
  game.wait(4000);  // until the events have been sent

  EXPECT_EQ(receivedEvents(game.server()), wordsOf(TUTORIAL_EVENTS));
}

// The options are in a window that the player can open during a battle.
class BattleOptions : public Newcomer {
 protected:
  void open() { game.clickUntil("quitBtn", OPTIONS); }
  void pressBackKey() { game.key("F1"); }

  static constexpr const char* PHONE = "1";  // a platform with a back key
  static constexpr const char* OPTIONS = "RevampedOptionsWindow";
};

TEST_F(BattleOptions, AreLimitedDuringTutorial) {
  startOn(PHONE);
  playTo(FIRST_BATTLE);

  open();
  pressBackKey();
  game.wait(1000);

  game.expect(OPTIONS);  // the back key has no effect
  game.expectGreyed("supportBtn");
}

TEST_F(BattleOptions, CloseOnBackKeyAfterTutorial) {
  setProgress(END);
  startOn(PHONE);
  startFirstBattle();

  open();
  pressBackKey();

  game.gone(OPTIONS);
}

TEST_F(Newcomer, CannotGoHomeAfterVictory) {
  playUntil("RevampedVictoryWindow");

  game.expect("nextBtn");
  EXPECT_FALSE(game.has("homeBtn"));
}

TEST_F(Newcomer, SeesNoBadgeOnShopYet) {
  startAt(SUMMON);

  game.expect("shopBtn");
  EXPECT_FALSE(game.has("shopBtn/badge"));
}

TEST_F(Newcomer, SeesBadgeOnShopAfterTutorial) {
  startAt(END);

  game.expect("shopBtn/badge");
}

// The summoned pet is in a crystal, which the guide asks the player to break. After the tutorial,
// players with reduced animations don't see any crystals.
TEST_F(Newcomer, SeesCrystalDespiteReducedAnimations) {
  startAt(SUMMON);
  Droskans::SAVE_STATE().setReducedAnimations(true);

  EXPECT_NO_THROW(playUntil("crystal"));
}

// The player is about to arrange a team for the fourth battle, which ends the tutorial. Several
// limits end with it.
class EndOfTutorial : public Newcomer {
 protected:
  EndOfTutorial() {
    startAt(NEW_TEAM);
    game.click("node4/battleBtn");
  }

  void endTutorial() { game.drag("slot2", "slot3"); }  // arranges the team

  static void giveEquipment() {
    constexpr int anyId = 900, level = 1;
    const Record<EquipmentRef> sword = EquipmentBook::lookup(1);
    Character::current()->addItem(make<EquipmentData>(sword, anyId, level));
  }

  bool profileHasBadge() {
    game.click("slot1");
    game.expect("PetWindow");
    const bool hasBadge = game.has("equipmentTab/badge");
    game.click("PetWindow/closeBtn");
    return hasBadge;
  }
};

TEST_F(EndOfTutorial, ShowsBadgeForNewEquipment) {
  giveEquipment();
  EXPECT_FALSE(profileHasBadge());

  endTutorial();

  EXPECT_TRUE(profileHasBadge());
}

TEST_F(EndOfTutorial, LetsPlayerQuitBattle) {
  endTutorial();
  game.click("fightIcon");
  game.clickUntil("quitBtn", "RevampedOptionsWindow");

  game.click("\"Quit\"");
  game.click("\"Yes\"");

  game.until("RevampedDefeatWindow");
}

TEST_F(EndOfTutorial, BringsFirstDailyReward) {
  endTutorial();
  game.click("RevampedPreBattleSelectWindow/closeBtn");
  EXPECT_EQ(Character::current()->daily(), 0) << "the player is still on the map";

  game.click("backBtn");

  game.until("DailyRewardsWindow");
}

// The reward of a quest is a pet. Its window lists places where the player can find more of it.
class RewardedPet : public Newcomer {
 protected:
  RewardedPet() {
    playTo(EXPERIENCE);
    game.clickUntil("nextBtn", "JobCompletePopup");
    game.click("JobCompletePopup/Pebblit");
  }

  void goToFirstPlace() {
    game.click("searchBtn");
    game.click("goNowBtn#1");
  }
};

TEST_F(RewardedPet, DoesNotLeadAwayFromTutorial) {
  goToFirstPlace();

  game.expect("RevampedDialogWindow", "Follow your guide first.");
  EXPECT_NO_THROW(playTo(NEXT_QUEST));
}

// The battle starts while the player is on the home page.
TEST_F(Newcomer, ReturnsToMapAfterFightElsewhere) {
  startAt(NEW_TEAM);
  game.click("backBtn");
  game.expect("HomePage");

  startFirstBattle();
  winBattle();
  game.clickUntil("nextBtn", "RevampedZoneWindow");

  game.expect("ZonePage");
}

// The tutorial ends when the player arranges a team, even before the third victory.
TEST_F(Newcomer, CanGoHomeWhenTutorialEndsEarly) {
  constexpr int noVictories = 0;
  startAt(QUEST_REWARD, noVictories);
  game.click("node1/battleBtn");
  EXPECT_FALSE(game.has("backBtn"));

  game.drag("slot1", "slot2");  // ends the tutorial
  game.click("RevampedPreBattleSelectWindow/closeBtn");

  game.click("backBtn");
  game.expect("DailyRewardsWindow");  // greets players on the home page after the tutorial
}

}  // namespace
