// Tests the server's rules for the buildings of a guild.

#include "localserver/game/Headquarters.h"
#include "localserver/game/Holdings.h"
#include "model/guild/GuildData.h"
#include "tests/guild/GuildServer.h"

using testing::Each;

namespace {

// Seconds. Tests start at noon.
constexpr int HALF_DAY = 12 * 60 * 60, DAY = 2 * HALF_DAY;

struct HeadquartersRules : GuildServer {
  struct Donation {
    int building, level, stones;  // the player knows the building with this level
  };

  int errorForDonating(const std::string& name, const Donation& donation) {
    return as(name).errorFor(GuildDALC::UPGRADE_BUILDING,
                             {{GUILD_BUILDING_TYPE, donation.building},
                              {GUILD_BUILDING_LEVEL, donation.level},
                              {GUILD_BUILDING_RESOURCES, donation.stones}});
  }

  // Returns the level of a building of the veteran's guild.
  int levelOf(int building) { return Patron::of(*server, who("veteran"))->levelOf(building); }

  // Sets the stones that a building of the veteran's guild has received.
  void setResources(int building, int stones) {
    tellServer("building veteran " + std::to_string(building) + " " + std::to_string(stones));
  }

  // Returns everything that the trading post offers this player today.
  Json offersTo(const std::string& name) {
    const Json store = {{GUILD_BUILDING_TYPE, TRADING}};
    return as(name).ask(GuildDALC::GET_GUILD_STORE_ITEMS, store).json().at(GUILD_STORE_ITEMS);
  }
  // Returns the offer in this slot, as the request to buy it.
  Json offerTo(const std::string& name, int slot = 0) {
    Json offer = offersTo(name).at(slot);
    offer[GUILD_BUILDING_TYPE] = TRADING;
    return offer;
  }

  int errorForBuying(const std::string& name, const Json& offer) {
    return as(name).errorFor(GuildDALC::BUY_GUILD_STORE_ITEM, offer);
  }

  // Asks for new offers in the trading post. The price rises each time, so the request says how
  // often the player thinks to have done that today.
  int errorForRestocking(const std::string& name, int timesBefore = 0) {
    return as(name).errorFor(
        GuildDALC::FORCE_REFRESH_STORE_ITEMS,
        {{GUILD_BUILDING_TYPE, TRADING}, {GUILD_STORE_REFRESH_COUNT, timesBefore}});
  }

  int diamondsOf(const std::string& name) { return countOf(who(name), CURRENCY, CREDITS); }

  // Gives a player enough to buy and donate anything.
  void enrich(const std::string& name) {
    tellServer("give " + name + " currency " + std::to_string(GOLD) + " 100000");
    tellServer("give " + name + " currency " + std::to_string(CREDITS) + " 1000");
    tellServer("give " + name + " currency " + std::to_string(SPIRIT_STONES) + " 5000");
  }

  // Lists the buildings and donates to one. Returns the error codes.
  std::vector<int> errorsInHall(const std::string& name) {
    return {as(name).errorFor(GuildDALC::GET_ALL_BUILDINGS),
            errorForDonating(name, {.building = HALL, .level = levelOf(HALL), .stones = 1})};
  }

  // Collects gold, buys an item and restocks the store. Returns the error codes.
  std::vector<int> errorsInTreasuryAndStore(const std::string& name, const Json& purchase) {
    Client& client = as(name);
    return {client.errorFor(GuildDALC::GET_TREASURY_INFO),
            client.errorFor(GuildDALC::COLLECT_TREASURY_GOLD),
            client.errorFor(GuildDALC::GET_GUILD_STORE_ITEMS, {{GUILD_BUILDING_TYPE, TRADING}}),
            errorForBuying(name, purchase), errorForRestocking(name)};
  }

  void advanceClock(int seconds) { tellServer("clock +" + std::to_string(seconds)); }

  int storyGuildStatus(const std::string& name) {
    return as(name)
        .ask(GuildDALC::CHECK_STORY_GUILD, {{GUILD_STORY_TRY_START, true}})
        .getInteger(GUILD_STORY_STATUS);
  }

  void completeFirstZone(const std::string& name) {
    tellServer("copy veteran " + name + " " + std::string(CHARACTER_ZONES));
  }

  // Lets a player without a guild visit the story guild.
  void startStoryVisit(const std::string& name) {
    enrich(name);
    completeFirstZone(name);
    ASSERT_EQ(storyGuildStatus(name), GuildStoryGuildStatus::STARTED);
  }

  // Returns 0 if the treasury pays the player.
  int errorForCollecting(const std::string& name) {
    return as(name).errorFor(GuildDALC::COLLECT_TREASURY_GOLD);
  }
};

TEST_F(HeadquartersRules, RecruitsMayUseAllBuildings) {
  enrich("Sorrel");

  EXPECT_THAT(errorsInHall("Sorrel"), Each(0));
  EXPECT_THAT(errorsInTreasuryAndStore("Sorrel", offerTo("Sorrel")), Each(0));
}

TEST_F(HeadquartersRules, FormerMembersMayNotUseAnyBuilding) {
  const Json offer = offerTo("Sorrel");

  tellServer("guild Sorrel none");

  EXPECT_THAT(errorsInHall("Sorrel"), Each(ErrorCode::NOT_IN_A_GUILD));
  EXPECT_THAT(errorsInTreasuryAndStore("Sorrel", offer), Each(ErrorCode::NOT_IN_A_GUILD));
}

TEST_F(HeadquartersRules, StoryGuildOpensAfterFirstZone) {
  EXPECT_EQ(storyGuildStatus("newcomer"), GuildStoryGuildStatus::NOT_STARTED);

  completeFirstZone("newcomer");

  EXPECT_EQ(storyGuildStatus("newcomer"), GuildStoryGuildStatus::STARTED);
}

TEST_F(HeadquartersRules, GuestsMayUseTreasuryAndStoreButNotHall) {
  startStoryVisit("newcomer");

  EXPECT_THAT(errorsInHall("newcomer"), Each(ErrorCode::NOT_IN_A_GUILD));
  EXPECT_THAT(errorsInTreasuryAndStore("newcomer", offerTo("newcomer")), Each(0));
}

TEST_F(HeadquartersRules, GuestsMustLeaveAfterThreeDays) {
  startStoryVisit("newcomer");
  const Json offer = offerTo("newcomer");

  advanceClock(3 * DAY);

  EXPECT_EQ(storyGuildStatus("newcomer"), GuildStoryGuildStatus::EXPIRED);
  EXPECT_THAT(errorsInTreasuryAndStore("newcomer", offer), Each(ErrorCode::GUILD_STORY_EXPIRED));
}

// Sorrel has enough stones to donate.
struct Donations : HeadquartersRules {
  Donations() { enrich("Sorrel"); }

  // Expects the server to reject Sorrel's donation without changing anything she has.
  void expectRejection(const Donation& donation, int error) {
    as("Sorrel");  // logs in
    const Json before = who("Sorrel").saved();
    EXPECT_EQ(errorForDonating("Sorrel", donation), error);
    EXPECT_EQ(who("Sorrel").saved(), before);
  }
};

TEST_F(Donations, AreRejectedIfInvalidOrOutdated) {
  constexpr int unknownBuilding = 99;
  const int level = levelOf(HALL);

  expectRejection({.building = HALL, .level = level, .stones = -5}, ErrorCode::BAD_CLIENT_DATA);
  expectRejection({.building = unknownBuilding, .level = level, .stones = 5},
                  ErrorCode::BAD_CLIENT_DATA);
  expectRejection({.building = HALL, .level = level - 1, .stones = 5},
                  ErrorCode::STALE_CLIENT_DATA);
}

TEST_F(Donations, CannotRaiseBuildingAboveHall) {
  constexpr int enoughForLevelOfHall = 2200;
  setResources(TRAINING, enoughForLevelOfHall);
  const int level = levelOf(TRAINING);
  ASSERT_EQ(level, levelOf(HALL));

  expectRejection({.building = TRAINING, .level = level, .stones = 5},
                  ErrorCode::GUILD_NEED_UPGRADE_HALL);
}

TEST_F(HeadquartersRules, DonatingNeedsStones) {
  ASSERT_EQ(countOf(who("Quill"), CURRENCY, SPIRIT_STONES), 0);

  EXPECT_EQ(errorForDonating("Quill", {.building = HALL, .level = levelOf(HALL), .stones = 5}),
            ErrorCode::NOT_ENOUGH_GUILD_RESOURCES);
}

// Sorrel knows an offer of the trading post, and has enough gold to buy it.
struct StorePurchases : HeadquartersRules {
  StorePurchases() {
    enrich("Sorrel");
    offer = offerTo("Sorrel");
  }

  // Expects the server to reject Sorrel's purchase without changing anything she has.
  void expectRejection(const Json& purchase, int error) {
    const Json before = who("Sorrel").saved();
    EXPECT_EQ(errorForBuying("Sorrel", purchase), error);
    EXPECT_EQ(who("Sorrel").saved(), before);
  }

  Json offer;
};

TEST_F(StorePurchases, AreRejectedIfOfferWasDifferent) {
  Json lowerPrice = offer, moreItems = offer;
  lowerPrice[BUNDLE_PRICE][ITEM_QTY] = 1;
  moreItems[ITEM_DATA][ITEM_QTY] = 99999;

  expectRejection(lowerPrice, ErrorCode::STALE_CLIENT_DATA);
  expectRejection(moreItems, ErrorCode::STALE_CLIENT_DATA);
}

TEST_F(StorePurchases, AreRejectedFromOtherPlaces) {
  Json unknownSlot = offer, treasury = offer;
  unknownSlot[GUILD_STORE_ITEM_SLOT_ID] = -1;
  treasury[GUILD_BUILDING_TYPE] = TREASURY;

  expectRejection(unknownSlot, ErrorCode::GUILD_STORE_SLOT_NOT_AVAILABLE);
  expectRejection(treasury, ErrorCode::BAD_CLIENT_DATA);
}

TEST_F(StorePurchases, CannotBeRepeated) {
  EXPECT_EQ(errorForBuying("Sorrel", offer), 0);

  expectRejection(offer, ErrorCode::GUILD_STORE_SLOT_ALREADY_PURCHASED);
}

// Sorrel has no reputation in the guild, so she can buy only the first two offers.
TEST_F(StorePurchases, NeedReputationForThirdSlot) {
  constexpr int thirdSlot = 2;
  const Json lockedOffer = offerTo("Sorrel", thirdSlot);

  expectRejection(lockedOffer, ErrorCode::GUILD_STORE_SLOT_NOT_AVAILABLE);
}

// Guild stores have no chests and no boosts, and there is no pet 999. So only pet 21 is left.
TEST_F(HeadquartersRules, StoreOffersOnlyUsableItems) {
  server->data.put("GuildTradingPostBook.xml", R"(<x><trading>
    <slotSizes><upgrade level="1"><slotSize size="9"/></upgrade></slotSizes>
    <slotItems><upgrade level="1">
      <slotItem gold="5" itemType="grabbag" itemID="3"/>
      <slotItem gold="5" itemType="boost" itemID="1"/>
      <slotItem gold="5" itemType="pet" itemID="999"/>
      <slotItem gold="5" itemType="pet" itemID="21"/></upgrade></slotItems></trading></x>)");

  const Json offers = offersTo("veteran");

  ASSERT_EQ(offers.size(), 1);
  EXPECT_EQ(offers[0].at(ITEM_DATA).at(ITEM_ID), 21);
}

// The price rises each time, so the request says how often the player thinks to have restocked.
TEST_F(HeadquartersRules, RestockingForWrongPriceCostsNothing) {
  constexpr int wrongCount = 3;
  offersTo("veteran");  // restocking is free until the player has seen the offers of the day
  const int diamonds = diamondsOf("veteran");

  EXPECT_EQ(errorForRestocking("veteran", wrongCount), ErrorCode::STALE_CLIENT_DATA);

  EXPECT_EQ(diamondsOf("veteran"), diamonds);
}

TEST_F(HeadquartersRules, EachMemberHasOwnStore) {
  enrich("Petra");
  const Json offersToVeteran = offersTo("veteran");

  EXPECT_EQ(errorForBuying("Petra", offerTo("Petra")), 0);

  EXPECT_EQ(offersTo("veteran"), offersToVeteran) << "what Petra has bought isn't sold out";
}

// The trading post restocks at midnight anyway, so players don't pay for that.
TEST_F(HeadquartersRules, FirstRestockingAfterMidnightIsFree) {
  constexpr int price = 10;
  offersTo("veteran");  // the player looks at the offers of the day before
  const int diamonds = diamondsOf("veteran");

  advanceClock(HALF_DAY);
  EXPECT_EQ(errorForRestocking("veteran"), 0);
  EXPECT_EQ(diamondsOf("veteran"), diamonds);

  EXPECT_EQ(errorForRestocking("veteran"), 0);
  EXPECT_EQ(diamondsOf("veteran"), diamonds - price);
}

struct ResidentDonations : HeadquartersRules {
  // Lets Iris donate of her own accord. Returns how many stones she has given.
  int irisDonates() {
    const int before = guild().donated(who("Iris"));
    tellServer("residents donate Iris");
    return guild().donated(who("Iris")) - before;
  }
};

TEST_F(ResidentDonations, LeaveLastLevelToPlayers) {
  EXPECT_GT(irisDonates(), 0);

  constexpr int enoughForLastLevelButOne = 15'000;
  for (int building : {HALL, TRAINING, TRADING, TREASURY})
    setResources(building, enoughForLastLevelButOne);

  EXPECT_EQ(irisDonates(), 0);
}

// The treasury has level 5 and pays 2,000 gold. Quill has only reputation 2.
TEST_F(HeadquartersRules, TreasuryPaysLessToMembersWithLittleReputation) {
  constexpr int goldForLevel2 = 750;

  const ServerObject reply = as("Quill").ask(GuildDALC::COLLECT_TREASURY_GOLD);

  EXPECT_EQ(reply.getInteger(GUILD_TREASURY_GOLD_COLLECTED), goldForLevel2);
}

TEST_F(HeadquartersRules, TreasuryPaysOncePerDayEvenAfterChangingGuild) {
  ASSERT_EQ(errorForCollecting("Quill"), 0);

  tellServer("guild Quill StormCrown");
  EXPECT_EQ(errorForCollecting("Quill"), ErrorCode::GUILD_TREASURY_CANNOT_COLLECT);

  advanceClock(HALF_DAY);  // midnight
  EXPECT_EQ(errorForCollecting("Quill"), 0);
}

TEST_F(HeadquartersRules, TreasuryPaysAgainAfterClockWasSetBack) {
  ASSERT_EQ(errorForCollecting("Quill"), 0);

  tellServer("clock 2026-11-01 12:00:00");  // almost two months earlier

  EXPECT_EQ(errorForCollecting("Quill"), 0);
}

struct GuildQuests : HeadquartersRules {
  static constexpr int DAILY_GOLD = 111;   // a daily task
  static constexpr int COLLECT_GOLD = 41;  // from the treasury
  static constexpr int BUY_ITEMS = 42;     // from the trading post

  // Returns the player's progress in a quest, or nothing if the player doesn't have it.
  std::optional<int> progress(const std::string& name, int id) {
    for (const Json& quest : who(name).saved().at(CHARACTER_JOBS_ACTIVE))
      if (quest.at(JOB_ID) == id) return quest.at(JOB_PROGRESS);
    return {};
  }

  // Completes the quests that come before those for the buildings.
  void unlockGuildQuests(const std::string& name) {
    tellServer("set " + name + " " + std::string(CHARACTER_JOBS_COMPLETE) +
               " [1,2,3,4,5,6,7,8,9,10,11,12,13,14,15]");
  }

  // Lets the player log in every day. The daily tasks change from day to day.
  bool getsTaskWithinTwelveDays(const std::string& name, int task) {
    for (int day = 0; day < 12; ++day) {
      as(name);          // logs in
      Loop::step(1100);  // the server gives out the tasks within a second
      if (progress(name, task)) return true;
      advanceClock(DAY);
    }
    return false;
  }
};

TEST_F(GuildQuests, CountOnlyActionsInTheirBuilding) {
  unlockGuildQuests("veteran");

  as("veteran").ask(GuildDALC::COLLECT_TREASURY_GOLD);

  EXPECT_EQ(progress("veteran", COLLECT_GOLD), 1) << "a quest for the treasury";
  EXPECT_EQ(progress("veteran", BUY_ITEMS), 0) << "a quest for the trading post";
}

TEST_F(GuildQuests, AreDailyTasksOnlyForMembers) {
  EXPECT_TRUE(getsTaskWithinTwelveDays("veteran", DAILY_GOLD));
  EXPECT_FALSE(getsTaskWithinTwelveDays("newcomer", DAILY_GOLD)) << "has no guild";
}

}  // namespace
