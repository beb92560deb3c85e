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

// Tests start at noon. This skips to a minute after midnight.
constexpr int SECONDS_TO_MIDNIGHT = 12 * 60 * 60 + 60;

// The player is the veteran, who leads a guild. Petra is an officer in it, and Hazel leads another.
template <class Game>
struct HeadquartersIn : Game {
  using Game::game, Game::play, Game::tellServer;

  // Lets Petra donate to a building. The server takes no more than the next level needs.
  void petraDonates(int building, int stones) {
    tellServer("give Petra currency " + std::to_string(SPIRIT_STONES) + " " +
               std::to_string(stones));
    game.as("Petra").ask(GuildDALC::UPGRADE_BUILDING, {{GUILD_BUILDING_TYPE, building},
                                                       {GUILD_BUILDING_LEVEL, levelOf(building)},
                                                       {GUILD_BUILDING_RESOURCES, stones}});
  }
  // Lets Petra donate everything that the building needs for its next level.
  void petraRaisesLevelOf(int building) {
    constexpr int moreThanNeeded = 5000;
    petraDonates(building, moreThanNeeded);
  }
  int levelOf(int building) {
    int level = 0;
    game.server().change(
        [&] { level = Patron::of(game.server(), game.account("Petra"))->levelOf(building); });
    return level;
  }

  // Moves the slider to its end in the window for donating.
  void chooseAllStones() { play({"drag Slider/slider 300 0"}); }
  // Opens the window for donating to the current building, and chooses as much as possible.
  void offerAllStones() {
    game.click("upgradeBtn");
    chooseAllStones();
  }
  bool canDonate() { return game.find("contributeBtn").mouseEnabled; }
  // From now on, the game learns only after three seconds what others have done.
  void delayNews() { tellServer("lag 3000"); }
};

// Tests in which only the guild changes.
struct SharedHeadquarters : HeadquartersIn<SharedGuildGame> {
  void visit(const std::string& building) {
    game.click("guildBtn");
    game.click(building);
  }

  // Clicks a button while the server can't list the guild's buildings.
  void clickWithoutListOfBuildings(const std::string& button) {
    refuseNext(game.server(), GuildDALC::GET_ALL_BUILDINGS, ErrorCode::EVENT_ERROR);
    game.click(button);
    dismiss("Something went wrong");
  }

  // Adds a member to the guild. Whenever the guild changes, its page requests the list again.
  void loadListOfBuildings() {
    tellServer("guild Pip Skywardens");
    game.wait(1000);
  }

  // Chooses a new leader in the open options of the guild.
  void makeLeader(const std::string& member) {
    game.click("leaderBtn");
    game.click("GuildChangeTile\"" + member + "\"/changeBtn");
    game.click("yesBtn");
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
    game.click("RevampedDialogWindow/closeBtn");
  }

  // Pays for new offers in the open store.
  void restock() {
    game.click("GuildStoreRefreshButtonWrapper");
    game.click("yesBtn");
  }

  // Gives the hall all but a few of the stones that it needs for its next level, which is the 7th.
  void letHallNeedOnly(int stones) {
    constexpr int neededForLevel7 = 5500;
    tellServer("building veteran " + std::to_string(HALL) + " " +
               std::to_string(neededForLevel7 - stones));
  }

  int ownedOnServer(int currency) {
    int count = 0;
    game.server().change([&] { count = countOf(game.account("veteran"), CURRENCY, currency); });
    return count;
  }
  std::size_t countOnServer(std::string_view list) {
    return game.account("veteran").saved().at(list).size();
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
  game.expect("slot0", "SOLD");

  player().dispatch(CharacterEvent(CharacterEvent::VIP_LEVEL));

  game.expect("slot0", "SOLD");
}

// The store offers only a pet and a piece of equipment.
struct StoreWithPet : Headquarters {
  StoreWithPet() {
    game.server().data.put("GuildTradingPostBook.xml", R"(<x><trading>
      <upgrades><upgrade level="1"/></upgrades>
      <slotSizes><upgrade level="1"><slotSize size="2"/></upgrade></slotSizes>
      <slotItems><upgrade level="1">
        <slotItem gold="5" itemType="pet" itemID="21"/>
        <slotItem gold="5" itemType="equipment" itemID="3"/></upgrade></slotItems></trading></x>)");
  }
};

TEST_F(StoreWithPet, SellsPetsAndEquipment) {
  const std::size_t pets = countOnServer(CHARACTER_PETS);
  const std::size_t equipment = countOnServer(CHARACTER_EQUIPMENT);
  visit("trading");

  buy("slot0");
  buy("slot1");

  EXPECT_EQ(countOnServer(CHARACTER_PETS), pets + 1);
  EXPECT_EQ(countOnServer(CHARACTER_EQUIPMENT), equipment + 1);
  expectHoldingsAsOnServer();
}

TEST_F(Headquarters, OfferConfirmedAfterMidnightIsNotBought) {
  visit("trading");
  game.click("slot2");
  game.click("buyBtn");

  // The player answers before the server announces the new stock.
  tellServer("clock +" + std::to_string(SECONDS_TO_MIDNIGHT));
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
  constexpr int price = 10;
  visit("trading");
  game.expect("slot0");
  const int diamonds = player().credits();

  tellServer("lag 2000");
  restock();
  game.click("RefreshShopStoreWindow/closeBtn");
  game.wait(2500);  // the server answers

  EXPECT_EQ(player().credits(), diamonds - price);
  expectHoldingsAsOnServer();
}

TEST_F(Headquarters, OpenStoreReturnsToFirstSlotAtMidnight) {
  visit("trading");
  play({"drag slot2 -300 0"});  // scrolls to the last slots
  game.gone("slot0");

  game.skip(SECONDS_TO_MIDNIGHT * 1000);

  game.expect("slot0");
}

TEST_F(Headquarters, OpenStoreHasNewStockAtMidnight) {
  visit("trading");
  buy("slot0");
  game.expect("slot0", "SOLD");

  game.skip(SECONDS_TO_MIDNIGHT * 1000);

  game.gone("\"SOLD\"");
}

// The trading post has 140 of the 600 stones that it needs for level 5. That level unlocks a slot,
// which stays empty until the next day.
TEST_F(SharedHeadquarters, OpenStoreFollowsDonationsByOthers) {
  visit("trading");
  game.expect("buildingExpText", "140 / 600");
  game.expect("slot3", "REQ Facility Level 5");

  petraDonates(TRADING, 60);
  game.expect("buildingExpText", "200 / 600");

  petraRaisesLevelOf(TRADING);
  game.expect("slot3", "EMPTY");
}

// Donations

TEST_F(Headquarters, DonationCostsOnlyWhatLevelStillNeeds) {
  letHallNeedOnly(100);
  visit("hall");
  offerAllStones();
  const int stones = ownedOnServer(SPIRIT_STONES);

  delayNews();  // so the player still offers 100 stones
  petraDonates(HALL, 70);
  game.click("contributeBtn");
  game.until("buildingIconLevelText", "LVL 7");

  EXPECT_EQ(ownedOnServer(SPIRIT_STONES), stones - (100 - 70));
  expectHoldingsAsOnServer();
}

TEST_F(Headquarters, DonationToLevelReachedByOthersIsReturned) {
  visit("hall");
  offerAllStones();
  const int stones = ownedOnServer(SPIRIT_STONES);

  delayNews();  // so the player doesn't know that Petra is faster
  petraRaisesLevelOf(HALL);
  game.click("contributeBtn");

  game.until("RevampedDialogWindow", "was faster");
  EXPECT_EQ(ownedOnServer(SPIRIT_STONES), stones);
  expectHoldingsAsOnServer();
}

// No building may have a higher level than the hall. The treasury is one level below it.
TEST_F(SharedHeadquarters, DonatingIsDisabledUntilHallIsUpgraded) {
  visit("treasury");
  offerAllStones();
  EXPECT_TRUE(canDonate());

  petraRaisesLevelOf(TREASURY);
  game.wait(100);
  EXPECT_FALSE(canDonate());

  petraRaisesLevelOf(HALL);
  game.wait(100);
  EXPECT_TRUE(canDonate());
}

TEST_F(Headquarters, StonesReceivedWhileWindowIsOpenCanBeChosen) {
  tellServer("set veteran " + std::string(CHARACTER_INVENTORY_ITEMS) + " []");  // no stones
  visit("training");
  game.click("upgradeBtn");
  game.expect("stoneDescText", "collect more");

  player().addItem(make<ItemData>(CurrencyBook::lookup(SPIRIT_STONES), 25));

  chooseAllStones();
  game.expect("stoneCountText", "25");
}

// Treasury

TEST_F(SharedHeadquarters, TreasuryPaysMoreWhenOthersRaiseItsLevel) {
  visit("treasury");
  game.expect("goldTxt", "2,000 Gold");

  petraRaisesLevelOf(TREASURY);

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

// The gold has been collected since the window opened, for example on another device.
TEST_F(Headquarters, TreasuryShowsCountdownIfGoldWasAlreadyCollected) {
  visit("treasury");
  game.expect("goldBtn");
  const std::string now = std::to_string(Loop::wallClock());
  tellServer("set veteran " + std::string(TREASURY_COLLECTED) + " " + now);

  game.click("goldBtn");

  dismiss("nothing to collect");
  game.expect("availableTxt");  // says when there will be gold again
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
  restock();
  game.expect("GuildStoreRefreshButtonWrapper", "20");  // the next refresh costs twice as much
  game.click("RefreshShopStoreWindow/closeBtn");

  game.click("treasury");
  game.expect("goldTxt");
}

// The description of the training ground's next level has four long lines.
struct LongDescription : Headquarters {
  LongDescription() {
    game.server().data.put("GuildTrainingGroundBook.xml", R"(<x><training>
      <upgrades><upgrade level="1" frame="1"/></upgrades>
      <messages><upgrade level="1">
        <message desc="More room, more tea, and more of everything else"/>
        <message desc="More room, more tea, and more of everything else"/>
        <message desc="More room, more tea, and more of everything else"/>
        <message desc="More room, more tea, and more of everything else"/>
      </upgrade></messages></training></x>)");
  }
};

TEST_F(LongDescription, EndsAbovePictureOfBuilding) {
  visit("training");
  game.click("upgradeBtn");
  game.expect("upgradeDescription");

  const TextField& description = field("upgradeDescription");
  const double endOfText = description.y() + description.textHeight();
  const DisplayObject& picture = game.find("placeholderLook");
  EXPECT_LE(endOfText, picture.y());
}

// The portal can't open while the page has no list of the buildings.
TEST_F(SharedHeadquarters, FailedClickDoesNotOpenBuildingLater) {
  clickWithoutListOfBuildings("guildBtn");
  clickWithoutListOfBuildings("portal");

  loadListOfBuildings();
  game.gone("RevampedGuildZonePage");

  game.click("portal");
  game.expect("RevampedGuildZonePage");
}

TEST_F(SharedHeadquarters, ChangeOfLeaderCanBeRepeatedAfterError) {
  visit("hall");
  game.click("optionsBtn");
  refuseNext(game.server(), GuildDALC::SWITCH_GUILD_LEADER, ErrorCode::GUILD_PERMISSIONS);
  makeLeader("Petra");
  dismiss("permissions");

  makeLeader("Petra");

  game.gone("GuildChangeTile");
  game.expectGreyed("leaderBtn");  // the player no longer leads the guild
}

TEST_F(SharedHeadquarters, QuestOpensItsBuilding) {
  pugi::xml_document quest;
  quest.load_string("<job objective='obtain' target='building' buildingID='3'/>");

  JobRef(quest.document_element()).gotoObjective();

  game.expect("GuildTreasuryWindow");
}

// The story guild

// Players without a guild can visit the story guild for three days. Then the page asks them to join
// another guild, but an error must not look as if the visit were over.
TEST_F(SharedHeadquarters, FailedVisitDoesNotAskGuestToJoinGuild) {
  tellServer("guild veteran none");
  refuseNext(game.server(), GuildDALC::CHECK_STORY_GUILD, ErrorCode::EVENT_ERROR);

  game.click("guildBtn");

  dismiss("Something went wrong");
  game.expect("HomePage");
  game.gone("RevampedGuildJoinWindow");
}

// The player's visit to the story guild is over, so the page asks them to join another guild.
TEST_F(SharedHeadquarters, PageCanBeOpenedAgainAfterError) {
  tellServer("guild veteran none");
  refuseNext(game.server(), GuildDALC::CHECK_STORY_GUILD, ErrorCode::EVENT_ERROR);
  game.click("guildBtn");
  dismiss("Something went wrong");

  game.click("guildBtn");

  game.until("RevampedGuildJoinWindow");
}

// The player has no guild, and visits the story guild for another minute.
struct StoryGuildVisit : Headquarters {
  StoryGuildVisit() {
    constexpr double minute = 60'000;
    tellServer("set staff _storyGuildEnds " + std::to_string(Loop::wallClock() + minute));
    game.login("staff");
    game.click("guildBtn");
    game.expect("joinGuildBtn");
    GuildDALC::on(GuildDALCEvent::CHECK_STORY_GUILD, listener, [this] { ++timesAsked; });
  }

  const Ref<Object> listener = make<Object>();
  int timesAsked = 0;  // how often the game has asked whether the visit is over
};

// The game's clock can be ahead of the server's, which then says that the visit isn't over yet.
TEST_F(StoryGuildVisit, AsksServerOnlyOncePerSecondAtEnd) {
  constexpr double longerThanVisit = 61'000;
  ServerPlugin::setDate(ServerPlugin::getDate() + longerThanVisit, "1.0");

  game.wait(3000);

  EXPECT_GE(timesAsked, 1);
  EXPECT_LE(timesAsked, 3);
}

TEST_F(StoryGuildVisit, LetsPlayerStayInTreasuryAfterCollecting) {
  player().setGuildPlayerData(std::make_shared<GuildPlayerData>());  // some servers send no data
  game.click("treasury");

  game.click("goldBtn");

  game.until("GuildTreasuryWindow/availableTxt");  // says when there will be gold again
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

  void continueToNextSentence() {
    game.click(ANYWHERE);
    game.wait(1000);
  }
  void listenToWelcome() {
    for (int sentence = 0; sentence < 3; ++sentence) continueToNextSentence();
    game.gone("OracleLarge");
  }
  // A pulsing object changes its brightness all the time.
  bool isPulsing(const char* building) {
    const ColorTransform before = game.find(building).color();
    game.wait(100);
    return game.find(building).color() != before;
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
  listenToWelcome();

  game.click("hall");
  game.wait(1000);
  continueToNextSentence();

  game.expect("GuildBuildingChatBubble", "Only members of a guild may open");
  EXPECT_TRUE(isPulsing("hall"));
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
