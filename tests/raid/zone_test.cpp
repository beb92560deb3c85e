#include "../PlayTest.h"
#include "Droskans.h"
#include "Project.h"
#include "dalcs/GuildRaidDALC.h"
#include "events/battle/BattleEvent.h"
#include "model/error/ErrorCode.h"
#include "model/utility/SaveState.h"
#include "ui/dialog/DialogManager.h"
#include "ui/menu/MenuScreen.h"
#include "ui/raid/RevampedGuildZoneTile.h"

namespace {

struct GuildZone : PlayTest {
  void enter() {
    game.login("veteran");
    MenuScreen::current()->setPage(Page::PAGE_GUILD_ZONE);
    game.expect("zone1");
  }
  void summon(int zone = 1) {
    play({"as Petra ask 20 0 {\"guz02\": " + std::to_string(zone) + "}"});
  }
  void fightAtWell() {
    play({"click zone2", "click playBtn", "click fightIcon", "until ability0"});
  }
};

TEST_F(GuildZone, IsClosedWithoutGuild) {
  tellServer("guild veteran none");
  game.login("veteran");
  MenuScreen::current()->setPage(Page::PAGE_GUILD_ZONE);
  dismiss("You need to be in a guild");
  EXPECT_EQ(MenuScreen::current()->pageID(), Page::PAGE_HOME);
}

TEST_F(GuildZone, DoubleClickOnGuildOrPortalOpensNothingBehindIt) {
  play({"login veteran", "double guildBtn", "wait 2500", "gone GuildTreasuryWindow",
        "double portal", "wait 2500", "gone RaidTrackerZemboPopup"});
}

TEST_F(GuildZone, OffersRetryAfterRejection) {
  game.login("veteran");
  refuseNext(game.server(), GuildRaidDALC::GET_ALL_GUILD_ZONE_DATA,
             ErrorCode::GUILD_RAID_INVALID_ID);
  MenuScreen::current()->setPage(Page::PAGE_GUILD_ZONE);
  dismiss("This raid doesn't exist");
  play({"greyed lootAllBtn", "gone zone2", "click retryBtn", "click zone2",
        "expect RevampedGuildZoneHoldpointPopup 620/1,000"});
}

TEST_F(GuildZone, SpendsNothingWithoutTeam) {
  tellServer("set veteran cha31/0/tea2 []");
  enter();
  play({"click zone2", "click playBtn", "click fightIcon"});
  game.click("RevampedDialogWindow/closeBtn");
  play({"expect RevampedPreBattleSelectWindow", "server has veteran cha26 5"});
  EXPECT_FALSE(game.has("BattleScreen"));
}

TEST_F(GuildZone, ShowsPopupAgainAfterRejectedFight) {
  enter();
  play({"server refuse 92 1 6", "click zone2", "click playBtn", "click fightIcon"});
  dismiss("short break");
  play({"click playBtn", "click fightIcon", "until ability0"});
}

TEST_F(GuildZone, ChecksPermissionBeforeSummoning) {
  tellServer("guild veteran Skywardens 4");
  enter();
  play({"click zone1", "expect playBtn SUMMON", "server silence on", "click playBtn"});
  dismiss("You do not have the guild permissions");
}

TEST_F(GuildZone, CreditsTwoWellsOnceOnSlowConnection) {
  summon();
  for (const char* line : {"strike Petra 1 600", "strike Petra 2 700", "strike Petra 5 700"})
    tellServer(line);
  tellServer("clock +3600");
  enter();
  const int gold = player().gold();
  play({"server lag 2000", "click zone2", "wheel RevampedGuildZonePage -30", "click zone5",
        "until \"The Well of Wishes Loot\"", "until \"The Pearl Spring Loot\""});
  EXPECT_EQ(player().gold(), gold + 1000 + 2000);
  EXPECT_EQ(std::as_const(game.account("veteran")).state().at("cha7"), player().gold());
  play({"click RevampedItemListWindow/closeBtn", "wait 500",
        "click RevampedItemListWindow/closeBtn", "greyed lootAllBtn", "skip 3600000",
        "expect ButtonSparkle", "size 800 600", "expect ButtonSparkle"});
  EXPECT_EQ(game.find("ButtonSparkle").position(), game.find("lootAllBtn").position());
  play({"click lootAllBtn", "expect RevampedItemListWindow From the Wells"});
}

TEST_F(GuildZone, CollectsLootWhileMemberHealsWell) {
  tellServer("strike Petra 2 700");
  tellServer("clock +3600");
  enter();
  play({"server lag 1000", "server strike Petra 2 10", "click zone2",
        "until RevampedItemListWindow", "gone GuildHoldpointLootable"});
  const auto& own = dynamic_cast<RevampedGuildZoneTile&>(game.find("zone2")).holdpointCharData();
  ASSERT_TRUE(own);
  EXPECT_EQ(own->charID, player().id());
}

TEST_F(GuildZone, WellKeepsMovingWhenOthersStrike) {
  enter();
  play({"click zone2", "expect stand"});
  const Weak<DisplayObject> figure = dynamic_cast<Sprite&>(game.find("stand")).at(0);
  play({"server strike Elowen 2 10", "expect RevampedGuildZoneHoldpointPopup 610/1,000"});
  EXPECT_TRUE(figure && figure->stage());
  play({"server strike Elowen 2 1000", "expect RevampedGuildZoneHoldpointPopup 0/1,000"});
  EXPECT_FALSE(figure) << "a corrupted well has a new figure";
}

TEST_F(GuildZone, HandlesBossDefeatedDuringTeamSelection) {
  summon();
  tellServer("strike Petra 1 600");
  summon(3);
  enter();
  play({"click GuildZoneRaidTrackerRaidTile\"Choir\"", "click attackBtn", "expect fightIcon",
        "server strike Petra 3 900", "click fightIcon"});
  dismiss("needs a rest");
  play({"gone fightIcon", "server has veteran cha26 5", "expect summonBtn"});
}

TEST_F(GuildZone, ShowsDamageAfterLostBattle) {
  tellServer("set veteran cha31/0/tea2 [20]");
  summon();
  tellServer("strike Petra 1 600");
  summon(3);
  enter();
  play({"click GuildZoneRaidTrackerRaidTile\"Choir\"", "click difficultyDrop", "click \"Hard\"",
        "click attackBtn", "click fightIcon", "until ability0", "click battleSpeedBtn",
        "click autoPlayBtn", "until RevampedDefeatWindow", "click RevampedDefeatWindow/nextBtn",
        "until gone BattleScreen"});
  const auto& tile = dynamic_cast<RevampedGuildZoneTile&>(game.find("zone3"));
  const int points = tile.raidCharData()->damageContributed;
  EXPECT_GT(points, 0);
  EXPECT_EQ(tile.raidData()->health(), 900 - points);
}

TEST_F(GuildZone, KeepsCountdownsThroughBattleAndSleep) {
  summon();
  enter();
  fightAtWell();
  play({"skip 3600000", "wait 2500", "click quitBtn", "click supportBtn", "click yesBtn",
        "click RevampedDefeatWindow/nextBtn", "until gone BattleScreen"});
  for (const char* field : {"zone1/timeTxt", "GuildZoneRaidTrackerRaidTile\"Court\"/timerTxt"})
    EXPECT_THAT(game.tree(field), testing::HasSubstr("22:59:")) << field;

  // Raids and their cooldowns end on time even if the server sends nothing.
  play({"click zone1", "expect playBtn ATTACK", "server silence on", "skip 82800000",
        "expect playBtn SUMMON", "gone zone1/timeTxt", "server silence off", "click playBtn",
        "expect playBtn ATTACK", "server strike Petra 1 600", "expect playBtn SUMMON"});
  game.click("playBtn");
  dismiss("needs a rest");
  EXPECT_EQ(game.find("zone1/stand").alpha(), 0.5);
  play({"skip 14400000", "gone zone1/timeTxt"});
  EXPECT_EQ(game.find("zone1/stand").alpha(), 1);
}

TEST_F(GuildZone, ShowsPointsOfCurrentAndPreviousRaid) {
  summon();
  tellServer("strike veteran 1 600");
  summon(3);
  tellServer("clock +14400");
  summon();
  enter();
  play({"click zone1", "expect playBtn ATTACK", "server strike veteran 3 77", "click rewardsBtn",
        "expect GuildRaidRewardsPopup/pointsTxt 0", "click damageBtn", "expect playerRankTxt -",
        "click previousBtn", "expect playerRankTxt 1", "expect playerPointsTxt 600"});
}

TEST_F(GuildZone, RewardsHighlightOnlyWhatPlayerHasReached) {
  summon();
  enter();
  play({"click zone1", "click rewardsBtn", "expect GuildRaidRewardTile", "gone borderActive"});

  tellServer("strike veteran 1 60");

  play({"expect GuildRaidRewardTile\"50-99 pts\"/borderActive",
        "gone GuildRaidRewardTile\"10-49 pts\"/borderActive"});
}

TEST_F(GuildZone, UsesTierOfGuildAndRemembersDifficulty) {
  game.server().data.put("GuildZone1.xml", R"(<x>
    <upgrade tier="0"><raid name="Court" health="600" duration="60"/></upgrade>
    <upgrade tier="1"><raid name="Appeal" health="2400" duration="60"><battles>
      <battle name="Easy" raidDamage="110" honor="1"><pets><pet id="50"/></pets></battle>
      <battle name="Hard" raidDamage="400" honor="3" level="9" battleBG="court.svg">
        <pets><pet id="50" skillSlots="1"/></pets></battle></battles></raid></upgrade></x>)");
  tellServer("tier veteran 1 1");
  enter();
  Droskans::SAVE_STATE().setGuildZoneDifficulty(1, 7);
  play({"click zone1", "expect bossHealthTxt 2400", "click upgradesBtn",
        "click RevampedGuildRaidUpgradeWindow/closeBtn", "click playBtn", "expect damageTxt 110"});
  EXPECT_EQ(Droskans::SAVE_STATE().getGuildZoneDifficulty(1), 7);
  play({"click difficultyDrop", "click \"Hard\"", "expect damageTxt 400", "click playBtn",
        "click RevampedPreBattleSelectWindow/closeBtn", "click closeBtn", "gone playBtn"});
  EXPECT_EQ(Droskans::SAVE_STATE().getGuildZoneDifficulty(1), 1);

  Droskans::PROJECT()->dispatch(BattleEvent::BATTLE_RESET);
  play({"click fightIcon", "until ability0"});
  EXPECT_EQ(player().tokens(), 2);
}

TEST_F(GuildZone, ShowsTierInTracker) {
  game.server().data.put("GuildZone1.xml", R"(<x>
    <upgrade tier="0"><raid name="Court" health="600" duration="60"/></upgrade>
    <upgrade tier="1"><raid name="Appeal" health="2400" duration="60"><battles>
      <battle name="Easy" raidDamage="25000" honor="4"><pets><pet id="50"/></pets></battle>
      </battles></raid></upgrade></x>)");
  tellServer("tier veteran 1 1");
  enter();
  play({"click GuildZoneRaidTrackerRaidTile\"Court\"", "click summonBtn",
        "expect raidNameTxt Appeal", "expect raidHealthTxt 2400/2400", "expect batteryTxt 4",
        "expect damageTxt DMG=25000", "expect GuildZoneRaidTrackerRaidTile\"Appeal\" 2K/2K",
        "check"});
}

TEST_F(GuildZone, TrackerHasScrollBarOnlyIfNeeded) {
  enter();
  game.gone("GuildZoneRaidTracker/ScrollBar");
  std::string zones;
  for (int id = 1; id <= 5; ++id)
    zones += "<zone id='" + std::to_string(id) + "' xml='GuildZone1.xml' asset='tidespirit.dat'/>";
  game.server().data.put("GuildZoneBook.xml",
                         "<x><guild width='1780'/><guildZones>" + zones + "</guildZones></x>");
  game.restart();
  enter();
  play({"expect GuildZoneRaidTracker/ScrollBar", "size 800 600", "check",
        "gone GuildZoneRaidTracker/ScrollBar"});
}

TEST_F(GuildZone, JoinsRaidOnceEvenIfAnswerDoesNotNameIt) {
  summon();
  enter();
  play({"click zone1", "expect playBtn ATTACK", "server silence on", "click playBtn",
        R"(server push 20 0 {"gzc01": 1, "gzc02": 1, "gzc03": 0})", "server silence off",
        "expect RevampedPreBattleSelectWindow"});
  EXPECT_EQ(
      dynamic_cast<RevampedGuildZoneTile&>(game.find("zone1")).raidCharData()->damageContributed,
      0);
}

TEST_F(GuildZone, EmptiedWellCanBeAttacked) {
  game.server().data.put("GuildZone2.xml", R"(<x><raid type="holdpoint" name="Well" health="500"
    firstHealth="400"><points><reward min="350"/></points></raid></x>)");
  tellServer("strike Petra 2 10");
  tellServer("clock +3600");
  enter();
  play(
      {"expect GuildHoldpointLootable", "server refuse 138 20 10", "click zone2",
       "click RevampedDialogWindow/closeBtn", "gone GuildHoldpointLootable", "click zone2",
       "expect labelTxt PER HOUR:",
       R"(server push 20 3 {"ghp02": 2, "ghp05": 2, "ghp03": 0, "ghp04": 0, "ghp06": 0, "ghp07": 0,)"
       R"("ghl07": false})",
       "expect labelTxt Reduce Corruption to 150 to collect"});
}

TEST_F(GuildZone, KickedPlayerFinishesBattle) {
  game.login("veteran");
  for (const bool atVictory : {false, true}) {
    SCOPED_TRACE(atVictory);
    tellServer("guild veteran Skywardens 4");
    game.wait(500);
    DialogManager::clearDialogs();
    MenuScreen::current()->setPage(Page::PAGE_GUILD_ZONE);
    fightAtWell();
    if (!atVictory) tellServer("guild veteran none");
    play({"click autoPlayBtn", "until RevampedVictoryWindow"});
    if (atVictory) tellServer("guild veteran none");
    play({"wait 500", "click nextBtn", "until gone BattleScreen", "wait 2000",
          "gone GuildZoneRaidTracker", "check"});
    EXPECT_EQ(MenuScreen::current()->pageID(), Page::PAGE_HOME);
    EXPECT_EQ(std::as_const(game.account("veteran")).state().at("cha7"), player().gold());
  }
}

TEST_F(GuildZone, TrackerLetsBackKeyThrough) {
  game.restart({{"platform", "7"}});
  enter();
  play({"click GuildZoneRaidTrackerRaidTile\"Court\"", "expect summonBtn", "wait 2000",
        "drag 500 300 100 300", "click zone4", "expect RevampedDialogWindow Still Locked", "key F1",
        "gone RevampedDialogWindow", "key F1", "gone RaidTrackerZemboPopup"});
  EXPECT_EQ(MenuScreen::current()->pageID(), Page::PAGE_GUILD);
}

TEST_F(GuildZone, KeepsTrackerAfterVisitToShop) {
  enter();
  DialogManager::clearDialogs();
  DialogManager::openShopPage(0);
  play({"click RevampedShopPopup/closeBtn", "click GuildZoneRaidTrackerRaidTile\"Court\"",
        "expect summonBtn"});
}

}  // namespace
