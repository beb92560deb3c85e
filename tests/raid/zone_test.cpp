// Tests the map of the guild's raids and spirit wells, its tracker and its windows.

#include "Droskans.h"
#include "Project.h"
#include "dalcs/GameDALC.h"
#include "dalcs/GuildRaidDALC.h"
#include "events/battle/BattleEvent.h"
#include "model/error/ErrorCode.h"
#include "model/utility/SaveState.h"
#include "tests/PlayTest.h"
#include "ui/dialog/DialogManager.h"
#include "ui/menu/MenuScreen.h"
#include "ui/raid/RevampedGuildZoneTile.h"

using namespace EsConstants;
using localserver::Json;

namespace {

constexpr int COURT = 1, WELL = 2, CHOIR = 3;  // zones

struct GuildZone : PlayTest {
  void openMap() { MenuScreen::current()->setPage(Page::PAGE_GUILD_ZONE); }
  void enter() {
    game.login("veteran");
    openMap();
    game.expect("zone1");
  }
  void petraSummons(int zone = COURT) {
    game.as("Petra").ask(GuildRaidDALC::RAID_SUMMON, {{GUILD_ZONE_RAID_ID, zone}});
  }
  void strike(const std::string& name, int zone, int damage) {
    tellServer("strike " + name + " " + std::to_string(zone) + " " + std::to_string(damage));
  }
  RevampedGuildZoneTile& tile(int zone) {
    return dynamic_cast<RevampedGuildZoneTile&>(game.find("zone" + std::to_string(zone)));
  }

  void fightAtWell() {
    game.click("zone2");
    game.click("playBtn");
    game.click("fightIcon");
    game.until("ability0");
  }

  void expectTokensOnServer(int tokens) {
    EXPECT_EQ(game.account("veteran").saved().at(CHARACTER_TOKENS), tokens);
  }
  void expectGoldAsOnServer() {
    EXPECT_EQ(game.account("veteran").saved().at(CHARACTER_GOLD), player().gold());
  }
};

// The map

TEST_F(GuildZone, IsClosedWithoutGuild) {
  tellServer("guild veteran none");
  game.login("veteran");

  openMap();

  dismiss("You need to be in a guild");
  EXPECT_EQ(MenuScreen::current()->pageID(), Page::PAGE_HOME);
}

TEST_F(GuildZone, DoubleClickOnGuildOrPortalOpensNothingBehindIt) {
  game.login("veteran");

  play({"double guildBtn", "wait 2500"});
  game.gone("GuildTreasuryWindow");

  play({"double portal", "wait 2500"});
  game.gone("RaidTrackerZemboPopup");
}

TEST_F(GuildZone, OffersRetryAfterRejection) {
  game.login("veteran");
  refuseNext(game.server(), GuildRaidDALC::GET_ALL_GUILD_ZONE_DATA,
             ErrorCode::GUILD_RAID_INVALID_ID);
  openMap();
  dismiss("This raid doesn't exist");
  game.expectGreyed("lootAllBtn");
  game.gone("zone2");

  game.click("retryBtn");

  game.click("zone2");
  game.expect("RevampedGuildZoneHoldpointPopup", "620/1,000");
}

// Battles

TEST_F(GuildZone, BattleWithoutTeamCostsNothing) {
  tellServer("set veteran cha31/0/tea2 []");  // empties the first team
  enter();

  game.click("zone2");
  game.click("playBtn");
  game.click("fightIcon");

  game.click("RevampedDialogWindow/closeBtn");
  game.expect("RevampedPreBattleSelectWindow");
  EXPECT_FALSE(game.has("BattleScreen"));
  expectTokensOnServer(5);
}

TEST_F(GuildZone, BattleCanBeStartedAgainAfterError) {
  enter();
  refuseNext(game.server(), GameDALC::RAID_BATTLE, ErrorCode::BATTLES_DISABLED);
  game.click("zone2");
  game.click("playBtn");
  game.click("fightIcon");
  dismiss("short break");

  game.click("playBtn");
  game.click("fightIcon");

  game.until("ability0");
}

TEST_F(GuildZone, SummoningWithoutPermissionShowsErrorAtOnce) {
  tellServer("guild veteran Skywardens 4");
  enter();
  game.click("zone1");
  game.expect("playBtn", "SUMMON");
  tellServer("silence on");

  game.click("playBtn");

  dismiss("You do not have the guild permissions");
}

TEST_F(GuildZone, BossDefeatedDuringTeamSelectionCostsNothing) {
  petraSummons(COURT);
  strike("Petra", COURT, 600);  // unlocks the Choir
  petraSummons(CHOIR);
  enter();
  game.click("GuildZoneRaidTrackerRaidTile\"Choir\"");
  game.click("attackBtn");
  game.expect("fightIcon");

  strike("Petra", CHOIR, 900);
  game.click("fightIcon");

  dismiss("needs a rest");
  game.gone("fightIcon");
  game.expect("summonBtn");
  expectTokensOnServer(5);
}

TEST_F(GuildZone, DamageOfLostBattleAppearsOnMap) {
  tellServer("set veteran cha31/0/tea2 [20]");  // a team with a single pet
  petraSummons(COURT);
  strike("Petra", COURT, 600);  // unlocks the Choir
  petraSummons(CHOIR);
  enter();

  game.click("GuildZoneRaidTrackerRaidTile\"Choir\"");
  play({"click difficultyDrop", "click \"Hard\"", "click attackBtn", "click fightIcon",
        "until ability0", "click battleSpeedBtn", "click autoPlayBtn", "until RevampedDefeatWindow",
        "click RevampedDefeatWindow/nextBtn", "until gone BattleScreen"});

  const int damage = tile(CHOIR).raidCharData()->damageContributed;
  EXPECT_GT(damage, 0);
  EXPECT_EQ(tile(CHOIR).raidData()->health(), 900 - damage);
}

TEST_F(GuildZone, KickedPlayerFinishesBattle) {
  game.login("veteran");
  for (const bool afterVictory : {false, true}) {
    SCOPED_TRACE(afterVictory ? "kicked after the victory" : "kicked during the battle");
    tellServer("guild veteran Skywardens 4");
    game.wait(500);
    DialogManager::clearDialogs();
    openMap();
    fightAtWell();

    if (!afterVictory) tellServer("guild veteran none");
    game.click("autoPlayBtn");
    game.until("RevampedVictoryWindow");
    if (afterVictory) tellServer("guild veteran none");
    play({"wait 500", "click nextBtn", "until gone BattleScreen", "wait 2000"});

    game.gone("GuildZoneRaidTracker");
    game.check();
    EXPECT_EQ(MenuScreen::current()->pageID(), Page::PAGE_HOME);
    expectGoldAsOnServer();
  }
}

TEST_F(GuildZone, JoinsRaidEvenIfAnswerDoesNotNameIt) {
  petraSummons();
  enter();
  game.click("zone1");
  game.expect("playBtn", "ATTACK");
  tellServer("silence on");

  game.click("playBtn");
  push(GuildRaidDALC::RAID_SUMMON, {{GUILD_ZONE_RAID_CHAR_CHAR_ID, 1},
                                    {GUILD_ZONE_RAID_CHAR_GUILD_RAID_ID, 1},
                                    {GUILD_ZONE_RAID_CHAR_DAMAGE_CONTRIBUTED, 0}});
  tellServer("silence off");

  game.expect("RevampedPreBattleSelectWindow");
  EXPECT_EQ(tile(COURT).raidCharData()->damageContributed, 0);
}

// Spirit wells

TEST_F(GuildZone, LootOfTwoWellsIsCreditedOnceOnSlowConnection) {
  constexpr int wellBehindCourt = 5;
  petraSummons();
  strike("Petra", COURT, 600);  // unlocks the second well
  strike("Petra", WELL, 700);
  strike("Petra", wellBehindCourt, 700);
  tellServer("clock +3600");
  enter();
  const int gold = player().gold();

  tellServer("lag 2000");
  play({"click zone2", "wheel RevampedGuildZonePage -30", "click zone5",
        "until \"The Well of Wishes Loot\"", "until \"The Pearl Spring Loot\""});

  EXPECT_EQ(player().gold(), gold + 1000 + 2000);
  expectGoldAsOnServer();
}

TEST_F(GuildZone, ButtonForAllLootSparklesWhenWellsHaveLoot) {
  strike("Petra", WELL, 700);
  enter();
  game.expectGreyed("lootAllBtn");

  game.skip(3'600'000);
  game.expect("ButtonSparkle");
  game.setSize(800, 600);
  game.expect("ButtonSparkle");
  EXPECT_EQ(game.find("ButtonSparkle").position(), game.find("lootAllBtn").position());

  game.click("lootAllBtn");
  game.expect("RevampedItemListWindow", "From the Wells");
}

TEST_F(GuildZone, LootIsCollectedOnceWhileMemberHealsWell) {
  strike("Petra", WELL, 700);
  tellServer("clock +3600");
  enter();
  tellServer("lag 1000");

  strike("Petra", WELL, 10);
  game.click("zone2");

  game.until("RevampedItemListWindow");
  game.gone("GuildHoldpointLootable");
  const auto& own = tile(WELL).holdpointCharData();
  ASSERT_TRUE(own);
  EXPECT_EQ(own->charID, player().id());
}

TEST_F(GuildZone, WellKeepsMovingUntilItsLookChanges) {
  enter();
  game.click("zone2");
  game.expect("stand");
  const Weak<DisplayObject> figure = dynamic_cast<Sprite&>(game.find("stand")).at(0);

  strike("Elowen", WELL, 10);
  game.expect("RevampedGuildZoneHoldpointPopup", "610/1,000");
  EXPECT_TRUE(figure && figure->stage());

  strike("Elowen", WELL, 1000);
  game.expect("RevampedGuildZoneHoldpointPopup", "0/1,000");
  EXPECT_FALSE(figure) << "a healthy well has another figure";
}

TEST_F(GuildZone, WellWhoseLootIsGoneCanBeAttacked) {
  game.server().data.put("GuildZone2.xml", R"(<x>
    <raid type="holdpoint" name="Well" health="500" firstHealth="400"><points>
      <reward min="350"/></points></raid></x>)");
  strike("Petra", WELL, 10);
  tellServer("clock +3600");
  enter();
  game.expect("GuildHoldpointLootable");

  refuseNext(game.server(), GuildRaidDALC::GIVE_HOLDPOINT_LOOT, ErrorCode::GUILD_HOLDPOINT_DEAD);
  game.click("zone2");
  game.click("RevampedDialogWindow/closeBtn");
  game.gone("GuildHoldpointLootable");

  game.click("zone2");
  game.expect("labelTxt", "PER HOUR:");
  push(GuildRaidDALC::RAID_CONTRIBUTE, {{GUILD_ZONE_HOLDPOINT_ID, WELL},
                                        {GUILD_ZONE_HOLDPOINT_GUILDHOLDPOINTID, WELL},
                                        {GUILD_ZONE_HOLDPOINT_HEALTH, 0},
                                        {GUILD_ZONE_HOLDPOINT_HEALTH_PER_HOUR, 0},
                                        {GUILD_ZONE_HOLDPOINT_LAST_HIT, 0},
                                        {GUILD_ZONE_HOLDPOINT_LAST_HOURLY, 0},
                                        {GUILD_ZONE_HOLDPOINT_CAN_LOOT, false}});
  game.expect("labelTxt", "Reduce Corruption to 150 to collect");  // 500 - 350
}

// Countdowns

TEST_F(GuildZone, CountdownsContinueDuringBattle) {
  petraSummons();
  enter();
  fightAtWell();

  game.skip(3'600'000);
  play({"wait 2500", "click quitBtn", "click supportBtn", "click yesBtn",
        "click RevampedDefeatWindow/nextBtn", "until gone BattleScreen"});

  for (const char* field : {"zone1/timeTxt", "GuildZoneRaidTrackerRaidTile\"Court\"/timerTxt"})
    EXPECT_THAT(game.tree(field), testing::HasSubstr("22:59:")) << field;
}

TEST_F(GuildZone, RaidAndItsCooldownEndOnTimeWithoutServer) {
  constexpr double hour = 3'600'000;
  petraSummons();
  enter();
  game.click("zone1");
  game.expect("playBtn", "ATTACK");
  tellServer("silence on");
  game.skip(24 * hour);
  game.expect("playBtn", "SUMMON");
  game.gone("zone1/timeTxt");

  tellServer("silence off");
  game.click("playBtn");
  game.expect("playBtn", "ATTACK");
  strike("Petra", COURT, 600);
  game.expect("playBtn", "SUMMON");
  game.click("playBtn");
  dismiss("needs a rest");
  EXPECT_EQ(game.find("zone1/stand").alpha(), 0.5);

  game.skip(4 * hour);
  game.gone("zone1/timeTxt");
  EXPECT_EQ(game.find("zone1/stand").alpha(), 1);
}

// Rewards

TEST_F(GuildZone, ShowsPointsOfCurrentAndPreviousRaid) {
  petraSummons(COURT);
  strike("veteran", COURT, 600);
  petraSummons(CHOIR);
  tellServer("clock +14400");
  petraSummons(COURT);
  enter();
  game.click("zone1");
  game.expect("playBtn", "ATTACK");
  strike("veteran", CHOIR, 77);  // must not count for the Court

  game.click("rewardsBtn");
  game.expect("GuildRaidRewardsPopup/pointsTxt", "0");
  game.click("damageBtn");
  game.expect("playerRankTxt", "-");

  game.click("previousBtn");
  game.expect("playerRankTxt", "1");
  game.expect("playerPointsTxt", "600");
}

TEST_F(GuildZone, RewardsHighlightOnlyWhatPlayerHasReached) {
  petraSummons();
  enter();
  game.click("zone1");
  game.click("rewardsBtn");
  game.expect("GuildRaidRewardTile");
  game.gone("borderActive");

  strike("veteran", COURT, 60);

  game.expect("GuildRaidRewardTile\"50-99 pts\"/borderActive");
  game.gone("GuildRaidRewardTile\"10-49 pts\"/borderActive");
}

TEST_F(GuildZone, PointsStartAgainWithNextRaid) {
  petraSummons();
  strike("veteran", COURT, 600);
  enter();
  tellServer("clock +14400");

  petraSummons();
  game.click("zone1");
  game.click("rewardsBtn");

  game.expect("GuildRaidRewardsPopup/pointsTxt", "0");
}

// The guild has reached the second tier of the raid in the Court, which has another name.
struct SecondTier : GuildZone {
  SecondTier() {
    game.server().data.put("GuildZone1.xml", R"(<x>
      <upgrade tier="0"><raid name="Court" health="600" duration="60"/></upgrade>
      <upgrade tier="1"><raid name="Appeal" health="2400" duration="60"><battles>
        <battle name="Easy" raidDamage="110" honor="1"><pets><pet id="50"/></pets></battle>
        <battle name="Hard" raidDamage="25000" honor="3" level="9" battleBG="court.svg">
          <pets><pet id="50" skillSlots="1"/></pets></battle></battles></raid></upgrade></x>)");
    tellServer("tier veteran 1 1");
    enter();
  }
};

TEST_F(SecondTier, IsOfferedInWindowAndBattle) {
  game.click("zone1");
  game.expect("bossHealthTxt", "2400");
  game.click("upgradesBtn");
  game.click("RevampedGuildRaidUpgradeWindow/closeBtn");
  game.click("playBtn");
  game.expect("damageTxt", "110");

  play({"click difficultyDrop", "click \"Hard\""});
  game.expect("damageTxt", "25000");
  game.click("playBtn");
  game.click("RevampedPreBattleSelectWindow/closeBtn");
  game.click("closeBtn");
  game.gone("playBtn");

  // "Play again" after a battle
  Droskans::PROJECT()->dispatch(BattleEvent::BATTLE_RESET);
  game.click("fightIcon");
  game.until("ability0");
  EXPECT_EQ(player().tokens(), 5 - 3);
}

TEST_F(SecondTier, RemembersDifficultyEvenIfItDoesNotExistNow) {
  constexpr int missing = 7, hard = 1;
  Droskans::SAVE_STATE().setGuildZoneDifficulty(COURT, missing);
  game.click("zone1");
  game.click("playBtn");
  game.expect("damageTxt", "110");
  EXPECT_EQ(Droskans::SAVE_STATE().getGuildZoneDifficulty(COURT), missing);

  play({"click difficultyDrop", "click \"Hard\""});

  EXPECT_EQ(Droskans::SAVE_STATE().getGuildZoneDifficulty(COURT), hard);
}

TEST_F(SecondTier, AppearsInTracker) {
  game.click("GuildZoneRaidTrackerRaidTile\"Court\"");
  game.click("summonBtn");

  game.expect("raidNameTxt", "Appeal");
  game.expect("raidHealthTxt", "2400/2400");
  game.expect("GuildZoneRaidTrackerRaidTile\"Appeal\"", "2K/2K");
  play({"click difficultyDrop", "click \"Hard\""});
  game.expect("batteryTxt", "3");
  game.expect("damageTxt", "DMG=25000");
  game.check();
}

// The tracker

TEST_F(GuildZone, TrackerHasScrollBarOnlyIfNeeded) {
  enter();
  game.gone("GuildZoneRaidTracker/ScrollBar");

  std::string raids;
  for (int id = 1; id <= 5; ++id)
    raids += "<zone id='" + std::to_string(id) + "' xml='GuildZone1.xml' asset='tidespirit.dat'/>";
  game.server().data.put("GuildZoneBook.xml",
                         "<x><guild width='1780'/><guildZones>" + raids + "</guildZones></x>");
  game.restart();
  enter();
  game.expect("GuildZoneRaidTracker/ScrollBar");

  game.setSize(800, 600);
  game.check();
  game.gone("GuildZoneRaidTracker/ScrollBar");
}

TEST_F(GuildZone, BackKeyClosesWindowsAboveTrackerAndThenPage) {
  game.restart({{"platform", "7"}});  // Steam has a back key
  enter();
  game.click("GuildZoneRaidTrackerRaidTile\"Court\"");
  game.expect("summonBtn");
  game.wait(2000);
  play({"drag 500 300 100 300", "click zone4"});
  game.expect("RevampedDialogWindow", "Still Locked");

  game.key("F1");
  game.gone("RevampedDialogWindow");

  game.key("F1");
  game.gone("RaidTrackerZemboPopup");
  EXPECT_EQ(MenuScreen::current()->pageID(), Page::PAGE_GUILD);
}

TEST_F(GuildZone, TrackerStillWorksAfterVisitToShop) {
  enter();
  DialogManager::clearDialogs();
  DialogManager::openShopPage(0);
  game.click("RevampedShopPopup/closeBtn");

  game.click("GuildZoneRaidTrackerRaidTile\"Court\"");

  game.expect("summonBtn");
}

}  // namespace
