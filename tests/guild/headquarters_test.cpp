// Tests the windows of the guild's buildings while other members change the guild, on slow
// connections and after errors.

#include "localserver/game/Headquarters.h"

#include "dalcs/GuildDALC.h"
#include "localserver/game/Holdings.h"
#include "model/error/ErrorCode.h"
#include "model/item/CurrencyBook.h"
#include "model/job/JobRef.h"
#include "tests/PlayTest.h"
#include "ui/guild/RevampedGuildPage.h"
#include "ui/menu/MenuScreen.h"

using namespace EsConstants;
using namespace localserver;

namespace {

// The player is the veteran, who leads a guild. Petra is an officer in it, and Hazel leads another.
struct Headquarters : PlayTest {
  // Lets Petra donate to a building of the guild.
  void petraDonates(int building, int level, std::int64_t stones) {
    game.as("Petra").ask(GuildDALC::UPGRADE_BUILDING, {{GUILD_BUILDING_TYPE, building},
                                                       {GUILD_BUILDING_LEVEL, level},
                                                       {GUILD_BUILDING_RESOURCES, stones}});
  }
  void givePetraStones() { tellServer("give Petra currency 9 5000"); }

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

  // Compares what the game shows with what the server has stored.
  void expectTrueRecord() {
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

TEST_F(Headquarters, SoldItemStaysSoldWhenDiamondsAreBought) {
  visit("trading");
  buy("slot0");
  game.click("RevampedDialogWindow/closeBtn");
  game.expect("slot0", "SOLD");

  player().dispatch(CharacterEvent(CharacterEvent::VIP_LEVEL));

  game.expect("slot0", "SOLD");
  expectTrueRecord();
}

TEST_F(Headquarters, StoreSellsPetsAndEquipmentButNothingUnusable) {
  std::string items;
  for (const char* item : {"'Pet' itemID='21'", "'Equipment' itemID='3' itemQty='4'",
                           "'grabbag' itemID='3'", "'boost' itemID='1'", "'pet' itemID='999'"})
    items += "<slotItem gold='5' itemType=" + std::string(item) + "/>";
  game.server().data.put("GuildTradingPostBook.xml",
                         "<x><trading><upgrades><upgrade level='1'/></upgrades>"
                         "<slotSizes><upgrade level='1'><slotSize size='9'/></upgrade></slotSizes>"
                         "<slotItems><upgrade level='1'>" +
                             items + "</upgrade></slotItems></trading></x>");
  const auto petsAndEquipment = [this] {
    const Json account = game.account("veteran").saved();
    return account.at(CHARACTER_PETS).size() + account.at(CHARACTER_EQUIPMENT).size();
  };
  const std::size_t before = petsAndEquipment();

  visit("trading");
  EXPECT_TRUE(game.has("PetFigure"));
  for (const char* slot : {"slot0", "slot1"}) {
    buy(slot);
    game.click("RevampedDialogWindow/closeBtn");
    game.expect(slot, "SOLD");
  }

  game.expect("slot2", "EMPTY");
  EXPECT_EQ(petsAndEquipment(), before + 2);
  expectTrueRecord();
}

TEST_F(Headquarters, OfferConfirmedAfterMidnightIsNotBought) {
  visit("trading");
  game.click("slot2");
  game.click("buyBtn");

  tellServer("clock +43260");  // the player answers before the server announces the new stock
  game.click("yesBtn");

  dismiss("new goods");
  game.gone("\"SOLD\"");
  expectTrueRecord();
}

TEST_F(Headquarters, RestockingIsDisabledUntilStockIsLoaded) {
  game.login("veteran");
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
  expectTrueRecord();
  game.check();
}

TEST_F(Headquarters, OpenStoreShowsNewOffersFromFirstSlotAtMidnight) {
  visit("trading");
  game.expect("slot0");
  play({"drag slot2 -300 0"});
  game.gone("slot0");

  game.skip(43'260'000);  // a minute past midnight
  game.wait(1000);

  game.check();
  game.click("slot0");
  game.click("buyBtn");
}

TEST_F(Headquarters, OpenStoreFollowsDonationsByOthers) {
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

TEST_F(Headquarters, DonationCostsOnlyWhatLevelStillNeeds) {
  givePetraStones();
  tellServer("building veteran 0 5400");  // the hall needs 100 more for level 7
  visit("hall");
  const int stones = ownedOnServer(SPIRIT_STONES);
  game.click("upgradeBtn");
  play({"drag Slider/slider 300 0"});
  game.expect("stoneCountText", "100");

  tellServer("lag 3000");
  petraDonates(HALL, 6, 70);  // the game doesn't know yet when the player donates 100
  game.click("contributeBtn");
  game.until("buildingIconLevelText", "LVL 7");
  tellServer("lag 0");
  game.untilGone("LoadingWindow");

  game.expect("buildingExpText", "0 / 3,500");
  EXPECT_EQ(ownedOnServer(SPIRIT_STONES), stones - (100 - 70));
  EXPECT_EQ(player().guildData()->maxMembers, 22);
  expectTrueRecord();
}

TEST_F(Headquarters, DonationToLevelReachedByOthersIsReturned) {
  givePetraStones();
  visit("hall");
  const int stones = ownedOnServer(SPIRIT_STONES);
  game.click("upgradeBtn");
  play({"drag Slider/slider 20 0"});

  tellServer("lag 3000");
  petraDonates(HALL, 6, 1LL << 40);  // the server takes only what the level needs
  game.click("contributeBtn");

  game.until("RevampedDialogWindow", "was faster");
  game.until("GuildBuildingUpgradeWindow/buildingIconLevelText", "LVL 7");
  EXPECT_EQ(ownedOnServer(SPIRIT_STONES), stones);
  expectTrueRecord();
}

TEST_F(Headquarters, DonatingIsDisabledUntilHallIsUpgraded) {
  givePetraStones();
  visit("treasury");
  game.click("upgradeBtn");
  play({"drag Slider/slider 300 0"});
  game.expect("contributeBtn");

  petraDonates(TREASURY, 5, 700);  // the treasury now has the level of the hall
  game.expect("stoneDescText", "Command Center");
  game.expectGreyed("contributeBtn");

  petraDonates(HALL, 6, 2100);
  game.expect("sliderHighNum", "1,800");
  game.click("contributeBtn");
  game.untilGone("LoadingWindow");
  expectTrueRecord();
}

TEST_F(Headquarters, StonesReceivedWhileWindowIsOpenCanBeDonated) {
  tellServer("set veteran " + std::string(CHARACTER_INVENTORY_ITEMS) + " []");
  visit("training");
  game.click("upgradeBtn");
  game.expect("stoneDescText", "collect more");

  player().addItem(make<ItemData>(CurrencyBook::lookup(SPIRIT_STONES), 25));

  game.gone("stoneDescText\"collect\"");
  play({"drag Slider/slider 300 0"});
  game.expect("stoneCountText", "25");
}

// Treasury

TEST_F(Headquarters, TreasuryPaysMoreWhenOthersRaiseItsLevel) {
  givePetraStones();
  visit("treasury");
  game.expect("goldTxt", "2,000 Gold");

  petraDonates(TREASURY, 5, 700);

  game.expect("goldTxt", "3,000 Gold");
}

TEST_F(Headquarters, CollectedGoldCountsAfterTreasuryHasClosed) {
  visit("treasury");
  game.expect("goldBtn");
  const int gold = player().gold();
  tellServer("lag 2000");

  game.click("goldBtn");
  game.click("GuildTreasuryWindow/closeBtn");
  game.untilGone("treasury/glow");

  EXPECT_EQ(player().gold(), gold + 2000);
  expectTrueRecord();
}

TEST_F(Headquarters, GuestStaysInTreasuryAfterCollecting) {
  tellServer("set staff _storyGuildEnds " + std::to_string(Loop::wallClock() + 1e7));
  game.login("staff");
  game.click("guildBtn");
  player().setGuildPlayerData(std::make_shared<GuildPlayerData>());  // some servers send no data

  game.click("treasury");
  game.click("goldBtn");

  game.until("availableTxt");
}

TEST_F(Headquarters, TreasuryShowsCountdownIfGoldWasAlreadyCollected) {
  visit("treasury");
  game.expect("goldBtn");
  tellServer("set veteran " + std::string(TREASURY_COLLECTED) + " " +
             std::to_string(Loop::wallClock()));

  game.click("goldBtn");

  dismiss("nothing to collect");
  game.expect("availableTxt");
  game.gone("treasury/glow");
  expectTrueRecord();
}

TEST_F(Headquarters, TreasuryClosesAfterSingleErrorMessage) {
  visit("treasury");
  game.expect("goldBtn");

  push(GuildDALC::GET_TREASURY_INFO, {{ACTION_ERROR, ErrorCode::NOT_IN_A_GUILD}});

  dismiss("not currently in a guild");
  game.gone("GuildTreasuryWindow");
}

// All buildings

TEST_F(Headquarters, BuildingsWithoutLevelsCanBeUsed) {
  tellServer("spoil GuildTradingPostBook.xml <x><trading/></x>");
  tellServer("spoil GuildTreasuryBook.xml <x><treasury/></x>");

  visit("trading");
  game.click("GuildStoreRefreshButtonWrapper");
  game.click("yesBtn");
  game.expect("GuildStoreRefreshButtonWrapper", "20");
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

TEST_F(Headquarters, RejectedVisitDoesNotOpenBuildingLater) {
  game.login("veteran");
  refuseNext(game.server(), GuildDALC::GET_ALL_BUILDINGS, ErrorCode::EVENT_ERROR);
  game.click("guildBtn");
  dismiss("Something went wrong");
  refuseNext(game.server(), GuildDALC::GET_ALL_BUILDINGS, ErrorCode::EVENT_ERROR);
  game.click("portal");
  dismiss("Something went wrong");

  // A change of the guild makes the page load the buildings again.
  constexpr int announcement = 1;
  game.as("Petra").ask(GuildDALC::GUILD_OPTIONS,
                       {{GUILD_OPTION, announcement}, {GUILD_ANNOUNCEMENTS, "News"}});
  game.wait(1000);

  game.gone("RevampedGuildZonePage");
  game.click("portal");
  game.expect("RevampedGuildZonePage");
}

TEST_F(Headquarters, ChangeOfLeaderCanBeRepeatedAfterError) {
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

TEST_F(Headquarters, WindowsCloseAfterKickButNotAfterDemotion) {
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
  game.login("veteran");

  for (const auto& [building, button, window] : cases) {
    SCOPED_TRACE(window);
    tellServer("guild veteran MossyPaws 2");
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

TEST_F(Headquarters, QuestOpensItsBuilding) {
  game.login("veteran");
  pugi::xml_document quest;
  quest.load_string("<job objective='obtain' target='building' buildingID='3'/>");

  JobRef(quest.document_element()).gotoObjective();

  game.expect("GuildTreasuryWindow");
}

// The story guild

TEST_F(Headquarters, FailedVisitDoesNotAskGuestToJoinGuild) {
  tellServer("guild veteran none");
  game.login("veteran");
  refuseNext(game.server(), GuildDALC::CHECK_STORY_GUILD, ErrorCode::EVENT_ERROR);
  game.click("guildBtn");
  dismiss("Something went wrong");
  game.expect("HomePage");
  game.gone("RevampedGuildJoinWindow");

  game.click("guildBtn");

  game.until("RevampedGuildJoinWindow");
}

TEST_F(Headquarters, StoryGuildStatusIsRequestedOnlyOnceAfterEnd) {
  tellServer("guild veteran none");
  game.login("veteran");
  int answers = 0;
  const auto owner = make<Object>();
  GuildDALC::on(GuildDALCEvent::CHECK_STORY_GUILD, owner, [&] { ++answers; });

  tellServer("set veteran _storyGuildEnds " + Json(Loop::wallClock() + 900).dump());
  MenuScreen::current()->setPage(Page::PAGE_GUILD);
  game.until("RevampedGuildJoinWindow");

  EXPECT_EQ(answers, 2);  // one when the page opened, and one when the visit ended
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

// The server confirms each step, and finally the whole tutorial, while the guide is still speaking.
TEST_F(Headquarters, GuideIntroducesBuildingUntilPlayerHasReadIt) {
  constexpr int treasuryStep = 6, steps = 12;
  tellServer("copy newcomer veteran rail1/2");
  for (bool isLastStep : {false, true}) {
    SCOPED_TRACE(isLastStep ? "last step" : "first step");
    std::vector<bool> done(steps, isLastStep);
    done[treasuryStep] = false;
    tellServer("set veteran rail1/2/tut2 " + Json(done).dump());
    game.restart();
    game.login("veteran");

    tellServer("lag 1500");
    game.click("guildBtn");
    game.click("treasury");
    game.wait(7000);
    game.expect("GuildBuildingChatBubble");

    game.click(StoryGuildGuide::ANYWHERE);
    game.until("GuildTreasuryWindow");
    tellServer("lag 0");
  }
}

}  // namespace
