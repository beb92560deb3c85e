// Tests the map of the guild's raids and spirit wells, its tracker and its windows.

#include "Droskans.h"
#include "Project.h"
#include "dalcs/GameDALC.h"
#include "dalcs/GuildRaidDALC.h"
#include "events/battle/BattleEvent.h"
#include "model/error/ErrorCode.h"
#include "model/utility/SaveState.h"
#include "tests/guild/SharedGuildGame.h"
#include "ui/dialog/DialogManager.h"
#include "ui/menu/MenuScreen.h"
#include "ui/raid/RevampedGuildZoneTile.h"

using namespace EsConstants;
using localserver::Json;

namespace {

constexpr int COURT = 1, WELL = 2, CHOIR = 3;  // zones
constexpr int COURT_HEALTH = 600, CHOIR_HEALTH = 900;
constexpr int TOKENS_AT_START = 5;    // each battle costs at least one
constexpr int ALL_CORRUPTION = 1000;  // of a spirit well
constexpr int HOUR = 3'600'000;       // in milliseconds
// Also sent if a well has no loot.
constexpr int NO_LOOT = ErrorCode::GUILD_HOLDPOINT_DEAD;

// The player is the veteran, who leads a guild. Petra and others are members of it.
template <class Game>
struct GuildZoneIn : Game {
  using Game::game, Game::tellServer;

  void openMap() { MenuScreen::current()->setPage(Page::PAGE_GUILD_ZONE); }
  void petraSummons(int zone) {
    game.as("Petra").ask(GuildRaidDALC::RAID_SUMMON, {{GUILD_ZONE_RAID_ID, zone}});
  }
  // Damages a boss, as if this member had won battles against it.
  void hurt(int raid, int damage, const std::string& member = "Petra") {
    tellServer("strike " + member + " " + std::to_string(raid) + " " + std::to_string(damage));
  }
  // Spirit wells suffer from corruption, which battles reduce. A well without corruption pays most.
  void reduceCorruption(int well, int amount) { hurt(well, amount); }
  // Opens the zones behind the Court, such as the Choir.
  void petraDefeatsCourt() {
    petraSummons(COURT);
    hurt(COURT, COURT_HEALTH);
  }
  // The Choir is open only after the first defeat of the Court.
  void petraSummonsChoir() {
    petraDefeatsCourt();
    petraSummons(CHOIR);
  }
  // These click on places on the map.
  void clickCourt() { game.click("zone1"); }
  void clickWell() { game.click("zone2"); }
  // Opens a raid from the list beside the map, which is called the tracker.
  void clickInTracker(const std::string& raid) {
    game.click("GuildZoneRaidTrackerRaidTile\"" + raid + "\"");
  }
  void openRewards() {
    clickCourt();
    game.click("rewardsBtn");
  }
  void openLeaderboard() {
    openRewards();
    game.click("damageBtn");
  }
  // Starts a battle from the window of a boss or well.
  void startBattle() {
    game.click("playBtn");
    game.click("fightIcon");
  }
  void waitForFirstTurn() { game.until("ability0"); }  // the button of the first skill

  // Advances the server's clock before the player logs in.
  void letHoursPass(int hours) { tellServer("clock +" + std::to_string(hours * 60 * 60)); }

  void setTeam(const Json& pets) {
    const std::string team = std::string(CHARACTER_TEAMS) + "/0/" + std::string(TEAM_PET_UIDS);
    tellServer("set veteran " + team + " " + pets.dump());
  }
  RevampedGuildZoneTile& tile(int zone) {
    return dynamic_cast<RevampedGuildZoneTile&>(game.find("zone" + std::to_string(zone)));
  }

  void expectTokensOnServer(int tokens) {
    EXPECT_EQ(game.account("veteran").saved().at(CHARACTER_TOKENS), tokens);
  }
};

// Tests in which only the guild changes.
struct GuildZone : GuildZoneIn<SharedGuildGame> {
  void enter() {
    openMap();
    game.expect("zone1");
  }
  // Clicks twice at once, and waits until the next page is open.
  void doubleClick(const std::string& button) {
    play({"double " + button});
    game.wait(2500);
  }
  // Returns the moving figure in the open window of a well.
  Weak<DisplayObject> figureOfWell() { return dynamic_cast<Sprite&>(game.find("stand")).at(0); }
  // The message about the next raid in the Court doesn't contain the player's points.
  void receiveNextRaid() {
    const int nextRaid = tile(COURT).raidData()->guildRaidID() + 1;
    push(GuildRaidDALC::RAID_CONTRIBUTE, {{GUILD_ZONE_RAID_ID, COURT},
                                          {GUILD_ZONE_RAID_GUILDRAIDID, nextRaid},
                                          {GUILD_ZONE_RAID_HEALTH, COURT_HEALTH},
                                          {GUILD_ZONE_RAID_DURATION, HOUR},
                                          {GUILD_ZONE_RAID_COOLDOWN, 0},
                                          {GUILD_ZONE_IS_ACTIVE, true}});
  }
  // Joins the raid of the open window. The server's answer contains only these values.
  void joinWithAnswer(const Json& values) {
    tellServer("silence on");
    game.click("playBtn");
    push(GuildRaidDALC::RAID_SUMMON, values);
    tellServer("silence off");
  }
};

// Tests that also change the clock or the player's record.
struct GuildZoneVisit : GuildZoneIn<PlayTest> {
  void enter() {
    game.login("veteran");
    openMap();
    game.expect("zone1");
  }
  void fightAtWell() {
    clickWell();
    startBattle();
    waitForFirstTurn();
  }

  void leaveVictory() {
    game.until("RevampedVictoryWindow");
    game.wait(500);
    game.click("nextBtn");
    game.untilGone("BattleScreen");
    game.wait(2000);
  }
  void loseHardBattle(const std::string& raid) {
    clickInTracker(raid);
    game.click("difficultyDrop");
    game.click("\"Hard\"");
    game.click("attackBtn");
    game.click("fightIcon");
    waitForFirstTurn();
    game.click("battleSpeedBtn");
    game.click("autoPlayBtn");
    game.until("RevampedDefeatWindow");
    game.click("RevampedDefeatWindow/nextBtn");
    game.untilGone("BattleScreen");
  }
  // In the options of a battle, the support button quits.
  void quitBattle() {
    game.click("quitBtn");
    game.click("supportBtn");
    game.click("yesBtn");
    game.click("RevampedDefeatWindow/nextBtn");
    game.untilGone("BattleScreen");
  }

  void expectGoldAsOnServer() {
    EXPECT_EQ(game.account("veteran").saved().at(CHARACTER_GOLD), player().gold());
  }
  void expectHomePageWithReward() {
    EXPECT_EQ(MenuScreen::current()->pageID(), Page::PAGE_HOME);
    game.gone("GuildZoneRaidTracker");
    game.check();
    expectGoldAsOnServer();
  }
};

// The map

TEST_F(GuildZone, IsClosedWithoutGuild) {
  tellServer("guild veteran none");
  game.wait(100);  // the game receives the change

  openMap();

  dismiss("You need to be in a guild");
  EXPECT_EQ(MenuScreen::current()->pageID(), Page::PAGE_HOME);
}

TEST_F(GuildZone, LockedWellSaysWhatToCompleteFirst) {
  enter();
  game.drag(Point{500, 300}, {100, 300});  // scrolls the map

  game.click("zone4");

  game.expect("RevampedDialogWindow", "needs to complete");
}

// On the page of the guild, the treasury is where the first button was. On the map, it is a raid.
TEST_F(GuildZone, DoubleClickDoesNotReachNextPage) {
  doubleClick("guildBtn");
  EXPECT_EQ(MenuScreen::current()->pageID(), Page::PAGE_GUILD);
  game.gone("GuildTreasuryWindow");

  doubleClick("portal");
  EXPECT_EQ(MenuScreen::current()->pageID(), Page::PAGE_GUILD_ZONE);
  game.gone("RaidTrackerZemboPopup");
}

TEST_F(GuildZone, OffersRetryAfterRejection) {
  refuseNext(game.server(), GuildRaidDALC::GET_ALL_GUILD_ZONE_DATA,
             ErrorCode::GUILD_RAID_INVALID_ID);
  openMap();
  dismiss("This raid doesn't exist");
  game.expectGreyed("lootAllBtn");
  game.gone("zone2");

  game.click("retryBtn");

  clickWell();
  game.expect("RevampedGuildZoneHoldpointPopup");
}

// Battles

TEST_F(GuildZoneVisit, BattleWithoutTeamCostsNothing) {
  setTeam(Json::array());
  enter();

  clickWell();
  startBattle();

  game.click("RevampedDialogWindow/closeBtn");
  game.expect("RevampedPreBattleSelectWindow");
  EXPECT_FALSE(game.has("BattleScreen"));
  expectTokensOnServer(TOKENS_AT_START);
}

TEST_F(GuildZoneVisit, BattleCanBeStartedAgainAfterError) {
  enter();
  refuseNext(game.server(), GameDALC::RAID_BATTLE, ErrorCode::BATTLES_DISABLED);
  clickWell();
  startBattle();
  dismiss("short break");

  startBattle();

  waitForFirstTurn();
  game.expect("BattleScreen");
}

TEST_F(GuildZone, SummoningWithoutPermissionShowsErrorAtOnce) {
  tellServer("guild veteran Skywardens 4");  // makes the player a recruit
  enter();
  clickCourt();
  game.expect("playBtn", "SUMMON");
  tellServer("silence on");  // the game must notice it without the server

  game.click("playBtn");

  dismiss("You do not have the guild permissions");
}

TEST_F(GuildZone, BossDefeatedDuringTeamSelectionCostsNothing) {
  petraSummonsChoir();
  enter();
  clickInTracker("Choir");
  game.click("attackBtn");
  game.expect("fightIcon");

  hurt(CHOIR, CHOIR_HEALTH);
  game.click("fightIcon");

  dismiss("needs a rest");
  game.gone("fightIcon");
  expectTokensOnServer(TOKENS_AT_START);
}

// The player's only pet loses the battle, but hurts some of the enemies first.
TEST_F(GuildZoneVisit, DamageOfLostBattleAppearsOnMap) {
  constexpr int PET = 20;
  setTeam({PET});
  petraSummonsChoir();
  enter();

  loseHardBattle("Choir");

  const int damage = tile(CHOIR).raidCharData()->damageContributed;
  EXPECT_GT(damage, 0);
  EXPECT_EQ(tile(CHOIR).raidData()->health(), CHOIR_HEALTH - damage);
  EXPECT_EQ(tile(COURT).raidData()->health(), 0) << "still defeated";
}

TEST_F(GuildZoneVisit, PlayerKickedDuringBattleCanFinishIt) {
  enter();
  fightAtWell();

  tellServer("guild veteran none");

  game.click("autoPlayBtn");
  leaveVictory();
  expectHomePageWithReward();
}

TEST_F(GuildZoneVisit, PlayerKickedAfterVictoryKeepsReward) {
  enter();
  fightAtWell();
  game.click("autoPlayBtn");
  game.until("RevampedVictoryWindow");

  tellServer("guild veteran none");

  leaveVictory();
  expectHomePageWithReward();
}

TEST_F(GuildZone, JoinsRaidEvenIfAnswerDoesNotNameZone) {
  petraSummons(COURT);
  enter();
  clickCourt();
  game.expect("playBtn", "ATTACK");

  joinWithAnswer(
      {{GUILD_ZONE_RAID_CHAR_GUILD_RAID_ID, 1}, {GUILD_ZONE_RAID_CHAR_DAMAGE_CONTRIBUTED, 0}});

  game.expect("RevampedPreBattleSelectWindow");
  EXPECT_EQ(tile(COURT).raidCharData()->damageContributed, 0);
}

// Spirit wells

struct TwoWellsWithLoot : GuildZoneVisit {
  static constexpr int SECOND_WELL = 5;
  // What they pay after an hour without corruption.
  static constexpr int GOLD_IN_FIRST = 1000, GOLD_IN_SECOND = 2000;

  TwoWellsWithLoot() {
    petraDefeatsCourt();  // opens the way to the second well
    reduceCorruption(WELL, ALL_CORRUPTION);
    reduceCorruption(SECOND_WELL, ALL_CORRUPTION);
    letHoursPass(1);
    enter();
  }
  void clickBoth() {
    clickWell();
    play({"wheel RevampedGuildZonePage -30"});  // scrolls to the second well
    game.click("zone5");
  }
};

TEST_F(TwoWellsWithLoot, PayOnceOnSlowConnection) {
  const int gold = player().gold();
  tellServer("lag 2000");

  clickBoth();
  game.until("\"The Well of Wishes Loot\"");
  game.until("\"The Pearl Spring Loot\"");

  EXPECT_EQ(player().gold(), gold + GOLD_IN_FIRST + GOLD_IN_SECOND);
  expectGoldAsOnServer();
}

TEST_F(GuildZoneVisit, ButtonForAllLootSparklesWhenWellHasLoot) {
  reduceCorruption(WELL, ALL_CORRUPTION);
  enter();
  game.expectGreyed("lootAllBtn");

  game.skip(HOUR);  // wells pay every full hour
  game.expect("ButtonSparkle");

  game.click("lootAllBtn");
  game.expect("RevampedItemListWindow", "From the Wells");
}

struct WellWithLoot : GuildZoneVisit {
  WellWithLoot() {
    reduceCorruption(WELL, ALL_CORRUPTION);
    letHoursPass(1);
    enter();
    game.expect("GuildHoldpointLootable");  // the loot above the well
  }
};

// The sparkle lies above the button that collects all loot.
TEST_F(WellWithLoot, SparkleFollowsButtonOnTallerScreen) {
  game.expect("ButtonSparkle");

  game.setSize(800, 600);  // moves the button down

  game.expect("ButtonSparkle");
  EXPECT_EQ(game.find("ButtonSparkle").position(), game.find("lootAllBtn").position());
}

// The server says that the well has loot, but the player has clicked on it when this message
// arrives.
TEST_F(WellWithLoot, DoesNotReappearAfterLateMessage) {
  tellServer("lag 1000");
  reduceCorruption(WELL, 10);  // sends the message

  clickWell();
  game.until("RevampedItemListWindow");  // the loot arrives after the message

  game.gone("GuildHoldpointLootable");
  expectGoldAsOnServer();
}

TEST_F(WellWithLoot, CanBeAttackedIfLootIsGone) {
  refuseNext(game.server(), GuildRaidDALC::GIVE_HOLDPOINT_LOOT, NO_LOOT);
  clickWell();
  game.click("RevampedDialogWindow/closeBtn");
  game.gone("GuildHoldpointLootable");

  clickWell();

  game.expect("RevampedGuildZoneHoldpointPopup/playBtn", "ATTACK");
}

// A well starts with a corruption of 620. Below 600, it has another figure. Each new figure begins
// its movement again.
TEST_F(GuildZone, WellKeepsMovingUntilItsLookChanges) {
  enter();
  clickWell();
  game.expect("stand");
  const Weak<DisplayObject> figure = figureOfWell();

  reduceCorruption(WELL, 10);
  game.expect("RevampedGuildZoneHoldpointPopup", "610/1,000");
  EXPECT_TRUE(figure) << "the same figure should still be there";

  reduceCorruption(WELL, 110);
  game.expect("RevampedGuildZoneHoldpointPopup", "500/1,000");
  EXPECT_FALSE(figure) << "another figure should have replaced it";
}

TEST_F(GuildZone, WellSaysAtWhichCorruptionItStartsToPay) {
  enter();

  clickWell();

  game.expect("labelTxt", "Reduce Corruption to 200");
}

TEST_F(GuildZone, WellWithoutCorruptionShowsWhatItPaysPerHour) {
  reduceCorruption(WELL, ALL_CORRUPTION);
  enter();

  clickWell();

  game.expect("labelTxt", "PER HOUR:");
}

// Countdowns

// The raid lasts for 24 hours. After an hour and a few seconds, 22 hours and 59 minutes are left.
TEST_F(GuildZoneVisit, CountdownsContinueDuringBattle) {
  petraSummons(COURT);
  enter();
  fightAtWell();

  game.skip(HOUR);
  quitBattle();

  for (const char* field : {"zone1/timeTxt", "GuildZoneRaidTrackerRaidTile\"Court\"/timerTxt"})
    EXPECT_THAT(game.tree(field), testing::HasSubstr("22:59:")) << field;
}

TEST_F(GuildZoneVisit, RaidEndsAfterDayEvenIfServerIsSilent) {
  petraSummons(COURT);
  enter();
  clickCourt();
  game.expect("playBtn", "ATTACK");

  tellServer("silence on");
  game.skip(24 * HOUR);

  game.expect("playBtn", "SUMMON");
  game.gone("zone1/timeTxt");
}

TEST_F(GuildZoneVisit, DefeatedBossRestsForFourHoursEvenIfServerIsSilent) {
  petraDefeatsCourt();
  enter();
  clickCourt();
  game.click("playBtn");
  dismiss("needs a rest");
  constexpr double resting = 0.5, awake = 1;
  EXPECT_EQ(game.find("zone1/stand").alpha(), resting);

  tellServer("silence on");
  game.skip(4 * HOUR);

  game.gone("zone1/timeTxt");
  EXPECT_EQ(game.find("zone1/stand").alpha(), awake);
}

// Rewards

// The player has defeated the boss alone. After its rest, Petra has summoned it again.
TEST_F(GuildZoneVisit, LeaderboardShowsCurrentAndPreviousRaid) {
  petraSummons(COURT);
  hurt(COURT, COURT_HEALTH, "veteran");
  letHoursPass(4);
  petraSummons(COURT);
  enter();

  openLeaderboard();
  game.expect("playerRankTxt", "-");

  game.click("previousBtn");
  game.expect("playerRankTxt", "1");
  game.expect("playerPointsTxt", std::to_string(COURT_HEALTH));
}

// Each member receives only the reward for their range of points.
TEST_F(GuildZone, RewardOfPlayerIsHighlighted) {
  petraSummons(COURT);
  enter();
  openRewards();
  game.expect("GuildRaidRewardTile");
  game.gone("borderActive");

  hurt(COURT, 60, "veteran");  // earns 60 points

  game.expect("GuildRaidRewardTile\"50-99 pts\"/borderActive");
  game.gone("GuildRaidRewardTile\"10-49 pts\"/borderActive");
}

TEST_F(GuildZone, PointsStartAgainWithNextRaid) {
  petraSummons(COURT);
  hurt(COURT, 120, "veteran");
  enter();
  openRewards();
  game.expect("GuildRaidRewardsPopup/pointsTxt", "120");

  receiveNextRaid();

  EXPECT_EQ(text("GuildRaidRewardsPopup/pointsTxt"), "0");
}

// The guild has reached the second tier of the raid in the Court.
struct SecondTier : GuildZoneVisit {
  enum Difficulty { EASY, HARD };
  static constexpr const char *EASY_DAMAGE = "110", *HARD_DAMAGE = "25000";
  static constexpr int HARD_COST = 3;  // in tokens

  SecondTier() {
    game.server().data.put("GuildZone1.xml", R"(<x>
      <upgrade tier="0"><raid name="Court" health="600" duration="60"/></upgrade>
      <upgrade tier="1">
        <raid name="Higher Court" health="2400" duration="60">
          <battles>
            <battle name="Easy" raidDamage="110" honor="1"><pets><pet id="50"/></pets></battle>
            <battle name="Hard" raidDamage="25000" honor="3"><pets><pet id="50"/></pets></battle>
          </battles>
        </raid>
      </upgrade></x>)");
    tellServer("tier veteran 1 1");
    enter();
  }

  void summonFromTracker() {
    clickInTracker("Court");
    game.click("summonBtn");
  }
  void chooseHard() {
    game.click("difficultyDrop");
    game.click("\"Hard\"");
  }
  // Does the same as the button "Play again" after a battle.
  static void playAgain() {
    DialogManager::clearDialogs();
    Droskans::PROJECT()->dispatch(BattleEvent::BATTLE_RESET);
  }
};

TEST_F(SecondTier, TrackerShowsNameAndHealthOfSummonedBoss) {
  summonFromTracker();

  game.expect("raidNameTxt", "Higher Court");
  game.expect("raidHealthTxt", "2400/2400");
  game.expect("GuildZoneRaidTrackerRaidTile\"Higher Court\"", "2K/2K");  // rounded
  game.check();
}

TEST_F(SecondTier, WindowShowsHealthAndUpgrades) {
  clickCourt();
  game.expect("bossHealthTxt", "2400");

  game.click("upgradesBtn");

  game.expect("RevampedGuildRaidUpgradeWindow");
}

// The player last chose a difficulty that the raid no longer has.
TEST_F(SecondTier, OffersEasyBattleInsteadOfMissingOne) {
  constexpr int MISSING = 7;
  Droskans::SAVE_STATE().setGuildZoneDifficulty(COURT, MISSING);

  clickCourt();
  game.click("playBtn");  // summons the boss

  game.expect("damageTxt", EASY_DAMAGE);
  EXPECT_EQ(Droskans::SAVE_STATE().getGuildZoneDifficulty(COURT), MISSING)
      << "only the player changes the choice";
}

TEST_F(SecondTier, PlayingAgainRepeatsDifficulty) {
  summonFromTracker();
  chooseHard();
  game.expect("damageTxt", HARD_DAMAGE);
  game.expect("batteryTxt", std::to_string(HARD_COST));
  game.click("attackBtn");  // only opens the selection of a team

  playAgain();
  game.click("fightIcon");
  waitForFirstTurn();

  EXPECT_EQ(player().tokens(), TOKENS_AT_START - HARD_COST) << "an easy battle costs less";
}

// The tracker

// Five raids don't fit on the usual screen, which is 480 high.
struct FiveRaids : GuildZoneVisit {
  FiveRaids() {
    std::string raids;
    for (int id = 1; id <= 5; ++id)
      raids +=
          "<zone id='" + std::to_string(id) + "' xml='GuildZone1.xml' asset='tidespirit.dat'/>";
    game.server().data.put("GuildZoneBook.xml",
                           "<x><guild width='1780'/><guildZones>" + raids + "</guildZones></x>");
    enter();
  }
};

TEST_F(FiveRaids, NeedScrollBarOnlyIfScreenIsTooLow) {
  game.expect("GuildZoneRaidTracker/ScrollBar");

  game.setSize(800, 600);

  game.check();
  game.gone("GuildZoneRaidTracker/ScrollBar");
}

// Only Android and Steam have a back key.
struct BackKey : GuildZoneVisit {
  BackKey() {
    constexpr const char* STEAM = "7";
    game.restart({{"platform", STEAM}});
    enter();
  }
  void press() { game.key("F1"); }
  // Opens the window of a raid, with a message about an error above it.
  void openRaidWithError() {
    clickInTracker("Court");
    refuseNext(game.server(), GuildRaidDALC::RAID_SUMMON, ErrorCode::BATTLES_DISABLED);
    game.click("summonBtn");
    game.expect("RevampedDialogWindow");
  }
};

TEST_F(BackKey, ClosesMessageBeforePage) {
  openRaidWithError();

  press();
  game.gone("RevampedDialogWindow");
  game.expect("RaidTrackerZemboPopup");

  press();
  game.gone("RaidTrackerZemboPopup");
  EXPECT_EQ(MenuScreen::current()->pageID(), Page::PAGE_GUILD);
}

TEST_F(GuildZone, TrackerStillWorksAfterVisitToShop) {
  enter();
  DialogManager::openShopPage(0);
  game.click("RevampedShopPopup/closeBtn");

  clickInTracker("Court");

  game.expect("summonBtn");
}

}  // namespace
