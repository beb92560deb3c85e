// Tests the windows of the guild's buildings while other members change the guild, on slow
// connections and after errors.

#include "localserver/game/Headquarters.h"

#include "dalcs/GuildDALC.h"
#include "localserver/game/Holdings.h"
#include "model/error/ErrorCode.h"
#include "model/item/CurrencyBook.h"
#include "model/job/JobRef.h"
#include "tests/guild/SharedGuildGame.h"
#include "ui/guild/RevampedGuildPage.h"
#include "ui/menu/MenuScreen.h"

using namespace EsConstants;
using namespace localserver;

namespace {

constexpr int MIDNIGHT = 12 * 60 * 60;  // seconds from the start of a test, at noon

// The player is the veteran, who leads a guild. Petra is an officer in it, and Hazel leads another.
template <class Game>
struct HeadquartersIn : Game {
  using Game::game, Game::play, Game::tellServer;

  // Lets Petra donate to a building, which has this level. The server takes no more than it needs.
  void petraDonates(int building, int level, int stones) {
    game.as("Petra").ask(GuildDALC::UPGRADE_BUILDING, {{GUILD_BUILDING_TYPE, building},
                                                       {GUILD_BUILDING_LEVEL, level},
                                                       {GUILD_BUILDING_RESOURCES, stones}});
  }
  void givePetraStones() { tellServer("give Petra currency 9 5000"); }

  // Moves the slider of the upgrade window to its end.
  void chooseAllStones() { play({"drag Slider/slider 300 0"}); }
};

// Tests in which only the guild changes.
struct SharedHeadquarters : HeadquartersIn<SharedGuildGame> {
  void visit(const std::string& building) {
    game.click("guildBtn");
    game.click(building);
  }
};

// Tests that also change the clock or the player's record.
struct Headquarters : HeadquartersIn<PlayTest> {
  // Logs the player in and opens a building.
  void visit(const std::string& building) {
    game.login("veteran");
    game.click("guildBtn");
    game.click(building);
  }

  // Buys the offer in this slot of the open store.
  void buy(const std::string& slot) {
    game.click(slot);
    game.click("buyBtn");
    game.click("yesBtn");
  }

  int ownedOnServer(int currency) {
    int count = 0;
    game.server().change([&] { count = countOf(game.account("veteran"), CURRENCY, currency); });
    return count;
  }

  // Expects the game to show as much gold, diamonds, stones and donations as the server has stored.
  void expectHoldingsAsOnServer() {
    EXPECT_EQ(player().gold(), ownedOnServer(GOLD));
    EXPECT_EQ(player().credits(), ownedOnServer(CREDITS));
    EXPECT_EQ(player().getItemQty(CurrencyBook::lookup(SPIRIT_STONES)),
              ownedOnServer(SPIRIT_STONES));
    const localserver::Player& veteran = game.account("veteran");
    EXPECT_EQ(player().guildPlayerData()->resourcesDonated,
              Guild::of(game.server(), veteran)->donated(veteran));
  }
};

// Stores

// Buying diamonds can raise the VIP level, which lets all tiles of a shop show their prices again.
TEST_F(Headquarters, SoldItemStaysSoldWhenVipLevelRises) {
  visit("trading");
  buy("slot0");
  game.click("RevampedDialogWindow/closeBtn");
  game.expect("slot0", "SOLD");

  player().dispatch(CharacterEvent(CharacterEvent::VIP_LEVEL));

  game.expect("slot0", "SOLD");
  expectHoldingsAsOnServer();
}

// The last three items can't be sold: guild stores have no chests and no boosts, and there is no
// such pet. So the store has only two offers, and the third slot is empty.
TEST_F(Headquarters, StoreSellsPetsAndEquipmentButNothingUnusable) {
  game.server().data.put("GuildTradingPostBook.xml", R"(<x><trading>
    <upgrades><upgrade level="1"/></upgrades>
    <slotSizes><upgrade level="1"><slotSize size="9"/></upgrade></slotSizes>
    <slotItems><upgrade level="1">
      <slotItem gold="5" itemType="pet" itemID="21"/>
      <slotItem gold="5" itemType="equipment" itemID="3"/>
      <slotItem gold="5" itemType="grabbag" itemID="3"/>
      <slotItem gold="5" itemType="boost" itemID="1"/>
      <slotItem gold="5" itemType="pet" itemID="999"/>
    </upgrade></slotItems></trading></x>)");
  const auto countOnServer = [this](std::string_view list) {
    return game.account("veteran").saved().at(list).size();
  };
  const std::size_t pets = countOnServer(CHARACTER_PETS);
  const std::size_t equipment = countOnServer(CHARACTER_EQUIPMENT);

  visit("trading");
  for (const char* slot : {"slot0", "slot1"}) {
    buy(slot);
    game.click("RevampedDialogWindow/closeBtn");
    game.expect(slot, "SOLD");
  }

  game.expect("slot2", "EMPTY");
  EXPECT_EQ(countOnServer(CHARACTER_PETS), pets + 1);
  EXPECT_EQ(countOnServer(CHARACTER_EQUIPMENT), equipment + 1);
  expectHoldingsAsOnServer();
}

TEST_F(Headquarters, OfferConfirmedAfterMidnightIsNotBought) {
  visit("trading");
  game.click("slot2");
  game.click("buyBtn");

  // The player answers before the server announces the new stock.
  tellServer("clock +" + std::to_string(MIDNIGHT + 60));
  game.click("yesBtn");

  dismiss("new goods");
  game.gone("\"SOLD\"");
  expectHoldingsAsOnServer();
}

TEST_F(SharedHeadquarters, RestockingIsDisabledUntilStockIsLoaded) {
  game.click("guildBtn");
  game.wait(100);
  tellServer("lag 5000");

  game.click("trading");
  game.expect("RefreshShopStoreWindow/loadingIcon");
  game.expectGreyed("GuildStoreRefreshButtonWrapper");

  game.until("slot0");
  game.gone("RefreshShopStoreWindow/loadingIcon");
  game.click("GuildStoreRefreshButtonWrapper");
  game.expect("RevampedDialogWindow", "10 Diamonds");
}

TEST_F(Headquarters, RestockCountsAfterStoreHasClosed) {
  visit("trading");
  game.expect("slot0");
  const int diamonds = player().credits();
  tellServer("lag 2000");

  game.click("GuildStoreRefreshButtonWrapper");
  game.click("yesBtn");
  game.click("RefreshShopStoreWindow/closeBtn");
  game.wait(2500);

  EXPECT_EQ(player().credits(), diamonds - 10);
  expectHoldingsAsOnServer();
  game.check();
}

TEST_F(Headquarters, OpenStoreReturnsToFirstSlotAtMidnight) {
  visit("trading");
  buy("slot0");
  game.click("RevampedDialogWindow/closeBtn");
  game.expect("slot0", "SOLD");
  play({"drag slot2 -300 0"});  // scrolls to the last slots
  game.gone("slot0");

  game.skip((MIDNIGHT + 60) * 1000);

  game.expect("slot0");
  game.gone("\"SOLD\"");
  game.check();
}

// The trading post has level 4, and 140 of the 600 stones that it needs for level 5.
TEST_F(SharedHeadquarters, OpenStoreFollowsDonationsByOthers) {
  givePetraStones();
  visit("trading");
  game.expect("buildingExpText", "140 / 600");
  game.expect("slot3", "REQ Facility Level 5");

  petraDonates(TRADING, 4, 60);
  game.expect("buildingExpText", "200 / 600");

  petraDonates(TRADING, 4, 400);  // raises the store to level 5
  game.expect("slot3", "EMPTY");
}

// Donations

// The hall needs 100 more stones. Petra donates 70 of them, but the connection is slow, so the
// player still offers 100.
TEST_F(Headquarters, DonationCostsOnlyWhatLevelStillNeeds) {
  givePetraStones();
  tellServer("building veteran " + std::to_string(HALL) + " 5400");  // level 7 starts at 5,500
  visit("hall");
  const int stones = ownedOnServer(SPIRIT_STONES);
  game.click("upgradeBtn");
  chooseAllStones();
  game.expect("stoneCountText", "100");

  tellServer("lag 3000");
  petraDonates(HALL, 6, 70);
  game.click("contributeBtn");
  game.until("buildingIconLevelText", "LVL 7");
  tellServer("lag 0");
  game.untilGone("LoadingWindow");

  EXPECT_EQ(ownedOnServer(SPIRIT_STONES), stones - (100 - 70));
  expectHoldingsAsOnServer();
}

// The player donates for level 7, but Petra has just completed that level.
TEST_F(Headquarters, DonationToLevelReachedByOthersIsReturned) {
  givePetraStones();
  visit("hall");
  const int stones = ownedOnServer(SPIRIT_STONES);
  game.click("upgradeBtn");
  chooseAllStones();

  tellServer("lag 3000");  // the game doesn't know of Petra's donation yet
  constexpr int moreThanNeeded = 5000;
  petraDonates(HALL, 6, moreThanNeeded);
  game.click("contributeBtn");

  game.until("RevampedDialogWindow", "was faster");
  game.until("GuildBuildingUpgradeWindow/buildingIconLevelText", "LVL 7");
  EXPECT_EQ(ownedOnServer(SPIRIT_STONES), stones);
  expectHoldingsAsOnServer();
}

// No building may have a higher level than the hall, which the game calls "Command Center". The
// hall has level 6, and the treasury level 5.
TEST_F(Headquarters, DonatingIsDisabledUntilHallIsUpgraded) {
  givePetraStones();
  visit("treasury");
  game.click("upgradeBtn");
  chooseAllStones();
  game.expect("contributeBtn");

  constexpr int enoughForNextLevel = 2100;
  petraDonates(TREASURY, 5, enoughForNextLevel);
  game.expect("stoneDescText", "Command Center");
  game.expectGreyed("contributeBtn");

  petraDonates(HALL, 6, enoughForNextLevel);
  game.gone("stoneDescText\"Command Center\"");
  game.click("contributeBtn");
  game.untilGone("LoadingWindow");
  expectHoldingsAsOnServer();
}

TEST_F(Headquarters, StonesReceivedWhileWindowIsOpenCanBeChosen) {
  tellServer("set veteran " + std::string(CHARACTER_INVENTORY_ITEMS) + " []");  // no stones
  visit("training");
  game.click("upgradeBtn");
  game.expect("stoneDescText", "collect more");

  player().addItem(make<ItemData>(CurrencyBook::lookup(SPIRIT_STONES), 25));

  game.gone("stoneDescText\"collect\"");
  chooseAllStones();
  game.expect("stoneCountText", "25");
}

// Treasury

TEST_F(SharedHeadquarters, TreasuryPaysMoreWhenOthersRaiseItsLevel) {
  givePetraStones();
  visit("treasury");
  game.expect("goldTxt", "2,000 Gold");

  petraDonates(TREASURY, 5, 700);

  game.expect("goldTxt", "3,000 Gold");
}

TEST_F(Headquarters, CollectedGoldCountsAfterTreasuryHasClosed) {
  visit("treasury");
  game.expect("goldTxt", "2,000 Gold");
  const int gold = player().gold();
  tellServer("lag 1500");

  game.click("goldBtn");
  game.click("GuildTreasuryWindow/closeBtn");
  game.untilGone("treasury/glow");

  EXPECT_EQ(player().gold(), gold + 2000);
  expectHoldingsAsOnServer();
}

// The staff's account has no guild, and visits the story guild.
TEST_F(Headquarters, GuestStaysInTreasuryAfterCollecting) {
  constexpr double hour = 3'600'000;
  tellServer("set staff _storyGuildEnds " + std::to_string(Loop::wallClock() + hour));
  game.login("staff");
  game.click("guildBtn");
  player().setGuildPlayerData(std::make_shared<GuildPlayerData>());  // some servers send no data

  game.click("treasury");
  game.click("goldBtn");

  game.until("availableTxt");  // the open treasury says when there will be gold again
}

// The gold has been collected since the window opened, for example on another device.
TEST_F(Headquarters, TreasuryShowsCountdownIfGoldWasAlreadyCollected) {
  visit("treasury");
  game.expect("goldBtn");
  const std::string now = std::to_string(Loop::wallClock());
  tellServer("set veteran " + std::string(TREASURY_COLLECTED) + " " + now);

  game.click("goldBtn");

  dismiss("nothing to collect");
  game.expect("availableTxt");
  game.gone("treasury/glow");
}

TEST_F(SharedHeadquarters, TreasuryClosesAfterSingleErrorMessage) {
  visit("treasury");
  game.expect("goldBtn");

  push(GuildDALC::GET_TREASURY_INFO, {{ACTION_ERROR, ErrorCode::NOT_IN_A_GUILD}});

  dismiss("not currently in a guild");
  game.gone("GuildTreasuryWindow");
}

// All buildings

// The data files list no levels, and therefore no offers and no gold.
TEST_F(Headquarters, BuildingsWithoutLevelsCanBeUsed) {
  game.server().data.put("GuildTradingPostBook.xml", "<x><trading/></x>");
  game.server().data.put("GuildTreasuryBook.xml", "<x><treasury/></x>");

  visit("trading");
  game.expect("GuildStoreRefreshButtonWrapper", "10");
  game.click("GuildStoreRefreshButtonWrapper");
  game.click("yesBtn");
  game.expect("GuildStoreRefreshButtonWrapper", "20");  // the next refresh costs twice as much
  game.click("RefreshShopStoreWindow/closeBtn");

  game.click("treasury");
  game.expect("goldTxt");
}

TEST_F(Headquarters, LongDescriptionOfLevelEndsAbovePicture) {
  const std::string line = "<message desc='More room, more tea, and more of everything else'/>";
  tellServer(
      "spoil GuildTrainingGroundBook.xml <x><training><upgrades><upgrade level='1' frame='1'/>"
      "</upgrades><messages><upgrade level='1'>" +
      line + line + line + line + "</upgrade></messages></training></x>");

  visit("training");
  game.click("upgradeBtn");
  game.expect("upgradeDescription");

  const TextField& description = field("upgradeDescription");
  EXPECT_LE(description.y() + description.textHeight(), game.find("placeholderLook").y());
}

// The buildings can't be loaded when the page opens, nor when the player clicks the portal.
TEST_F(SharedHeadquarters, RejectedVisitDoesNotOpenBuildingLater) {
  for (const char* button : {"guildBtn", "portal"}) {
    refuseNext(game.server(), GuildDALC::GET_ALL_BUILDINGS, ErrorCode::EVENT_ERROR);
    game.click(button);
    dismiss("Something went wrong");
  }

  // Any change of the guild makes the page load the buildings again.
  tellServer("guild Pip Skywardens");
  game.wait(1000);

  game.gone("RevampedGuildZonePage");
  game.click("portal");
  game.expect("RevampedGuildZonePage");
}

TEST_F(SharedHeadquarters, ChangeOfLeaderCanBeRepeatedAfterError) {
  const auto choosePetra = [this] {
    game.click("leaderBtn");
    game.click("GuildChangeTile\"Petra\"/changeBtn");
    game.click("yesBtn");
  };
  visit("hall");
  game.click("optionsBtn");

  refuseNext(game.server(), GuildDALC::SWITCH_GUILD_LEADER, ErrorCode::GUILD_PERMISSIONS);
  choosePetra();
  dismiss("permissions");
  game.gone("GuildChangeTile");

  choosePetra();
  game.gone("GuildChangeTile");
  game.expectGreyed("leaderBtn");  // the player no longer leads the guild
}

TEST_F(SharedHeadquarters, WindowsCloseAfterKickButNotAfterDemotion) {
  const struct {
    const char *building, *button, *window;
  } cases[] = {{"treasury", "goldBtn", "GuildTreasuryWindow"},
               {"training", "slot0", "GuildStoreBundlePopup"},
               {"trading", "upgradeBtn", "GuildBuildingUpgradeWindow"},
               {"battlefield", "statusTxt", "BattlefieldNoCurrentWindow"}};
  const auto hazelChangesRank = [this](GuildDALC::RankChange change) {
    const int veteran = game.account("veteran").id;
    game.as("Hazel").ask(GuildDALC::CHANGE_RANK,
                         {{CHARACTER_ID, veteran}, {GUILD_CHANGERANK, change}});
  };
  for (const auto& [building, button, window] : cases) {
    SCOPED_TRACE(window);
    tellServer("guild veteran MossyPaws 2");  // the player becomes an officer in Hazel's guild
    game.click("guildBtn");
    game.click(building);
    game.click(button);

    hazelChangesRank(GuildDALC::DEMOTE);
    game.wait(500);
    game.expect(window);
    game.gone("LoadingWindow");

    hazelChangesRank(GuildDALC::KICK);
    game.expect("HomePage");
    game.gone(window);
    game.gone("LoadingWindow");
    game.check();
  }
}

TEST_F(SharedHeadquarters, QuestOpensItsBuilding) {
  pugi::xml_document quest;
  quest.load_string("<job objective='obtain' target='building' buildingID='3'/>");

  JobRef(quest.document_element()).gotoObjective();

  game.expect("GuildTreasuryWindow");
}

// The story guild

TEST_F(SharedHeadquarters, FailedVisitDoesNotAskGuestToJoinGuild) {
  tellServer("guild veteran none");
  refuseNext(game.server(), GuildDALC::CHECK_STORY_GUILD, ErrorCode::EVENT_ERROR);
  game.click("guildBtn");
  dismiss("Something went wrong");
  game.expect("HomePage");
  game.gone("RevampedGuildJoinWindow");

  game.click("guildBtn");

  game.until("RevampedGuildJoinWindow");
}

// The player has no guild, and visits the story guild for another 900 milliseconds.
TEST_F(Headquarters, PageAsksOnlyOnceWhetherVisitToStoryGuildIsOver) {
  tellServer("guild veteran none");
  game.login("veteran");
  constexpr double untilEnd = 900;
  tellServer("set veteran _storyGuildEnds " + Json(Loop::wallClock() + untilEnd).dump());
  game.click("guildBtn");
  game.expect("joinGuildBtn");  // the visit isn't over yet

  int answers = 0;
  const auto owner = make<Object>();
  GuildDALC::on(GuildDALCEvent::CHECK_STORY_GUILD, owner, [&] { ++answers; });
  game.until("RevampedGuildJoinWindow");
  game.wait(1500);

  EXPECT_EQ(answers, 1);
  game.click("RevampedGuildJoinWindow/closeBtn");
  game.expect("HomePage");
}

// A newcomer who has completed the first zone and visits the story guild for the first time.
struct StoryGuildGuide : Headquarters {
  StoryGuildGuide() {
    for (const char* record : {"rail1/0", "rail1/1", "cha1", "cha13"})
      tellServer("copy veteran newcomer " + std::string(record));
    game.login("newcomer");
    game.click("guildBtn");
    game.expect("OracleLarge", "headquarters!");
    game.wait(1000);
  }

  static constexpr Point ANYWHERE{400, 100};
};

TEST_F(StoryGuildGuide, StaysInPlaceBetweenSentences) {
  game.click(ANYWHERE);

  EXPECT_EQ(game.find("OracleLarge").shift(), Point());
  EXPECT_EQ(game.find("OracleLarge").alpha(), 1);
  game.expect("OracleLarge", "lending");
}

TEST_F(StoryGuildGuide, LetsBuildingPulseWhileSpeakingOfIt) {
  // First, the guide welcomes the player.
  for (int sentence = 0; sentence < 3; ++sentence) {
    game.click(ANYWHERE);
    game.wait(500);
  }
  game.gone("OracleLarge");

  game.click("hall");
  game.wait(1000);
  game.click(ANYWHERE);
  game.expect("GuildBuildingChatBubble", "Only members of a guild may open");
  game.wait(1000);

  const ColorTransform before = game.find("hall").color();
  game.wait(100);
  EXPECT_NE(game.find("hall").color(), before) << "the building no longer pulses";
}

// The guide introduces each building at the player's first visit. Meanwhile the server confirms
// this step of the tutorial, which must not open the building before the player has read the text.
struct BuildingIntroduction : Headquarters {
  static constexpr int TREASURY_STEP = 6, STEPS = 12;

  void expectToWaitForPlayer(const std::vector<bool>& stepsDone) {
    tellServer("copy newcomer veteran rail1/2");
    tellServer("set veteran rail1/2/tut2 " + Json(stepsDone).dump());
    game.login("veteran");

    tellServer("lag 1500");
    game.click("guildBtn");
    game.click("treasury");
    game.wait(7000);  // the server's confirmation arrives
    game.expect("GuildBuildingChatBubble");

    game.click(StoryGuildGuide::ANYWHERE);
    game.until("GuildTreasuryWindow");
  }
};

TEST_F(BuildingIntroduction, WaitsForPlayerInFirstStep) {
  expectToWaitForPlayer(std::vector<bool>(STEPS, false));
}

// After the last step, the server also confirms the whole tutorial.
TEST_F(BuildingIntroduction, WaitsForPlayerInLastStep) {
  std::vector<bool> allOthers(STEPS, true);
  allOthers[TREASURY_STEP] = false;
  expectToWaitForPlayer(allOthers);
}

}  // namespace
