// Tests the windows of quests, daily tasks, achievements and daily rewards.

#include <gmock/gmock.h>

#include "Droskans.h"
#include "dalcs/CharacterDALC.h"
#include "dalcs/GameDALC.h"
#include "dalcs/JobDALC.h"
#include "model/app/AppInfo.h"
#include "model/error/ErrorCode.h"
#include "model/item/CurrencyBook.h"
#include "model/job/JobBook.h"
#include "runtime/display/Stage.h"
#include "tests/menu/MainScreen.h"
#include "tools/Sight.h"
#include "ui/daily/DailyRewardsWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/game/GameContainer.h"
#include "ui/game/GameNotification.h"
#include "ui/job/HomePageQuestButton.h"
#include "ui/job/JobNPCTile.h"
#include "ui/job/JobNotices.h"
#include "ui/job/RevampedQuestWindow.h"
#include "utility/Format.h"

namespace {

using namespace EsConstants;
using localserver::Json;
using testing::HasSubstr;
using testing::Not;

class Quests : public MainScreen {
 protected:
  // The ids of some quests and tasks.
  enum { FLOUR_POWER = 31, HARD_BATTLES = 21, DAILY_BAG = 109, ALL_TASKS = 1000 };

  // Gives the player fixed quests and daily tasks, so that new ones in the data don't affect the
  // tests.
  Quests() {
    setValue("veteran", CHARACTER_LAST_DAILY_JOB_UPDATE, "2026-12-26 08:00:00");
    setValue("veteran", CHARACTER_JOBS_ACTIVE, usualJobs);
    setValue("veteran", QUESTLINE_QUESTLINES,
             {{{QUESTLINE_ID, 1}, {QUESTLINE_ISLOOTED, true}},
              {{QUESTLINE_ID, 2}, {QUESTLINE_ISLOOTED, false}}});
  }

  // Returns jobs without progress that the player hasn't looked at.
  static Json newJobs(const std::vector<int>& ids) {
    Json jobs = Json::array();
    for (int id : ids)
      jobs.push_back({{JOB_ID, id},
                      {JOB_PROGRESS, 0},
                      {JOB_ISLOOTED, false},
                      {JOB_BEEN_SEEN, false},
                      {JOB_IS_ACTIVE, true}});
    return jobs;
  }

  // These functions complete a quest or task on the server, and wait until its banner is gone.
  void completeFlourPower() {
    tellServer("did veteran win 1 1 3");
    game.wait(4000);
  }
  void completeDailyBag() {
    tellServer("did veteran buy 1 1");
    game.wait(4000);
  }

  void openQuests() { game.click("HomePageQuestButton/button"); }
  void expectGold(int gold) {
    game.wait(500);
    EXPECT_EQ(player().gold(), gold);
    EXPECT_EQ(game.account("veteran").state().at(CHARACTER_GOLD), gold);
  }

  const Json usualJobs = newJobs({FLOUR_POWER, HARD_BATTLES, DAILY_BAG, ALL_TASKS});
  static constexpr int initialGold = 5'000'000;
};

// Clicks "GO NOW" on a quest.
class GoNow : public Quests {
 protected:
  static void goNow(const std::string& attributes) {
    pugi::xml_document job;
    job.load_string(("<job " + attributes + "/>").c_str());
    JobRef(job.document_element()).gotoObjective();
  }
};

// Uses game data in which the shop has other tabs. Has only one test, because it replaces the
// server that the tests of a class share.
class GoNowInOtherGame : public GoNow {};

TEST_F(GoNow, OpensScreenOfEachObjective) {
  constexpr int home = Page::PAGE_HOME, map = Page::PAGE_QUEST;
  enum QuestWindow { CLOSES, STAYS_OPEN };
  const struct {
    const char *job, *shown;
    int page;
    QuestWindow questWindow = CLOSES;
  } rows[] = {
      {"objective='defeat' target='pet'", "ZonePage", map},
      {"objective='defeat' target='node' difficulty='-1'", "ZonePage", map},
      {"objective='defeat' target='zonenode' zoneID='1' nodeID='10' difficulty='1'",
       "RevampedZoneWindow/node10", map},
      {"objective='defeat' target='zonenode' zoneID='77' difficulty='-1'", "ZonePage", map},
      {"objective='defeat' target='zonenode' zoneID='77'", "\"haven't unlocked\"", home,
       STAYS_OPEN},
      {"objective='defeat' target='raid'", "\"in a guild\"", home, STAYS_OPEN},
      {"objective='feed' target='building'", "\"in a guild\"", home, STAYS_OPEN},
      {"objective='defeat' target='pvp'", "EventPage", Page::PAGE_EVENTS},
      {"objective='obtain' target='guild'", "RevampedGuildPage", Page::PAGE_GUILD},
      {"objective='level'", "DroskansPopup", home},
      {"objective='equiporupgrade'", "DroskansPopup", home, STAYS_OPEN},
      {"objective='equip' petID='1'", "PetProfileEquipmentContent", home},
      {"objective='train' petID='1'", "PetProfileTrainingContent", home},
      {"objective='fusion' petID='1'", "PetProfileFusionContent", home},
      {"objective='fusion' petID='999'", "DroskansPopup", home},
      {"objective='spend' target='bundle' bundleID='1'", "RevampedShopPopup", home},
      {"objective='spend' target='bundle'", "RevampedShopPage", Page::PAGE_SHOP},
      {"objective='obtain' target='totalstars'", "StarLevelWindow", map},
      {"objective='facebook' target='fblike'", "\"on this device\"", home, STAYS_OPEN},
      {"objective='craft'", "JobWindow", home, STAYS_OPEN},
  };
  tellServer("guild veteran none");
  game.login("veteran");

  for (const auto& row : rows) {
    SCOPED_TRACE(row.job);
    DialogManager::clearDialogs();
    menu().setPage(home);
    HomePageQuestButton::openQuests();

    goNow(row.job);

    EXPECT_NO_THROW(game.expect(row.shown));
    EXPECT_EQ(menu().pageID(), row.page);
    EXPECT_EQ(game.has("RevampedQuestWindow"), row.questWindow == STAYS_OPEN);
    EXPECT_FALSE(game.has("OracleHolder"));  // only newcomers see the guide
  }
}

TEST_F(GoNowInOtherGame, OpensBundleInAnyOrderOfTabs) {
  play({"restart data=tests/othergame"});
  game.login("veteran");

  goNow("objective='spend' target='bundle' bundleID='40'");

  game.expect("RevampedShopPopup/bundle40");
}

// While the page changes, there must always be something behind the closing windows.
TEST_F(GoNow, BackgroundIsNotBlackDuringTransitionToMap) {
  constexpr unsigned black = 0;
  constexpr int x = 250, y = 70;  // a place without buttons or windows
  game.login("veteran");
  game.click("HomePageQuestButton/JobNPCTile#1");

  game.click("gotoButton");
  game.wait(500);

  const unsigned background = game.screenshot()->at(x, y) & 0xFFFFFF;  // without its opacity
  EXPECT_NE(background, black);
}

TEST_F(Quests, BadgeStaysWithinItsTab) {
  game.login("veteran");
  completeDailyBag();

  openQuests();
  game.wait(1000);

  const Rect tab = game.find("RevampedTab\"Daily Tasks\"/tabOff").bounds(nullptr);
  const Rect badge = game.find("RevampedTab\"Daily Tasks\"/badge/mark").bounds(nullptr);
  EXPECT_GT(badge.x, tab.center().x);
  EXPECT_LE(badge.right(), tab.right());
}

// Opens the quests while the reward for "Flour Power" can be collected.
class Reward : public Quests {
 protected:
  Reward() {
    game.login("veteran");
    completeFlourPower();
    openQuests();
  }

  static constexpr int reward = 4000;
};

TEST_F(Reward, CanBeCollectedAfterRejection) {
  refuseNext(game.server(), JobDALC::GET_LOOT, ErrorCode::JOB_INCOMPLETE);
  game.click("lootButton");
  dismiss("has not been completed");
  expectGold(initialGold);

  game.click("JobWindow/JobNPCTile#1");
  game.click("lootButton");
  game.expect("RevampedJobCompleteWindow");
  expectGold(initialGold + reward);
}

TEST_F(Reward, IsPaidOnceAfterDoubleClick) {
  const Point button = game.aim("lootButton");
  Stage& stage = *Droskans::STAGE();
  for (int click = 0; click < 2; ++click) {  // both arrive before the server's answer
    stage.movePointer(button);
    stage.pressPointer();
    stage.releasePointer();
  }

  game.expect("RevampedJobCompleteWindow");
  expectGold(initialGold + reward);
  EXPECT_FALSE(game.has("RevampedDialogWindow")) << "the second click causes an error";
}

TEST_F(Reward, IsShownEvenIfServerSendsNoQuests) {
  const Json gold = {{ITEM_ID, CurrencyRef::CURRENCY_GOLD},
                     {ITEM_TYPE, ItemRef::ITEM_TYPE_CURRENCY},
                     {ITEM_QTY, reward}};
  tellServer("silence on");  // the test sends the answer instead of the server
  game.click("lootButton");

  push(JobDALC::GET_LOOT, {{ITEM_LIST, Json::array({gold})}});

  game.expect("RevampedJobCompleteWindow", Util::numberFormat(reward));
  game.skip(61'000);  // the time limit for answers is a minute
  EXPECT_FALSE(game.has("\"Reconnect\"")) << "the game still waits for an answer";
}

// The player collects a reward, and the game has to recognise the server's answer by its lists of
// completed and active jobs. The test sends these messages, so the server itself stays silent.
class PendingReward : public Quests {
 protected:
  struct JobLists {
    std::vector<int> completed, active;
  };
  void serverAnswers(const JobLists& jobs) {
    push(JobDALC::GET_LOOT, {{CHARACTER_JOBS_COMPLETE, jobs.completed},
                             {CHARACTER_JOBS_ACTIVE, newJobs(jobs.active)}});
    game.wait(500);
  }
};

TEST_F(PendingReward, IsNotMistakenForRewardOfOtherQuest) {
  constexpr int otherQuest = 1;
  game.login("veteran");
  completeFlourPower();
  openQuests();
  tellServer("silence on");
  game.click("lootButton");

  serverAnswers({.completed = {otherQuest}, .active = {FLOUR_POWER}});
  EXPECT_FALSE(game.has("RevampedJobCompleteWindow"));
  EXPECT_TRUE(DialogManager::isLoading());

  // Some answers omit the collected quest.
  serverAnswers({.completed = {}, .active = {}});
  EXPECT_FALSE(DialogManager::isLoading());
}

TEST_F(PendingReward, ArrivesEvenIfSameTaskStartsAgain) {
  game.login("veteran");
  completeDailyBag();
  game.click("HomePageTaskBar");
  tellServer("silence on");
  game.click("DailyTaskTile\"Daily Bag\"/claimBtn");
  ASSERT_TRUE(DialogManager::isLoading());

  serverAnswers({.completed = {DAILY_BAG}, .active = {DAILY_BAG, ALL_TASKS}});

  EXPECT_FALSE(DialogManager::isLoading());
}

// The game disconnects if its loading window stays open for a minute.
TEST_F(Quests, UpdatesDoNotPreventTimeout) {
  game.login("veteran");
  ask(CharacterDALC::doDailyReward(), &menu(), [] {}, {.keepLoading = true});
  game.wait(100);

  tellServer("did veteran win 1 1 2");  // sends an update
  game.wait(100);
  game.skip(59'000);
  EXPECT_TRUE(DialogManager::isLoading());

  game.skip(2000);
  game.expect("\"Reconnect\"");
}

// The banner of a completed quest, above the login window for staff.
class Banner : public Quests {
 protected:
  Banner() {
    setValue("veteran", CHARACTER_ADMIN, true);
    game.restart({{"platform", std::to_string(AppInfo::PLATFORM_STEAM)}});  // has a back key
    game.login("veteran");
    game.key("F11");
    game.expect("AdminLoginWindow");
    push(JobDALC::JOB_SLIDEOUT, {{JOB_ID, 1}});
    game.expect("QuestCompleteSlideOut");
  }
};

TEST_F(Banner, LeavesBackKeyToWindowBelow) {
  pressBackKey();

  game.gone("AdminLoginWindow");
}

TEST_F(Banner, LeavesKeyboardFocusToWindowBelow) {
  game.wait(1000);

  game.expect("QuestCompleteSlideOut");
  play({"type $adminPassword"});
  game.key("ENTER");

  game.expect("AdminWindow");
}

// The player has defeated 24 pets, and reaches the first rank of this achievement with the next
// one.
TEST_F(Quests, RankReachedInBattleIsPaidInAdditionToLoot) {
  const std::string defeatPets = std::string(CHARACTER_ACHIEVEMENTS) + "/3/";
  setValue("veteran", defeatPets + std::string(ACHIEVEMENT_PROGRESS), 24);
  setValue("veteran", defeatPets + std::string(ACHIEVEMENT_RANK), 0);
  game.login("veteran");

  startBattle();
  game.click("autoPlayBtn");
  game.until("RevampedVictoryWindow");
  game.wait(2000);
  EXPECT_FALSE(game.has("RevampedAchievementCompletePopup")) << "it would cover the victory";

  game.click("nextBtn");
  game.untilGone("BattleScreen");
  game.expect("RevampedAchievementCompletePopup", "Defeat 25 Pets.");
  constexpr int rankReward = 1000;
  EXPECT_GT(player().gold(), initialGold + rankReward);
  expectGold(player().gold());  // the server agrees
}

class Calendar : public Quests {
 protected:
  static void openCalendar() {
    constexpr bool isForToday = false;
    DialogManager::showDialog(make<DailyRewardsWindow>(isForToday));
  }
};

TEST_F(Calendar, RequestsNextRewardAtMidnight) {
  tellServer("clock 2037-01-31 23:59:30");
  game.login("veteran");
  openCalendar();
  game.expect("currentDayTxt", "DAY 1");
  EXPECT_FALSE(game.has("currentClaimBtn"));

  game.until("currentClaimBtn");
  game.expect("DailyRewardsWindow", "FEBRUARY SIGN IN BONUS");

  game.click("currentClaimBtn");
  game.click("RevampedItemListWindow/closeBtn");
  game.gone("DailyRewardsWindow");
  expectGold(initialGold + 500);
}

// If the server rejects the request for today's reward, the calendar counts down to tomorrow's. It
// tries again when it is opened the next time.
TEST_F(Calendar, RequestsRewardAgainAfterRejection) {
  constexpr double day = 24 * 3'600'000;
  tellServer("clock 2037-02-01 00:00:10");
  game.login("veteran");  // collects the first reward
  game.skip(day);
  refuseNext(game.server(), CharacterDALC::DAILY_REWARD, ErrorCode::ERROR_CLAIMING_DAILY_REWARD);

  openCalendar();
  game.wait(3000);
  game.expect("timerTxt", "23:59");
  game.click("DailyRewardsWindow/closeBtn");

  openCalendar();
  game.expect("currentClaimBtn");
}

TEST_F(Calendar, IgnoresHugeDay) {
  game.login("veteran");
  game.click("More");
  tellServer("silence on");
  game.click("dailyRewardsBtn");

  push(CharacterDALC::DAILY_REWARD, {{CHARACTER_DAILY, std::numeric_limits<int>::max()}});

  game.expect("DailyRewardsWindow", "NEXT REWARD");
}

// Plays in other time zones than that of this machine.
class TimeZones : public Quests {
 protected:
  ~TimeZones() override { setZone(machineZone); }

  static void setZone(const std::string& name) {
    if (name.empty())
      unsetenv("TZ");
    else
      setenv("TZ", name.c_str(), 1);
    tzset();
  }

  const std::string machineZone = getenv("TZ") ? getenv("TZ") : "";
};

// The calendar uses the server's date, which is in UTC. Its reward for the first login of a month
// is energy in January, and gold in February.
TEST_F(TimeZones, DoNotAffectDailyReward) {
  constexpr int januaryEnergy = 50, februaryGold = 500;

  setZone("EAST-3");
  tellServer("clock 2037-01-31 23:00:00");  // already February in local time
  game.restart();
  game.login("veteran");
  EXPECT_EQ(player().energy(), 60 + januaryEnergy);
  expectGold(initialGold);

  setZone("WEST+8");
  tellServer("clock 2037-02-01 01:00:00");  // still January in local time
  game.restart();
  game.login("veteran");
  expectGold(initialGold + februaryGold);
}

// Collects the reward for a step of the first questline.
class QuestlineReward : public Quests {
 protected:
  void startStep(int id, int progress, const std::vector<int>& completed) {
    Json jobs = newJobs({id});
    jobs[0][JOB_PROGRESS] = progress;
    setValue("veteran", CHARACTER_JOBS_ACTIVE, jobs);
    setValue("veteran", CHARACTER_JOBS_COMPLETE, completed);
    setValue("veteran", QUESTLINE_QUESTLINES,
             Json::array({{{QUESTLINE_ID, 1}, {QUESTLINE_ISLOOTED, false}}}));
  }
  void collectReward() {
    game.login("veteran");
    openQuests();
    game.click("JobWindow/JobNPCTile#1");
    game.click("lootButton");
    game.expect("RevampedJobCompleteWindow");
  }
};

// Other completed quests are announced by a JobCompletePopup.
TEST_F(QuestlineReward, IsShownInOneWindow) {
  constexpr int earnStars = 8, starsNeeded = 25;
  const std::vector<int> earlierSteps = {1, 2, 3, 4, 5, 6, 7, 10, 12};
  startStep(earnStars, starsNeeded, earlierSteps);

  collectReward();

  game.wait(1500);
  EXPECT_TRUE(game.has("RevampedJobCompleteWindow"));
  EXPECT_FALSE(game.has("JobCompletePopup"));
}

TEST_F(QuestlineReward, ShowsBadgesInsteadOfPetThatPlayerHas) {
  constexpr int winPet = 9;
  startStep(winPet, 1, {1, 2, 3, 4, 5, 6, 7, 8, 10, 12});

  collectReward();

  EXPECT_THAT(game.tree("RevampedJobCompleteWindow"), HasSubstr("Badge"));
}

TEST_F(Quests, RejectedResetIsNotAnnounced) {
  game.login("veteran");
  game.click("HomePageTaskBar");

  push(JobDALC::DAILY_JOB_RESET, {{ACTION_ERROR, ErrorCode::JOB_INVALID}});

  game.expect("RevampedDialogWindow", "Invalid Quest");
  EXPECT_THAT(game.tree(), Not(HasSubstr("A new day")));
}

// The list of quests is created again after each change, and shows no details at first.
TEST_F(Quests, AreDeselectedWhenListChanges) {
  game.login("veteran");
  openQuests();
  game.expect("gotoButton");  // the first quest is selected

  completeFlourPower();
  game.gone("gotoButton");
  game.expect("JobWindow", "Choose a quest");

  game.click("JobWindow/JobNPCTile#1");
  game.click("lootButton");
  game.click("RevampedJobCompleteWindow/closeBtn");
  game.wait(1000);
  game.expect("JobWindow", "Choose a quest");
  game.expect("HomePageQuestButton/JobNPCTile");  // the next quest
}

TEST_F(Quests, ButtonShowsFirstFiveThatPlayerHasNotSeen) {
  constexpr int dailyTask = 101, firstQuest = 11, secondQuest = 14;
  game.login("veteran");
  push(JobDALC::LOAD_START_JOBS,
       {{CHARACTER_JOBS_COMPLETE, Json::array()},
        {QUESTLINE_QUESTLINES, Json::array()},
        {CHARACTER_JOBS_ACTIVE, newJobs({dailyTask, firstQuest, secondQuest, 16, 17, 21, 22})}});

  const HomePageQuestButton& button = *HomePageQuestButton::current();
  ASSERT_TRUE(button.getTile(4));
  EXPECT_FALSE(button.getTile(5));
  EXPECT_EQ(button.getTile(0)->jobRef()->id(), firstQuest);

  game.click("HomePageQuestButton/JobNPCTile#1");
  game.expect("JobWindow/nameTxt");  // the player has seen the first quest
  EXPECT_EQ(button.getTile(0)->jobRef()->id(), secondQuest);
}

// Otherwise, players wouldn't notice that they can scroll the list.
TEST_F(Quests, FifthIsPartlyVisibleInList) {
  const Json fiveQuests = newJobs({31, 16, 17, 21, 22});
  setValue("veteran", CHARACTER_JOBS_ACTIVE, fiveQuests);
  game.login("veteran");

  openQuests();
  game.wait(1000);

  EXPECT_GT(Sight::shownBox(game.find("JobWindow/JobNPCTile#5")).height, 20);
}

// The player's only quest has a long description and a long story.
class LongQuest : public Quests {
 protected:
  LongQuest() {
    std::string task, story;
    while (task.size() < 110) task += "Win every battle. ";
    while (story.size() < 300) story += "The tide was late again. ";
    const std::string jobs =
        "<jobs><job id='15' desc='" + task + "'><lore>" + story + "</lore></job></jobs>";
    const std::string questlines =
        "<questlines><questline id='1' name='Tides'><job id='15'/></questline></questlines>";
    game.server().data.spoil("JobBook.xml", "<x>" + jobs + questlines + "</x>");
    setValue("veteran", CHARACTER_JOBS_ACTIVE, newJobs({15}));
  }

  double bottomOf(const char* path) { return field(path).y() + field(path).textHeight(); }
};

TEST_F(LongQuest, FitsOnScroll) {
  constexpr double bottomOfScroll = 205;
  game.login("veteran");

  openQuests();

  game.expect("JobWindow/nameTxt", "Tides");
  EXPECT_LE(bottomOf("JobWindow/descTxt"), field("JobWindow/loreTxt").y());
  EXPECT_LE(bottomOf("JobWindow/loreTxt"), bottomOfScroll);
}

TEST_F(Quests, BackKeyClosesAnnouncementInFrontOfThem) {
  loginOnPhone();
  DialogManager::showOn(GameContainer::LAYER_OVERLAY, make<JobCompletePopup>(JobBook::lookup(8)));
  DialogManager::showDialog(make<RevampedQuestWindow>());
  game.wait(1500);

  pressBackKey();

  game.gone("JobCompletePopup");
  game.expect("RevampedQuestWindow");
}

// The achievements of the device's games service.
class GamesService : public Quests {
 protected:
  void openAchievements() {
    openQuests();
    game.click("RevampedTab\"Achievements\"");
  }
};

// The phone never answers the request to sign in, so the game gives up after 50 seconds.
TEST_F(GamesService, LoadingWindowClosesAfterFailedSignInEvenIfQuestsWereClosed) {
  play({"restart platform=1 switches=games:cancel"});
  game.login("veteran");  // not signed in yet
  play({"device games silent"});
  openAchievements();
  game.click("ach");
  game.expect("LoadingWindow");

  DialogManager::getDialogByClass<RevampedQuestWindow>()->remove();

  game.wait(51'000);
  game.gone("LoadingWindow");
}

TEST_F(GamesService, LetsAndroidPlayersSignOutAndBackIn) {
  const char *signOutButton = "log", *achievementsButton = "ach";
  loginOnPhone();
  openAchievements();

  game.click(signOutButton);
  dismiss("signed out");
  game.gone(signOutButton);

  game.click(achievementsButton);  // signs in first
  game.expect(signOutButton);
  game.check();
}

TEST_F(MainScreen, LongBroadcastScrollsToItsEnd) {
  std::string message;
  while (message.size() < 280) message += "The Sky Fair opens tonight. ";
  game.login("veteran");

  push(GameDALC::NOTIFICATION,
       {{NOTIFICATION_TYPE, GameNotification::TYPE_GLOBAL_MESSAGE}, {NOTIFICATION_DATA, message}});
  game.wait(1000);
  game.check();

  const auto textBounds = [&] { return field("GameNotification/messageTxt").bounds(nullptr); };
  EXPECT_GE(textBounds().x, 0);
  EXPECT_GT(textBounds().right(), 800);

  game.wait(16'000);
  EXPECT_LT(textBounds().x, 0);
  EXPECT_LE(textBounds().right(), 800);
}

}  // namespace
