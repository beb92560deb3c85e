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
  static Json donation(int building, int level, int stones) {
    return {{GUILD_BUILDING_TYPE, building},
            {GUILD_BUILDING_LEVEL, level},
            {GUILD_BUILDING_RESOURCES, stones}};
  }

  // Returns what the trading post offers this player in a slot, as the request to buy it.
  Json offerTo(const std::string& name, int slot = 0) {
    const Json store = {{GUILD_BUILDING_TYPE, TRADING}};
    const ServerObject stock = as(name).ask(GuildDALC::GET_GUILD_STORE_ITEMS, store);
    Json offer = stock.json().at(GUILD_STORE_ITEMS).at(slot);
    offer.update(store);
    return offer;
  }

  // Gives a player enough to buy and donate anything.
  void enrich(const std::string& name) {
    tellServer("give " + name + " currency " + std::to_string(GOLD) + " 100000");
    tellServer("give " + name + " currency " + std::to_string(CREDITS) + " 1000");
    tellServer("give " + name + " currency " + std::to_string(SPIRIT_STONES) + " 5000");
  }

  // Lists the buildings and donates to one. Returns the error codes.
  std::vector<int> errorsInHall(const std::string& name) {
    Client& client = as(name);
    return {client.errorFor(GuildDALC::GET_ALL_BUILDINGS),
            client.errorFor(GuildDALC::UPGRADE_BUILDING, donation(HALL, 6, 1))};
  }

  // Collects gold, buys an item and restocks the store. Returns the error codes.
  std::vector<int> errorsInTreasuryAndStore(const std::string& name, const Json& purchase) {
    const Json store = {{GUILD_BUILDING_TYPE, TRADING}, {GUILD_STORE_REFRESH_COUNT, 0}};
    Client& client = as(name);
    return {client.errorFor(GuildDALC::GET_TREASURY_INFO),
            client.errorFor(GuildDALC::COLLECT_TREASURY_GOLD),
            client.errorFor(GuildDALC::GET_GUILD_STORE_ITEMS, store),
            client.errorFor(GuildDALC::BUY_GUILD_STORE_ITEM, purchase),
            client.errorFor(GuildDALC::FORCE_REFRESH_STORE_ITEMS, store)};
  }

  void advanceClock(int seconds) { tellServer("clock +" + std::to_string(seconds)); }

  int storyGuildStatus(const std::string& name) {
    return as(name)
        .ask(GuildDALC::CHECK_STORY_GUILD, {{GUILD_STORY_TRY_START, true}})
        .getInteger(GUILD_STORY_STATUS);
  }

  // Lets a player without a guild visit the story guild.
  void startStoryVisit(const std::string& name) {
    enrich(name);
    tellServer("copy veteran " + name + " " + std::string(CHARACTER_ZONES));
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
  EXPECT_EQ(errorForCollecting("newcomer"), ErrorCode::NOT_IN_A_GUILD);

  tellServer("copy veteran newcomer " + std::string(CHARACTER_ZONES));  // completes the zone

  EXPECT_EQ(storyGuildStatus("newcomer"), GuildStoryGuildStatus::STARTED);
  EXPECT_EQ(errorForCollecting("newcomer"), 0);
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

TEST_F(HeadquartersRules, RejectedDonationsCostNothing) {
  enrich("Sorrel");
  constexpr int level = 6;                // of the hall
  tellServer("building veteran 1 2200");  // raises the training ground to the same level
  const struct {
    const char *what, *member;
    Json request;
    int error;
  } cases[] = {
      {"a negative amount", "Sorrel", donation(HALL, level, -5), ErrorCode::BAD_CLIENT_DATA},
      {"an unknown building", "Sorrel", donation(BUILDINGS, 1, 5), ErrorCode::BAD_CLIENT_DATA},
      {"an outdated level", "Sorrel", donation(HALL, level - 1, 5), ErrorCode::STALE_CLIENT_DATA},
      {"a level above the hall", "Sorrel", donation(TRAINING, level, 5),
       ErrorCode::GUILD_NEED_UPGRADE_HALL},
      {"stones that he doesn't have", "Quill", donation(HALL, level, 5),
       ErrorCode::NOT_ENOUGH_GUILD_RESOURCES},
  };

  for (const auto& [what, member, request, error] : cases) {
    Client& client = as(member);
    const Json before = who(member).saved();
    EXPECT_EQ(client.errorFor(GuildDALC::UPGRADE_BUILDING, request), error) << what;
    EXPECT_EQ(who(member).saved(), before) << what;
  }
}

TEST_F(HeadquartersRules, RejectedPurchasesCostNothing) {
  enrich("Sorrel");
  const Json offer = offerTo("Sorrel");
  Json wrongSlot = offer, lowPrice = offer, largeQuantity = offer, wrongBuilding = offer;
  wrongSlot[GUILD_STORE_ITEM_SLOT_ID] = -1;
  lowPrice[BUNDLE_PRICE][ITEM_QTY] = 1;
  largeQuantity[ITEM_DATA][ITEM_QTY] = 99999;
  wrongBuilding[GUILD_BUILDING_TYPE] = TREASURY;
  // The price rises with each refresh, so the request says how many the player knows of.
  constexpr int wrongCount = -1;
  const Json restocking = {{GUILD_BUILDING_TYPE, TRADING}, {GUILD_STORE_REFRESH_COUNT, wrongCount}};

  const DALCAction buy = GuildDALC::BUY_GUILD_STORE_ITEM;
  const struct {
    const char* what;
    DALCAction action;
    Json request;
    int error;
  } cases[] = {
      {"slot for a higher reputation", buy, offerTo("Sorrel", 2),
       ErrorCode::GUILD_STORE_SLOT_NOT_AVAILABLE},
      {"unknown slot", buy, wrongSlot, ErrorCode::GUILD_STORE_SLOT_NOT_AVAILABLE},
      {"changed price", buy, lowPrice, ErrorCode::STALE_CLIENT_DATA},
      {"changed quantity", buy, largeQuantity, ErrorCode::STALE_CLIENT_DATA},
      {"building that sells nothing", buy, wrongBuilding, ErrorCode::BAD_CLIENT_DATA},
      {"outdated price of restocking", GuildDALC::FORCE_REFRESH_STORE_ITEMS, restocking,
       ErrorCode::STALE_CLIENT_DATA},
  };
  Client& sorrel = as("Sorrel");
  const Json before = who("Sorrel").saved();

  for (const auto& [what, action, request, error] : cases)
    EXPECT_EQ(sorrel.errorFor(action, request), error) << what;

  EXPECT_EQ(who("Sorrel").saved(), before);
}

TEST_F(HeadquartersRules, EachMemberHasOwnStore) {
  enrich("Petra");
  const Json offerToVeteran = offerTo("veteran");

  as("Petra").ask(GuildDALC::BUY_GUILD_STORE_ITEM, offerTo("Petra"));
  as("Petra").ask(GuildDALC::FORCE_REFRESH_STORE_ITEMS,
                  {{GUILD_BUILDING_TYPE, TRADING}, {GUILD_STORE_REFRESH_COUNT, 0}});

  EXPECT_EQ(offerTo("veteran"), offerToVeteran);
}

// The store has just restocked at midnight, but the player's window still shows the old stock. So
// the request brings the player nothing that isn't already there.
TEST_F(HeadquartersRules, RestockingIsFreeIfPlayerHasNotSeenStockOfNewDay) {
  const Json store = {{GUILD_BUILDING_TYPE, TRADING}};
  as("veteran").ask(GuildDALC::GET_GUILD_STORE_ITEMS, store);
  const int diamonds = countOf(who("veteran"), CURRENCY, CREDITS);

  advanceClock(HALF_DAY);
  constexpr int earlierRefreshes = 0;
  as("veteran").ask(
      GuildDALC::FORCE_REFRESH_STORE_ITEMS,
      {{GUILD_BUILDING_TYPE, TRADING}, {GUILD_STORE_REFRESH_COUNT, earlierRefreshes}});

  EXPECT_EQ(countOf(who("veteran"), CURRENCY, CREDITS), diamonds);
}

TEST_F(HeadquartersRules, ResidentsDonateToBuildings) {
  const int before = guild().donated(who("Iris"));

  tellServer("residents donate Iris");

  EXPECT_GT(guild().donated(who("Iris")), before);
}

TEST_F(HeadquartersRules, ResidentsLeaveLastLevelToPlayers) {
  constexpr int stonesForLastLevelButOne = 15'000;
  for (int building = HALL; building < BUILDINGS; ++building)
    tellServer("building veteran " + std::to_string(building) + " " +
               std::to_string(stonesForLastLevelButOne));
  const int before = guild().donated(who("Iris"));

  tellServer("residents donate Iris");

  EXPECT_EQ(guild().donated(who("Iris")), before);
}

TEST_F(HeadquartersRules, TreasuryPaysByLowerOfLevelAndReputation) {
  // The treasury has level 5, but Quill only reputation 2.
  const ServerObject reply = as("Quill").ask(GuildDALC::COLLECT_TREASURY_GOLD);

  EXPECT_EQ(reply.getInteger(GUILD_TREASURY_GOLD_COLLECTED), 750);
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
  static constexpr int NOT_GIVEN = -1;

  int progress(const std::string& name, int id) {
    for (const Json& quest : who(name).saved().at(CHARACTER_JOBS_ACTIVE))
      if (quest.at(JOB_ID) == id) return quest.at(JOB_PROGRESS);
    return NOT_GIVEN;
  }
};

TEST_F(GuildQuests, CountOnlyActionsInTheirBuilding) {
  tellServer("set veteran " + std::string(CHARACTER_JOBS_COMPLETE) +
             " [1,2,3,4,5,6,7,8,9,10,11,12,13,14,15]");  // unlocks both quests

  as("veteran").ask(GuildDALC::COLLECT_TREASURY_GOLD);

  EXPECT_EQ(progress("veteran", COLLECT_GOLD), 1);
  EXPECT_EQ(progress("veteran", BUY_ITEMS), 0);
}

// The selection of daily tasks rotates from day to day, so this one appears only on some days.
TEST_F(GuildQuests, AreDailyTasksOnlyForMembers) {
  int daysForMember = 0, daysForOutsider = 0;
  for (int day = 0; day < 12; ++day) {
    as("veteran");
    as("newcomer");
    Loop::step(1100);  // the server gives out the tasks within a second
    if (progress("veteran", DAILY_GOLD) != NOT_GIVEN) ++daysForMember;
    if (progress("newcomer", DAILY_GOLD) != NOT_GIVEN) ++daysForOutsider;
    advanceClock(DAY);
  }

  EXPECT_GT(daysForMember, 0);
  EXPECT_EQ(daysForOutsider, 0);
}

}  // namespace
