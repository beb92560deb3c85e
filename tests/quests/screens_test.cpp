#include <gmock/gmock.h>

#include "Droskans.h"
#include "dalcs/CharacterDALC.h"
#include "dalcs/JobDALC.h"
#include "es/EsConstants.h"
#include "model/error/ErrorCode.h"
#include "model/job/JobBook.h"
#include "runtime/core/Loop.h"
#include "runtime/display/Stage.h"
#include "tests/PlayTest.h"
#include "tools/Sight.h"
#include "ui/daily/DailyRewardsWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/game/GameContainer.h"
#include "ui/job/HomePageQuestButton.h"
#include "ui/job/JobNPCTile.h"
#include "ui/job/JobNotices.h"
#include "ui/job/RevampedQuestWindow.h"
#include "ui/menu/MenuScreen.h"

using namespace EsConstants;

namespace {

struct Quests : PlayTest {
  // Gives the player fixed quests and daily tasks, so that new ones in the data don't affect the
  // tests.
  Quests() {
    tellServer(R"(set veteran cha61 "2026-12-26 08:00:00")");
    tellServer("set veteran cha37 " + newJobs({31, 21, 109, 1000}));
    tellServer(R"(set veteran que03 [{"que01":1,"que02":true},{"que01":2,"que02":false}])");
  }
  ~Quests() override {
    Loop::setWallClock(start);
    setZone(zone.empty() ? nullptr : zone.c_str());
  }

  static std::string newJobs(std::initializer_list<int> ids) {
    std::string jobs;
    for (int id : ids)
      jobs += (jobs.empty() ? "[" : ",") + (R"({"job0":)" + std::to_string(id)) +
              R"(,"job1":0,"job2":false,"job5":false,"job6":true})";
    return jobs + "]";
  }
  static void setZone(const char* name) {
    name ? setenv("TZ", name, 1) : unsetenv("TZ");
    tzset();
  }
  void expectGold(int gold) {
    game.wait(500);
    EXPECT_EQ(Character::current()->gold(), gold);
    EXPECT_EQ(game.server().sessions.at(0)->player->state().at(CHARACTER_GOLD), gold);
  }

  const double start = Loop::wallClock();
  const std::string zone = getenv("TZ") ? getenv("TZ") : "";
};

TEST_F(Quests, EveryObjectiveOpensItsScreen) {
  constexpr int home = Page::PAGE_HOME, map = Page::PAGE_QUEST;
  const struct {
    const char *job, *shown;
    int page;
    bool closesQuests = true;
  } cases[] = {
      {"objective='defeat' target='pet'", "ZonePage", map},
      {"objective='defeat' target='node' difficulty='-1'", "ZonePage", map},
      {"objective='defeat' target='zonenode' zoneID='1' nodeID='10' difficulty='1'",
       "RevampedZoneWindow/node10", map},
      {"objective='defeat' target='zonenode' zoneID='77' difficulty='-1'", "ZonePage", map},
      {"objective='defeat' target='zonenode' zoneID='77'", "\"haven't unlocked\"", home, false},
      {"objective='defeat' target='raid'", "\"in a guild\"", home, false},
      {"objective='feed' target='building'", "\"in a guild\"", home, false},
      {"objective='defeat' target='pvp'", "EventPage", Page::PAGE_EVENTS},
      {"objective='obtain' target='guild'", "RevampedGuildPage", Page::PAGE_GUILD},
      {"objective='level'", "DroskansPopup", home},
      {"objective='equiporupgrade'", "DroskansPopup", home, false},
      {"objective='equip' petID='1'", "PetProfileEquipmentContent", home},
      {"objective='train' petID='1'", "PetProfileTrainingContent", home},
      {"objective='fusion' petID='1'", "PetProfileFusionContent", home},
      {"objective='fusion' petID='999'", "DroskansPopup", home},
      {"objective='spend' target='bundle' bundleID='1'", "RevampedShopPopup", home},
      {"objective='spend' target='bundle'", "RevampedShopPage", Page::PAGE_SHOP},
      {"objective='obtain' target='totalstars'", "StarLevelWindow", map},
      {"objective='facebook' target='fblike'", "\"on this device\"", home, false},
      {"objective='craft'", "JobWindow", home, false},
  };
  ASSERT_EQ(game.server().control("guild veteran none"), "ok");
  game.login("veteran");
  for (const auto& [job, shown, page, closesQuests] : cases) {
    SCOPED_TRACE(job);
    DialogManager::clearDialogs();
    MenuScreen::current()->setPage(home);
    HomePageQuestButton::openQuests();
    pugi::xml_document text;
    text.load_string((std::string("<job ") + job + "/>").c_str());
    JobRef(text.document_element()).gotoObjective();
    EXPECT_NO_THROW(game.expect(shown));
    EXPECT_EQ(MenuScreen::current()->pageID(), page);
    EXPECT_FALSE(game.has("OracleHolder"));  // only newcomers see the guide
    EXPECT_EQ(game.has("RevampedQuestWindow"), !closesQuests);
  }
}

TEST_F(Quests, QuestOpensItsBundleInAnyTabOrder) {
  play({"restart data=tests/othergame", "login veteran"});
  pugi::xml_document text;
  text.load_string("<job objective='spend' target='bundle' bundleID='40'/>");
  JobRef(text.document_element()).gotoObjective();
  game.expect("RevampedShopPopup/bundle40");
}

TEST_F(Quests, TabBadgeStaysWithinItsTab) {
  play({"login veteran", "server did veteran buy 1 1", "wait 3500",
        "click HomePageQuestButton/button", "wait 1000"});
  const Rect tab = game.find("RevampedTab\"Daily Tasks\"/tabOff").bounds(nullptr);
  const Rect mark = game.find("RevampedTab\"Daily Tasks\"/badge/mark").bounds(nullptr);
  EXPECT_GT(mark.x, tab.center().x);
  EXPECT_LE(mark.right(), tab.right());
}

TEST_F(Quests, RewardIsPaidOnceAfterErrorAndDoubleClick) {
  game.login("veteran");
  tellServer("did veteran win 1 1 3");
  game.wait(4000);
  game.click("HomePageQuestButton/button");
  refuseNext(game.server(), JobDALC::GET_LOOT, ErrorCode::JOB_INCOMPLETE);
  game.click("lootButton");
  game.expect("RevampedDialogWindow", "has not been completed");
  game.click("RevampedDialogWindow/closeBtn");
  game.gone("RevampedDialogWindow");
  expectGold(5'000'000);

  game.click("JobWindow/JobNPCTile#1");
  const Point button = game.aim("lootButton");
  Stage& stage = *Droskans::STAGE();
  for (int i = 0; i < 2; ++i) {  // clicks twice before the answer arrives
    stage.movePointer(button);
    stage.pressPointer();
    stage.releasePointer();
  }
  game.expect("RevampedJobCompleteWindow");
  expectGold(5'004'000);
  EXPECT_FALSE(game.has("RevampedDialogWindow"));
}

TEST_F(Quests, OtherPaymentIsNotMistakenForCollectedQuest) {
  // The server's answer may omit the collected quest, or list it as started again.
  const struct {
    const char *way, *button;
    std::string payment;
  } cases[] = {
      {"HomePageQuestButton/button", "lootButton", R"("cha38": [], "cha37": [])"},
      {"HomePageTaskBar", "claimBtn", R"("cha38": [109], "cha37": )" + newJobs({31, 109})},
  };
  for (const auto& [way, button, payment] : cases) {
    game.restart();
    game.login("veteran");
    tellServer("did veteran win 1 1 3");
    tellServer("did veteran buy 1 1");
    game.wait(4000);
    game.click(way);
    tellServer("silence on");
    game.click(button);
    tellServer("push 9 2 {\"cha38\": [1], \"cha37\": " + newJobs({31, 21, 109, 1000}) + "}");
    game.wait(500);
    EXPECT_FALSE(game.has("RevampedJobCompleteWindow"));
    EXPECT_TRUE(DialogManager::isLoading()) << "for " << button;
    tellServer("push 9 2 {" + payment + "}");
    game.wait(500);
    EXPECT_FALSE(DialogManager::isLoading()) << "for " << button;
    tellServer("silence off");
  }
}

TEST_F(Quests, PaymentWithoutQuestsIsShownAndKeepsSession) {
  game.login("veteran");
  tellServer("did veteran win 1 1 3");
  game.wait(4000);
  game.click("HomePageQuestButton/button");
  tellServer("silence on");
  game.click("lootButton");
  tellServer(R"(push 9 2 {"ite4": [{"ite1": 1, "ite2": 3, "ite3": 4000}]})");
  game.expect("RevampedJobCompleteWindow", "4,000");
  game.skip(61'000);
  EXPECT_FALSE(game.has("\"Reconnect\""));
}

TEST_F(Quests, QuestUpdatesDoNotPreventTimeout) {
  game.login("veteran");
  ask(CharacterDALC::doDailyReward(), MenuScreen::current(), [] {}, {.keepLoading = true});
  game.wait(100);
  tellServer("did veteran win 1 1 2");
  game.wait(100);
  game.skip(59'000);
  EXPECT_TRUE(DialogManager::isLoading());
  game.skip(2000);
  game.expect("\"Reconnect\"");
}

TEST_F(Quests, BannerLeavesKeyboardFocusToWindowBelow) {
  const std::string banner = R"(server push 9 9 {"job0": 1})";
  play({"server set veteran cha30 true", "restart platform=7", "login veteran", "key F11", banner,
        "expect QuestCompleteSlideOut", "key F1", "gone AdminLoginWindow", "key F11", banner,
        "wait 1000", "expect QuestCompleteSlideOut", "type $adminPassword", "key ENTER",
        "expect AdminWindow"});
}

TEST_F(Quests, TransitionToMapIsNotBlack) {
  play({"login veteran", "click HomePageQuestButton/JobNPCTile#1", "click gotoButton", "wait 500"});
  const auto sky = game.screenshot()->at(250, 70);
  EXPECT_GT(sky >> 8 & 0xFF, 60u);  // the green component
}

TEST_F(Quests, RankReachedInBattleIsPaidOnceInAdditionToLoot) {
  tellServer("set veteran cha44/3/ach1 24");
  tellServer("set veteran cha44/3/ach2 0");
  game.login("veteran");
  tellServer("fight veteran 1 0 3");
  game.click("autoPlayBtn");
  game.until("QuestCompleteSlideOut", "Flour Power");
  game.until("RevampedVictoryWindow");
  game.wait(2000);
  EXPECT_FALSE(game.has("RevampedAchievementCompletePopup")) << "it would cover the victory";
  game.click("nextBtn");
  game.untilGone("BattleScreen");
  game.expect("RevampedAchievementCompletePopup", "Defeat 25 Pets.");
  EXPECT_GT(Character::current()->gold(), 5'001'000);
  expectGold(Character::current()->gold());
}

TEST_F(Quests, CalendarRequestsNextRewardAtMidnight) {
  tellServer("clock 2037-01-31 23:59:30");
  game.login("veteran");
  DialogManager::showDialog(make<DailyRewardsWindow>(false));
  game.expect("currentDayTxt", "DAY 1");
  EXPECT_FALSE(game.has("currentClaimBtn"));
  game.until("currentClaimBtn");
  game.expect("DailyRewardsWindow", "FEBRUARY SIGN IN BONUS");
  game.click("currentClaimBtn");
  game.click("RevampedItemListWindow/closeBtn");
  game.gone("DailyRewardsWindow");
  expectGold(5'000'500);

  game.skip(24 * 3'600'000);  // the next reward is available, but hasn't been requested yet
  refuseNext(game.server(), CharacterDALC::DAILY_REWARD, ErrorCode::PASSWORD_OR_USERNAME_INCORRECT);
  DialogManager::showDialog(make<DailyRewardsWindow>(false));
  play({"wait 3000", "expect timerTxt 23:59", "click DailyRewardsWindow/closeBtn"});
  DialogManager::showDialog(make<DailyRewardsWindow>(false));
  game.expect("currentClaimBtn");
}

TEST_F(Quests, PaidQuestIsAnnouncedOnceWithItsReward) {
  play({"server set veteran que03/0/que02 false", "server set veteran cha38 [1,2,3,4,5,6,7,10,12]",
        "server set veteran cha37/0/job0 8", "server set veteran cha37/0/job1 25", "login veteran",
        "click HomePageQuestButton/button", "click JobWindow/JobNPCTile#1", "click lootButton",
        "expect RevampedJobCompleteWindow", "wait 1500"});
  EXPECT_FALSE(game.has("JobCompletePopup"));

  DialogManager::clearDialogs();
  // The next reward is a pet that the player already has.
  play({"server did veteran win 1 2 6", "wait 4000", "click HomePageQuestButton/button",
        "click JobWindow/JobNPCTile#1", "click lootButton", "expect RevampedJobCompleteWindow"});
  EXPECT_THAT(game.tree("RevampedJobCompleteWindow"), testing::HasSubstr("Badge"));
}

// The calendar uses the server's date, which is in UTC.
TEST_F(Quests, NewMonthPaysInEveryTimeZone) {
  const struct {
    const char *zone, *time;
    int gold, energy;
  } cases[] = {{"EAST-3", "2037-01-31 23:00:00", 0, 50},
               {"WEST+8", "2037-02-01 01:00:00", 500, 50}};
  for (const auto& [zone, time, gold, energy] : cases) {
    SCOPED_TRACE(zone);
    setZone(zone);
    tellServer(std::string("clock ") + time);
    game.restart();
    game.login("veteran");
    expectGold(5'000'000 + gold);
    EXPECT_EQ(Character::current()->energy(), 60 + energy);
  }
}

TEST_F(Quests, RejectedResetIsNotAnnounced) {
  game.login("veteran");
  game.click("HomePageTaskBar");
  tellServer(R"(push 9 5 {"act1": 37})");
  game.expect("RevampedDialogWindow", "Invalid Quest");
  EXPECT_THAT(game.tree(), testing::Not(testing::HasSubstr("A new day")));
}

TEST_F(Quests, UpdatesAndPaymentsDeselectQuest) {
  play({"login veteran", "click HomePageQuestButton/button", "expect gotoButton"});
  tellServer("did veteran win 1 1 3");
  play({"gone gotoButton", "expect JobWindow Choose a quest", "wait 3000",
        "click JobWindow/JobNPCTile#1", "click lootButton",
        "click RevampedJobCompleteWindow/closeBtn", "wait 1000", "expect JobWindow Choose a quest",
        "expect HomePageQuestButton/JobNPCTile"});
}

TEST_F(Quests, SignInThatOutlivesItsWindowLeavesNoLoadingWindow) {
  play({"restart platform=1 switches=games:cancel", "login veteran", "device games silent",
        "click HomePageTaskBar", R"(click RevampedTab"Achievements")", "click ach",
        "expect LoadingWindow"});
  DialogManager::getDialogByClass<RevampedQuestWindow>()->remove();
  play({"wait 51000", "gone LoadingWindow"});
}

TEST_F(Quests, ButtonShowsAtMostFiveNewQuests) {
  game.login("veteran");
  tellServer(R"(push 9 3 {"cha38": [], "que03": [], "cha37": )" +
             newJobs({101, 11, 14, 16, 17, 21, 22, 40}) + "}");
  game.wait(100);
  const HomePageQuestButton& button = *HomePageQuestButton::current();
  ASSERT_TRUE(button.getTile(4));
  EXPECT_FALSE(button.getTile(5));
  EXPECT_EQ(button.getTile(0)->jobRef()->id(), 11);
  game.click("HomePageQuestButton/JobNPCTile#1");
  game.expect("JobWindow/nameTxt");
  EXPECT_EQ(button.getTile(0)->jobRef()->id(), 14) << "the first has been seen";
}

TEST_F(Quests, FifthQuestIsPartlyVisibleInStrip) {
  tellServer("set veteran cha37 " + newJobs({31, 16, 17, 21, 22}));
  play({"login veteran", "click HomePageQuestButton/button", "wait 1000"});
  EXPECT_GT(Sight::shownBox(game.find("JobWindow/JobNPCTile#5")).height, 20);
}

TEST_F(Quests, AndroidPlayerCanSignOutOfGamesServiceAndBackIn) {
  game.restart({{"platform", "1"}});
  game.login("veteran");
  game.click("HomePageQuestButton/button");
  game.click("RevampedTab\"Achievements\"");
  game.click("log");
  game.expect("RevampedDialogWindow", "signed out");
  game.click("RevampedDialogWindow/closeBtn");
  game.gone("log");
  game.click("ach");
  game.expect("log");
  game.check();
}

}  // namespace

TEST_F(Quests, HugeCalendarDayDoesNotOverflow) {
  play({"login veteran", "click More", "server silence on", "click dailyRewardsBtn",
        R"(server push 2 14 {"cha49": 2147483647})", "expect DailyRewardsWindow NEXT REWARD"});
}

TEST_F(Quests, BackKeyClosesFrontmostWindow) {
  play({"restart platform=7", "login veteran"});
  DialogManager::showOn(GameContainer::LAYER_OVERLAY, make<JobCompletePopup>(JobBook::lookup(8)));
  DialogManager::showDialog(make<RevampedQuestWindow>());
  play({"wait 1500", "key F1", "gone JobCompletePopup", "expect RevampedQuestWindow"});
}

TEST_F(Quests, NewStepOfCollectedQuestlineShowsCompleteStory) {
  std::string task, story;
  while (task.size() < 110) task += "Win every battle. ";
  while (story.size() < 300) story += "The tide was late again. ";
  tellServer("spoil JobBook.xml <x><jobs><job id='15' desc='" + task + "'><lore>" + story +
             "</lore></job></jobs><questlines><questline id='1' name='Tides'><job id='15'/>"
             "</questline></questlines></x>");
  tellServer("set veteran cha37/0/job0 15");
  play({"login veteran", "click HomePageQuestButton/button", "expect JobWindow/nameTxt Tides",
        "gone JobWindow/previewChest"});  // its reward was already collected
  const auto end = [this](const char* path) { return field(path).y() + field(path).textHeight(); };
  constexpr double roll = 205;  // the lower edge of the scroll
  EXPECT_LE(end("JobWindow/descTxt"), field("JobWindow/loreTxt").y());
  EXPECT_LE(end("JobWindow/loreTxt"), roll);
}

TEST_F(Quests, LongBroadcastScrollsToItsEnd) {
  game.login("veteran");
  std::string text;
  while (text.size() < 280) text += "The Sky Fair opens tonight. ";
  tellServer(R"(push 1 2 {"not0": 10, "not1": ")" + text + "\"}");
  play({"wait 1000", "check"});
  const auto box = [&] { return field("GameNotification/messageTxt").bounds(nullptr); };
  EXPECT_GE(box().x, 0);
  EXPECT_GT(box().right(), 800);
  game.wait(16'000);
  EXPECT_LT(box().x, 0);
  EXPECT_LE(box().right(), 800);
}
