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
using testing::ElementsAre;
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
    tellServer("did veteran win 1 1 3");  // one victory on the first isle, at the third node
    game.wait(4000);
  }
  void completeDailyBag() {
    tellServer("did veteran buy 1 1");  // one bag of the first kind
    game.wait(4000);
  }

  // Clicks a button that collects a reward. Instead of the server, the test sends the answer.
  void collectWithoutServer(const std::string& button) {
    tellServer("silence on");
    game.click(button);
    ASSERT_TRUE(DialogManager::isLoading());
  }
  // Sends a reward. The message also contains the player's new lists of jobs.
  void sendReward(const std::vector<int>& completedJobs, const std::vector<int>& activeJobs) {
    push(JobDALC::GET_LOOT,
         {{CHARACTER_JOBS_COMPLETE, completedJobs}, {CHARACTER_JOBS_ACTIVE, newJobs(activeJobs)}});
  }

  void openQuests() { game.click("HomePageQuestButton/button"); }
  void expectGold(int gold) {
    game.wait(500);
    EXPECT_EQ(player().gold(), gold);
    EXPECT_EQ(game.account("veteran").state().at(CHARACTER_GOLD), gold);
  }

  const Json usualJobs = newJobs({FLOUR_POWER, HARD_BATTLES, DAILY_BAG, ALL_TASKS});
  static constexpr int initialGold = 5'000'000;
  static constexpr int goldForFirstOfFebruary = 500;  // in the calendar of daily rewards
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

// Clicks "GO NOW" on quests with different objectives. The player isn't in a guild.
class Objective : public GoNow {
 protected:
  Objective() {
    tellServer("guild veteran none");
    game.login("veteran");
  }

  void goNowFromQuests(const std::string& quest) {
    DialogManager::clearDialogs();
    menu().setPage(Page::PAGE_HOME);
    HomePageQuestButton::openQuests();
    goNow(quest);
  }
  // Expects that the quest leads to this window or page, and that the list of quests closes.
  void expectToOpen(const std::string& quest, const std::string& screen, int page) {
    SCOPED_TRACE(quest);
    goNowFromQuests(quest);
    EXPECT_NO_THROW(game.expect(screen));
    EXPECT_EQ(menu().pageID(), page);
    EXPECT_FALSE(game.has("RevampedQuestWindow"));
    EXPECT_FALSE(game.has("OracleHolder"));  // only newcomers see the guide
  }
  // Expects that this message appears, and that the list of quests stays open.
  void expectMessage(const std::string& quest, const std::string& message) {
    SCOPED_TRACE(quest);
    goNowFromQuests(quest);
    EXPECT_NO_THROW(game.expect("RevampedDialogWindow", message));
    EXPECT_EQ(menu().pageID(), Page::PAGE_HOME);
    EXPECT_TRUE(game.has("RevampedQuestWindow"));
  }
};

// Uses game data in which the shop has other tabs. Has only one test, because it replaces the
// server that the tests of a class share.
class GoNowInOtherGame : public GoNow {};

TEST_F(Objective, InCampaignLeadsToMap) {
  expectToOpen("objective='defeat' target='pet'", "ZonePage", Page::PAGE_QUEST);
  expectToOpen("objective='defeat' target='node' difficulty='-1'", "ZonePage", Page::PAGE_QUEST);
  expectToOpen("objective='obtain' target='totalstars'", "StarLevelWindow", Page::PAGE_QUEST);
}

TEST_F(Objective, AtNodeOfCampaignLeadsToItsIsle) {
  constexpr const char* unknownIsle =
      "objective='defeat' target='zonenode' zoneID='77' difficulty='-1'";

  expectToOpen("objective='defeat' target='zonenode' zoneID='1' nodeID='10' difficulty='1'",
               "RevampedZoneWindow/node10", Page::PAGE_QUEST);
  expectToOpen(unknownIsle, "ZonePage", Page::PAGE_QUEST);
}

TEST_F(Objective, ForPetLeadsToItsProfile) {
  expectToOpen("objective='equip' petID='1'", "PetProfileEquipmentContent", Page::PAGE_HOME);
  expectToOpen("objective='train' petID='1'", "PetProfileTrainingContent", Page::PAGE_HOME);
  expectToOpen("objective='fusion' petID='1'", "PetProfileFusionContent", Page::PAGE_HOME);
}

TEST_F(Objective, ForAnyPetLeadsToListOfPets) {
  constexpr const char* unknownPet = "objective='fusion' petID='999'";

  expectToOpen("objective='level'", "DroskansPopup", Page::PAGE_HOME);
  expectToOpen(unknownPet, "DroskansPopup", Page::PAGE_HOME);
}

TEST_F(Objective, ToUpgradeAnyPetOpensListAboveQuests) {
  goNowFromQuests("objective='equiporupgrade'");

  game.expect("DroskansPopup");
  EXPECT_TRUE(game.has("RevampedQuestWindow"));
}

TEST_F(Objective, InShopLeadsToBundle) {
  expectToOpen("objective='spend' target='bundle' bundleID='1'", "RevampedShopPopup",
               Page::PAGE_HOME);
  expectToOpen("objective='spend' target='bundle'", "RevampedShopPage", Page::PAGE_SHOP);
}

TEST_F(Objective, AgainstPlayersLeadsToEvents) {
  expectToOpen("objective='defeat' target='pvp'", "EventPage", Page::PAGE_EVENTS);
}

TEST_F(Objective, ToJoinGuildLeadsToGuilds) {
  expectToOpen("objective='obtain' target='guild'", "RevampedGuildPage", Page::PAGE_GUILD);
}

TEST_F(Objective, OutOfReachIsExplained) {
  expectMessage("objective='defeat' target='zonenode' zoneID='77'", "haven't unlocked");
  expectMessage("objective='defeat' target='raid'", "in a guild");
  expectMessage("objective='feed' target='building'", "in a guild");
  expectMessage("objective='facebook' target='fblike'", "on this device");
}

TEST_F(Objective, WithoutScreenKeepsQuestsOpen) {
  goNowFromQuests("objective='craft'");

  game.expect("JobWindow");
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

  // Clicks without waiting for the server's answer to the previous click.
  static void clickAtOnce(Point at) {
    Stage& stage = *Droskans::STAGE();
    stage.movePointer(at);
    stage.pressPointer();
    stage.releasePointer();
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

  clickAtOnce(button);
  clickAtOnce(button);

  game.expect("RevampedJobCompleteWindow");
  expectGold(initialGold + reward);
  EXPECT_FALSE(game.has("RevampedDialogWindow")) << "the second click causes an error";
}

TEST_F(Reward, IsShownEvenIfServerSendsNoQuests) {
  const Json gold = {{ITEM_ID, CurrencyRef::CURRENCY_GOLD},
                     {ITEM_TYPE, ItemRef::ITEM_TYPE_CURRENCY},
                     {ITEM_QTY, reward}};
  collectWithoutServer("lootButton");

  push(JobDALC::GET_LOOT, {{ITEM_LIST, Json::array({gold})}});

  game.expect("RevampedJobCompleteWindow", Util::numberFormat(reward));
  EXPECT_FALSE(DialogManager::isLoading());
}

TEST_F(Reward, IsNotMistakenForRewardOfOtherQuest) {
  constexpr int otherQuest = 1;
  collectWithoutServer("lootButton");

  sendReward({otherQuest}, {FLOUR_POWER});

  EXPECT_TRUE(DialogManager::isLoading()) << "the game still waits for its own reward";
}

// Otherwise, the game would wait for another answer, and disconnect after a minute.
TEST_F(Quests, RewardForDailyTaskArrivesEvenIfTaskStartsAgain) {
  game.login("veteran");
  completeDailyBag();
  game.click("HomePageTaskBar");
  collectWithoutServer("DailyTaskTile\"Daily Bag\"/claimBtn");

  sendReward({DAILY_BAG}, {DAILY_BAG, ALL_TASKS});

  EXPECT_FALSE(DialogManager::isLoading());
}

// The game disconnects if its loading window stays open for a minute.
TEST_F(Reward, TimesOutEvenIfOtherMessagesArrive) {
  collectWithoutServer("lootButton");

  game.skip(59'000);
  push(JobDALC::UPDATE_PROGRESS, {{JOBS_UPDATED, newJobs({HARD_BATTLES})}});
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

// The password field of the login window has the focus.
TEST_F(Banner, LeavesKeyboardFocusToWindowBelow) {
  game.wait(1000);
  game.expect("QuestCompleteSlideOut");

  game.type("secret");

  EXPECT_EQ(text("AdminLoginWindow/passwordTxt"), "secret");
}

// The player has defeated 24 pets, and needs only one more for the first rank of an achievement.
class AchievementInBattle : public Quests {
 protected:
  AchievementInBattle() {
    const std::string defeatPets = std::string(CHARACTER_ACHIEVEMENTS) + "/3/";
    setValue("veteran", defeatPets + std::string(ACHIEVEMENT_PROGRESS), 24);
    setValue("veteran", defeatPets + std::string(ACHIEVEMENT_RANK), 0);
    game.login("veteran");
  }

  void winBattle() {
    startBattle();
    game.click("autoPlayBtn");
    game.until("RevampedVictoryWindow");
    game.wait(2000);
  }
  void leaveBattle() {
    game.click("nextBtn");
    game.untilGone("BattleScreen");
  }
};

TEST_F(AchievementInBattle, IsAnnouncedAfterVictoryWindow) {
  winBattle();
  EXPECT_FALSE(game.has("RevampedAchievementCompletePopup"));

  leaveBattle();
  game.expect("RevampedAchievementCompletePopup", "Defeat 25 Pets.");
}

TEST_F(AchievementInBattle, IsPaidInAdditionToLoot) {
  constexpr int achievementReward = 1000;

  winBattle();
  leaveBattle();

  EXPECT_GT(player().gold(), initialGold + achievementReward);
  expectGold(player().gold());  // the server agrees
}

// The calendar with the rewards for each day of the month.
class Calendar : public Quests {
 protected:
  static void openCalendar() {
    constexpr bool isForToday = false;
    DialogManager::showDialog(make<DailyRewardsWindow>(isForToday));
  }
};

TEST_F(Calendar, LetsPlayerClaimNextRewardAtMidnight) {
  tellServer("clock 2037-01-31 23:59:30");
  game.login("veteran");
  openCalendar();
  game.expect("currentDayTxt", "DAY 1");  // of February

  game.until("DailyRewardsWindow", "FEBRUARY SIGN IN BONUS");  // half a minute later
  game.click("currentClaimBtn");
  game.click("RevampedItemListWindow/closeBtn");

  game.gone("DailyRewardsWindow");
  expectGold(initialGold + goldForFirstOfFebruary);
}

// The calendar requests the reward of a new day when it is opened.
TEST_F(Calendar, RequestsRejectedRewardAgainWhenReopened) {
  game.login("veteran");
  game.skip(24 * 3'600'000);  // a day
  refuseNext(game.server(), CharacterDALC::DAILY_REWARD, ErrorCode::ERROR_CLAIMING_DAILY_REWARD);
  openCalendar();
  game.wait(3000);
  EXPECT_FALSE(game.has("currentClaimBtn"));
  game.click("DailyRewardsWindow/closeBtn");

  openCalendar();

  game.expect("currentClaimBtn");
}

TEST_F(Calendar, ShowsFirstRewardOfNextMonthAfterHugeDay) {
  game.login("veteran");
  player().setDaily(std::numeric_limits<int>::max());

  openCalendar();

  game.expect("currentDayTxt", "DAY 1");
}

// Plays in another time zone than that of this machine.
class TimeZones : public Quests {
 protected:
  ~TimeZones() override { setZone(machineZone); }

  // Restarts the game on a machine whose clock is this many hours behind the server's.
  void restartWithLocalTimeBehindServer(int hours) {
    setZone("TEST+" + std::to_string(hours));
    game.restart();
  }

 private:
  static void setZone(const std::string& name) {
    if (name.empty())
      unsetenv("TZ");
    else
      setenv("TZ", name.c_str(), 1);
    tzset();
  }

  const std::string machineZone = getenv("TZ") ? getenv("TZ") : "";
};

// The first reward is energy in January, and gold in February.
TEST_F(TimeZones, DoNotAffectDailyReward) {
  tellServer("clock 2037-02-01 01:00:00");
  restartWithLocalTimeBehindServer(8);  // still in January

  game.login("veteran");

  expectGold(initialGold + goldForFirstOfFebruary);
}

// Collects the reward for a step of the first questline.
class QuestlineReward : public Quests {
 protected:
  enum { EARN_STARS = 8, WIN_PET = 9 };

  void collectRewardFor(int step) {
    constexpr int enoughProgress = 25;
    Json jobs = newJobs({step});
    jobs[0][JOB_PROGRESS] = enoughProgress;
    setValue("veteran", CHARACTER_JOBS_ACTIVE, jobs);
    setValue("veteran", CHARACTER_JOBS_COMPLETE, Json::array());
    setValue("veteran", QUESTLINE_QUESTLINES,
             Json::array({{{QUESTLINE_ID, 1}, {QUESTLINE_ISLOOTED, false}}}));

    game.login("veteran");
    openQuests();
    game.click("JobWindow/JobNPCTile#1");
    game.click("lootButton");
    game.expect("RevampedJobCompleteWindow");
  }
};

// Other completed quests are also announced by a JobCompletePopup.
TEST_F(QuestlineReward, IsShownInOneWindow) {
  collectRewardFor(EARN_STARS);
  game.wait(1500);

  EXPECT_TRUE(game.has("RevampedJobCompleteWindow"));
  EXPECT_FALSE(game.has("JobCompletePopup"));
}

TEST_F(QuestlineReward, ShowsBadgesInsteadOfPetThatPlayerHas) {
  collectRewardFor(WIN_PET);

  EXPECT_THAT(game.tree("RevampedJobCompleteWindow"), HasSubstr("Badge"));
}

TEST_F(Quests, RejectedResetIsNotAnnounced) {
  game.login("veteran");
  game.click("HomePageTaskBar");

  push(JobDALC::DAILY_JOB_RESET, {{ACTION_ERROR, ErrorCode::JOB_INVALID}});

  game.expect("RevampedDialogWindow", "Invalid Quest");
  EXPECT_THAT(game.tree(), Not(HasSubstr("A new day")));
}

// The first quest is selected when the window opens.
TEST_F(Quests, AreDeselectedWhenOneIsCompleted) {
  game.login("veteran");
  openQuests();
  game.expect("JobWindow/gotoButton");

  completeFlourPower();

  game.gone("JobWindow/gotoButton");
  game.expect("JobWindow", "Choose a quest");
}

TEST_F(Reward, MakesRoomForNextQuestOnceCollected) {
  game.click("lootButton");
  game.click("RevampedJobCompleteWindow/closeBtn");
  game.wait(1000);

  game.expect("JobWindow", "Choose a quest");
  game.expect("HomePageQuestButton/JobNPCTile");  // the next quest
}

// The quests that the home page shows. There is room for five.
class HomePageQuests : public Quests {
 protected:
  enum { FIRST = 11, SECOND = 14, THIRD = 16, FOURTH = 17, FIFTH = 21, SIXTH = 22 };

  void receiveJobs(const std::vector<int>& ids) {
    push(JobDALC::LOAD_START_JOBS, {{CHARACTER_JOBS_COMPLETE, Json::array()},
                                    {QUESTLINE_QUESTLINES, Json::array()},
                                    {CHARACTER_JOBS_ACTIVE, newJobs(ids)}});
  }
  static std::vector<int> shownQuests() {
    std::vector<int> ids;
    for (int i = 0; HomePageQuestButton::current()->getTile(i); ++i)
      ids.push_back(HomePageQuestButton::current()->getTile(i)->jobRef()->id());
    return ids;
  }
};

TEST_F(HomePageQuests, AreFirstFiveWithoutDailyTasks) {
  game.login("veteran");

  receiveJobs({DAILY_BAG, FIRST, SECOND, THIRD, FOURTH, FIFTH, SIXTH});

  EXPECT_THAT(shownQuests(), ElementsAre(FIRST, SECOND, THIRD, FOURTH, FIFTH));
}

TEST_F(HomePageQuests, DisappearOncePlayerHasSeenThem) {
  game.login("veteran");
  receiveJobs({FIRST, SECOND});

  game.click("HomePageQuestButton/JobNPCTile#1");
  game.expect("JobWindow/nameTxt");

  EXPECT_THAT(shownQuests(), ElementsAre(SECOND));
}

// A quest that is cut off shows players that they can scroll the list.
TEST_F(Quests, FifthIsCutOffInList) {
  const Json fiveQuests = newJobs({31, 16, 17, 21, 22});
  setValue("veteran", CHARACTER_JOBS_ACTIVE, fiveQuests);
  game.login("veteran");

  openQuests();
  game.wait(1000);

  const double visibleHeight = Sight::shownBox(game.find("JobWindow/JobNPCTile#5")).height;
  EXPECT_GT(visibleHeight, 20);
  EXPECT_LT(visibleHeight, Sight::shownBox(game.find("JobWindow/JobNPCTile#1")).height);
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
  DialogManager::showDialog(make<RevampedQuestWindow>());
  const auto announcement = make<JobCompletePopup>(JobBook::lookup(FLOUR_POWER));
  DialogManager::showOn(GameContainer::LAYER_OVERLAY, announcement);
  game.wait(1500);  // until it has faded in

  pressBackKey();

  game.gone("JobCompletePopup");
  game.expect("RevampedQuestWindow");
}

// The achievements of the device's games service.
class GamesService : public Quests {
 protected:
  void TearDown() override { game.check(); }  // fails if a text is cut off

  // Tries to sign in on a phone that never answers.
  void signInWithoutAnswer() {
    game.restart({{"platform", "1"}, {"switches", "games:cancel"}});
    game.login("veteran");  // not signed in yet
    ASSERT_EQ(localserver::Simulation::control("games silent"), "ok");
    openAchievements();
    game.click(ACHIEVEMENTS_BUTTON);
  }
  void openAchievements() {
    openQuests();
    game.click("RevampedTab\"Achievements\"");
  }

  static constexpr const char *SIGN_OUT_BUTTON = "log", *ACHIEVEMENTS_BUTTON = "ach";
};

// The game waits 50 seconds for an answer.
TEST_F(GamesService, FailedSignInEndsLoadingEvenIfQuestsWereClosed) {
  signInWithoutAnswer();
  game.expect("LoadingWindow");

  DialogManager::getDialogByClass<RevampedQuestWindow>()->remove();
  game.wait(51'000);

  EXPECT_FALSE(game.has("LoadingWindow"));
}

// The button for achievements signs the player in first.
TEST_F(GamesService, LetsAndroidPlayersSignOutAndBackIn) {
  loginOnPhone();
  openAchievements();

  game.click(SIGN_OUT_BUTTON);
  dismiss("signed out");
  game.gone(SIGN_OUT_BUTTON);

  game.click(ACHIEVEMENTS_BUTTON);
  game.expect(SIGN_OUT_BUTTON);
}

// A message to all players, at the top of the screen.
class Broadcast : public MainScreen {
 protected:
  static constexpr int screenWidth = 800;

  void send(const std::string& message) {
    push(GameDALC::NOTIFICATION, {{NOTIFICATION_TYPE, GameNotification::TYPE_GLOBAL_MESSAGE},
                                  {NOTIFICATION_DATA, message}});
    game.wait(1000);
  }
  Rect textBounds() { return field("GameNotification/messageTxt").bounds(nullptr); }
};

TEST_F(Broadcast, ScrollsToItsEndIfTooLong) {
  std::string message;
  for (int i = 0; i < 10; ++i) message += "The Sky Fair opens tonight. ";
  game.login("veteran");

  send(message);
  EXPECT_GE(textBounds().x, 0);  // first shows the beginning
  EXPECT_GT(textBounds().right(), screenWidth);

  game.wait(16'000);
  EXPECT_LE(textBounds().right(), screenWidth);
}

}  // namespace
