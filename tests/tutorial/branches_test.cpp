// Tests screens that behave differently during the tutorial.

#include <iterator>
#include <sstream>

#include "Droskans.h"
#include "model/equipment/EquipmentBook.h"
#include "model/equipment/EquipmentData.h"
#include "model/utility/SaveState.h"
#include "tests/tutorial/Newcomer.h"

using testing::ElementsAreArray;

namespace {

// The names of the events contain spelling mistakes.
TEST_F(Newcomer, SendsAnalyticsEventAtEveryStage) {
  playThrough(ALL_STEPS);
  game.click("fightIcon");
  game.clickUntil("ability0", "RevampedVictoryWindow");
  game.wait(4000);

  std::vector<std::string> counted;
  for (const localserver::Json& event : game.server().web.analyticsEvents) {
    const std::string id = event.at("event_id");
    const bool isFromTutorial = id.starts_with("tutorial_") || id.starts_with("battlethree_");
    if (isFromTutorial) counted.push_back(id);
  }
  std::istringstream expected(R"(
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
      tutorial_bfour_wave_two tutorial_bfour_wave_three)");
  EXPECT_THAT(counted, ElementsAreArray(std::istream_iterator<std::string>(expected), {}));
}

TEST_F(Newcomer, GetsFeaturesHeldBackDuringTutorialWithoutNewLogIn) {
  game.restart({{"platform", "7"}, {"userID", "fern"}});  // this platform has a back key
  logIn();
  Droskans::SAVE_STATE().setReducedAnimations(true);
  Character::current()->addItem(make<EquipmentData>(EquipmentBook::lookup(1), 900, 1));  // a sword
  const auto openOptions = [&] { game.clickUntil("quitBtn", "RevampedOptionsWindow"); };
  const auto profileHasBadge = [&] {
    game.click("slot1");
    game.expect("PetWindow");
    const bool hasBadge = game.has("equipmentTab/badge");
    game.click("PetWindow/closeBtn");
    return hasBadge;
  };

  // The third battle
  playThrough(WAVES);
  openOptions();
  game.expectGreyed("supportBtn");
  game.key("F1");
  game.click("RevampedOptionsWindow/closeBtn");
  game.clickUntil("ability0", "RevampedVictoryWindow");
  EXPECT_FALSE(game.has("homeBtn"));

  // The shop
  playThrough(WAY_HOME);
  EXPECT_FALSE(game.has("shopBtn/badge"));
  playThrough(SUMMON);
  game.expect("crystal");  // despite reduced animations

  // The team for the fourth battle, which ends the tutorial
  playThrough(WAY_BACK_TO_MAP);
  EXPECT_EQ(Character::current()->daily(), 0);
  game.click("zone1/hitbox");
  game.click("node4/battleBtn");
  EXPECT_FALSE(profileHasBadge());
  game.drag("slot2", "slot3");
  EXPECT_TRUE(profileHasBadge());

  // The fourth battle, which the player can quit
  game.click("fightIcon");
  openOptions();
  game.key("F1");
  game.gone("RevampedOptionsWindow");
  openOptions();
  game.click("\"Quit\"");
  game.click("\"Yes\"");
  game.until("RevampedDefeatWindow");

  // The home page
  game.click("homeBtn");
  game.until("DailyRewardsWindow");
  game.expect("shopBtn/badge");
}

// The reward is a pet, whose window leads to the places where its badges can be found.
TEST_F(Newcomer, CanInspectRewardWithoutLeavingTutorial) {
  playThrough(SECOND_BATTLE);
  game.clickUntil("nextBtn", "JobCompletePopup");
  game.click("JobCompletePopup/Pebblit");
  game.click("searchBtn");
  game.click("goNowBtn#1");
  game.click("RevampedDialogWindow/closeBtn");
  game.click("PetShardLocatorWindow/closeBtn");
  game.click("PetInfoWindow/closeBtn");
  playThrough(EXPERIENCE);
}

// The battle starts while the player is on the home page.
TEST_F(Newcomer, ReturnsToMapAfterFightElsewhere) {
  restartAfter(WAY_BACK_TO_MAP);
  game.click("backBtn");
  startFirstBattle();

  game.clickUntil("ability0", "RevampedVictoryWindow");
  game.clickUntil("nextBtn", "RevampedZoneWindow");

  game.expect("ZonePage");
}

// The tutorial ends when the player arranges a team, even if other steps are incomplete.
TEST_F(Newcomer, CanGoHomeWhenTutorialEndsEarly) {
  restartAfter(THIRD_BATTLE);
  game.click("node1/battleBtn");
  EXPECT_FALSE(game.has("backBtn"));

  game.drag("slot1", "slot2");
  game.click("RevampedPreBattleSelectWindow/closeBtn");

  game.click("backBtn");
  game.expect("DailyRewardsWindow");  // greets players on the home page after the tutorial
}

}  // namespace
