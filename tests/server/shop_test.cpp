// Buys from the shop, the alchemist and the guild's store.

#include "localserver/game/Shop.h"

#include "dalcs/BundleDALC.h"
#include "dalcs/CharacterDALC.h"
#include "dalcs/GuildDALC.h"
#include "dalcs/RefreshStoreDALC.h"
#include "dalcs/VideoOfferDALC.h"
#include "localserver/game/Books.h"
#include "localserver/game/Holdings.h"
#include "model/app/AppInfo.h"
#include "model/error/ErrorCode.h"
#include "tests/server/Playground.h"

using namespace EsConstants;
using testing::IsEmpty, testing::SizeIs;

namespace {

// Ids of bundles.
constexpr int FREE_BAG = 1, SILVER_CHEST = 3, TOKEN_REFILL = 14, GUILD_STONES = 22, BASKET = 31,
              FEAST = 32, LESSON = 33, WINTER = 34, SUMMER = 35, GEMS_FOR_MONEY = 43;

struct Market : WithServer {
  Market() {
    setClock("2026-12-10 12:00:00");
    client->logIn("veteran@local.test");
  }

  void setClock(const std::string& time) { tellServer("clock " + time); }
  Player& player() { return *server->sessions.back()->player; }
  int amount(int currency) { return countOf(player(), CURRENCY, currency); }
  // Changes a value of the player. Saves it, because a rejected request undoes everything since the
  // last save.
  void set(std::string_view key, const Json& value) {
    player().state()[key] = value;
    server->accounts.save();
  }

  // Returns the server's reply, which may be an error.
  ServerObject buy(int bundle, int count = 1) {
    return client->ask(BundleDALC::CLASS_ID, BundleDALC::BUY_ITEM.code,
                       toServerObject({{BUNDLE_ID, bundle}, {ITEM_QTY, count}}));
  }
  int errorOfBuying(int bundle, int count = 1) { return errorOf(buy(bundle, count)); }

  // Changes the contents and the price of the silver chest. Also gives it a limit of an unknown
  // type, which must have no effect.
  void sell(const std::string& items, const std::string& cost = R"(name="Gold" qty="1")",
            const std::string& otherBundles = "") {
    server->data.put("BundleBook.xml", R"(<x><bundle id="3"><limit type="weekly"/><cost )" + cost +
                                           "/><items>" + items + "</items></bundle>" +
                                           otherBundles + "</x>");
  }

  Ref<Client> client = make<Client>(*server);
};

}  // namespace

TEST_F(Market, RejectedPurchaseChangesNothing) {
  set(CHARACTER_GOLD, 999);
  set(CHARACTER_CREDITS, 499);
  tellServer("guild veteran none");
  // Put an unknown item into the basket.
  replaceInData("BundleBook.xml", R"(type="currency" id="4" qty="1250")", R"(type="boost" id="1")");
  client->catchUp();
  const Json before = player().state();

  const struct {
    const char* what;
    int bundle, count, error;
  } cases[] = {{"no such bundle", 77, 1, ErrorCode::INVALID_BUNDLE},
               {"costs real money", GEMS_FOR_MONEY, 1, ErrorCode::INVALID_BUNDLE},
               {"starter pack", Offer::FIRST_PACK + 1, 1, ErrorCode::INVALID_BUNDLE},
               {"wrong season", SUMMER, 1, ErrorCode::INVALID_BUNDLE},
               {"for guild members", GUILD_STONES, 1, ErrorCode::INVALID_BUNDLE},
               {"nothing", SILVER_CHEST, 0, ErrorCode::BAD_CLIENT_DATA},
               {"negative count", SILVER_CHEST, -3, ErrorCode::BAD_CLIENT_DATA},
               {"absurd count", SILVER_CHEST, 2'000'000'000, ErrorCode::BAD_CLIENT_DATA},
               {"too few diamonds", SILVER_CHEST, 10, ErrorCode::INSUFFICIENT_FUNDS},
               {"too little gold", FREE_BAG, 2, ErrorCode::NOT_ENOUGH_GOLD},
               {"more than the limit", TOKEN_REFILL, 4, ErrorCode::BUNDLE_SOLDOUT},
               {"unknown item", BASKET, 1, ErrorCode::BUNDLE_SOLDOUT}};
  for (const auto& each : cases) {
    EXPECT_EQ(errorOfBuying(each.bundle, each.count), each.error) << each.what;
    EXPECT_EQ(player().state(), before) << each.what;
  }
}

TEST_F(Market, PurchaseLimitLastsForItsPeriod) {
  // `repeat` has no effect on daily limits, such as the one for TOKEN_REFILL.
  replaceInData("BundleBook.xml", R"(repeat="1"><vip level="0"><limit num="3")",
                R"(repeat="7"><vip level="0"><limit num="3")");
  const struct {
    int bundle, limit;
    const char *lastMoment, *renewed;
  } cases[] = {{TOKEN_REFILL, 3, "2026-12-10 23:59:59", "2026-12-11 00:00:00"},
               {FEAST, 1, "2026-12-16 23:59:59", "2026-12-17 00:00:00"},
               {LESSON, 2, "2026-12-31 23:59:59", "2027-01-01 00:00:00"}};
  for (const auto& each : cases) {
    setClock("2026-12-10 12:00:00");
    EXPECT_EQ(buy(each.bundle, each.limit).getInteger(BUNDLE_NUM_USED), each.limit);

    setClock(each.lastMoment);
    EXPECT_EQ(errorOfBuying(each.bundle), ErrorCode::BUNDLE_SOLDOUT) << each.bundle;

    // A limit is also renewed when the clock is set back.
    for (const char* time : {each.renewed, "2026-11-01 12:00:00"}) {
      setClock(time);
      EXPECT_EQ(buy(each.bundle).getInteger(BUNDLE_NUM_USED, -1), 1) << each.bundle << ' ' << time;
    }
  }
}

TEST_F(Market, LimitWithoutPeriodLastsForever) {
  ASSERT_EQ(errorOfBuying(BASKET), 0);

  setClock("2040-01-01 00:00:00");

  EXPECT_EQ(errorOfBuying(BASKET), ErrorCode::BUNDLE_SOLDOUT);
}

TEST_F(Market, NextVideoIsAvailableWhenClockIsSetBack) {
  const auto watch = [&] {
    return client->errorFor(VideoOfferDALC::DO_VIDEO_OFFER, {{VIDEO_OFFER_ID, 2}});
  };
  ASSERT_EQ(watch(), 0);
  ASSERT_EQ(watch(), ErrorCode::BUNDLE_SOLDOUT);

  setClock("2026-11-01 12:00:00");

  EXPECT_EQ(watch(), 0);
}

TEST_F(Market, OnlyBagsBeyondFreeOnesCostGold) {
  set(CHARACTER_VIP_LEVEL, 4);  // two free bags a day
  const int before = amount(GOLD);

  const ServerObject reply = buy(FREE_BAG, 5);

  int received = 0;
  for (const ServerObject& item : reply.getObjects(ITEM_LIST))
    if (item.getInteger(ITEM_TYPE) == CURRENCY && item.getInteger(ITEM_ID) == GOLD)
      received += item.getInteger(ITEM_QTY);
  EXPECT_THAT(reply.getObjects(ITEM_LIST), SizeIs(5));
  EXPECT_EQ(amount(GOLD), before - (5 - 2) * 5000 + received);
  EXPECT_EQ(reply.getInteger(CHARACTER_GOLD), amount(GOLD));
}

TEST_F(Market, SeasonalOffersReturnEveryYear) {
  const struct {
    const char* date;
    int offered, missing;
  } cases[] = {{"2026-12-10 12:00:00", WINTER, SUMMER},
               {"2029-12-10 12:00:00", WINTER, SUMMER},
               {"2048-07-10 12:00:00", SUMMER, WINTER}};
  for (const auto& [date, offered, missing] : cases) {
    setClock(date);
    client = logIn("veteran");  // logging in loads the data for this date

    EXPECT_EQ(errorOfBuying(offered), 0) << date;
    EXPECT_EQ(errorOfBuying(missing), ErrorCode::INVALID_BUNDLE) << date;
  }
}

TEST_F(Market, LimitsAndDatesAreReadLikeClient) {
  set(CHARACTER_VIP_LEVEL, 4);
  // The limit of 0 for VIP level 3 means that the one for level 0 still applies.
  server->data.put("BundleBook.xml", R"(<x><bundle id="3"><limit type="days">
      <vip level="0"><limit num="2"/></vip><vip level="3"><limit num="0"/></vip></limit>
      <cost name="gold" qty="1"/><items><item type="equipment" id="1" qty="5"/></items></bundle></x>)");
  server->data.put("ShopBook.xml", R"(<x><item id="3" startDate="12/10/2026 09:00:00 GMT"
      endDate="12/10/2026 20:00:00 GMT"/></x>)");

  const std::vector<ServerObject> pieces = buy(SILVER_CHEST, 2).getObjects(ITEM_LIST);

  ASSERT_THAT(pieces, SizeIs(2));
  EXPECT_EQ(pieces[0].getInteger(ITEM_QTY), 1) << "equipment doesn't stack";
  EXPECT_EQ(errorOfBuying(SILVER_CHEST), ErrorCode::BUNDLE_SOLDOUT);
  setClock("2026-12-10 20:00:01");
  EXPECT_EQ(errorOfBuying(SILVER_CHEST), ErrorCode::INVALID_BUNDLE);
}

// Prizes

TEST_F(Market, PrizesFollowTheirWeights) {
  server->data.put("BundleBook.xml", R"(<x><bundle id="3" type="grabbag"><cost name="Gold" qty="1"/>
      <items><item type="pet" id="21" perc="3"/><item type="material" id="1" perc="1"/>
      <item type="material" id="2"/></items></bundle></x>)");

  std::map<int, int> drawn;  // by type
  const ServerObject reply = buy(SILVER_CHEST, 800);
  for (const ServerObject& item : reply.getObjects(ITEM_LIST)) {
    EXPECT_NE(item.getInteger(ITEM_ID), 2) << "an item without a weight is never drawn";
    ++drawn[item.getInteger(ITEM_TYPE)];
  }

  EXPECT_LE(drawn[PET], 1) << "further copies of the pet become badges";
  EXPECT_NEAR(drawn[PET] + drawn[SHARD], 800 * 3 / 4, 40);
  EXPECT_NEAR(drawn[MATERIAL], 800 * 1 / 4, 40);
}

TEST_F(Market, PrizesWithoutWeightsAreEquallyLikely) {
  server->data.put("BundleBook.xml", R"(<x><bundle id="3" type="grabbag"><cost name="Gold" qty="1"/>
      <items><item type="material" id="1"/><item type="material" id="2"/></items></bundle></x>)");

  std::map<int, int> drawn;  // by id
  const ServerObject reply = buy(SILVER_CHEST, 800);
  for (const ServerObject& item : reply.getObjects(ITEM_LIST)) ++drawn[item.getInteger(ITEM_ID)];

  EXPECT_NEAR(drawn[1], 800 / 2, 60);
}

TEST_F(Market, BagContentsComeFromBagOrBundleOfSameId) {
  server->data.put("GrabBagBook.xml", R"(<x>
      <grabbag id="3" roll="2"><items><item type="material" id="1"/></items></grabbag>
      <grabbag id="5"><items><item type="grabbag" id="4"/></items></grabbag>
      <grabbag id="6"><items><item type="grabbag" id="5"/></items></grabbag>
      <grabbag id="7"><items><item type="grabbag" id="6"/></items></grabbag>
      <grabbag id="8"><items><item type="grabbag" id="8"/></items></grabbag></x>)");
  const std::string bundles = R"(
      <bundle id="4" type="grabbag"><items><item type="material" id="2"/></items></bundle>
      <bundle id="9"><items><item type="grabbag" id="9"/></items></bundle>)";
  const struct {
    const char* what;
    int bag;
    std::vector<int> materials;  // empty if the chest is sold out
  } cases[] = {{"draws twice", 3, {1, 1}},
               {"is a bundle", 4, {2}},
               {"contains bag 4", 5, {2}},
               {"contains bag 5", 6, {2}},
               {"is nested too deep", 7, {}},
               {"contains itself", 8, {}},
               {"is a bundle that contains itself", 9, {}},
               {"doesn't exist", 10, {}}};
  for (const auto& [what, bag, materials] : cases) {
    sell("<item type='grabbag' id='" + std::to_string(bag) + "'/>", "name='gold' qty='1'", bundles);
    const int before = amount(GOLD);

    const ServerObject reply = buy(SILVER_CHEST);

    if (materials.empty()) {
      EXPECT_EQ(errorOf(reply), ErrorCode::BUNDLE_SOLDOUT) << what;
      EXPECT_EQ(amount(GOLD), before) << what;
      continue;
    }
    std::vector<int> received;
    for (const ServerObject& item : reply.getObjects(ITEM_LIST))
      received.push_back(item.getInteger(ITEM_ID));
    EXPECT_EQ(received, materials) << what;
    EXPECT_EQ(amount(GOLD), before - 1) << what;
  }
}

// Prices

TEST_F(Market, HugeTotalPriceIsNotMistakenForSmallOne) {
  constexpr int MOST = 2'147'483'647;
  set(CHARACTER_GOLD, MOST);
  sell(R"(<item type="pet" id="21"/>)", R"(name="Gold" qty="3000000")");

  EXPECT_EQ(errorOfBuying(SILVER_CHEST, 999), ErrorCode::NOT_ENOUGH_GOLD);

  EXPECT_EQ(amount(GOLD), MOST);
}

TEST_F(Market, PriceInEnergyIncludesEnergyThatIsDue) {
  set(CHARACTER_ENERGY, 0);
  sell(R"(<item type="pet" id="21" skin="1"/>)", R"(name="Energy" qty="20")");
  ASSERT_EQ(errorOfBuying(SILVER_CHEST), ErrorCode::INSUFFICIENT_FUNDS);

  setClock("2026-12-10 13:00:00");  // an hour restores 30 energy
  const std::vector<ServerObject> pets = buy(SILVER_CHEST).getObjects(ITEM_LIST);

  ASSERT_THAT(pets, SizeIs(1));
  EXPECT_EQ(pets[0].getInteger(PET_SKIN), 1);
  EXPECT_EQ(player().state().at(CHARACTER_PETS).back().at(PET_SKIN), 1);
  EXPECT_EQ(errorOfBuying(SILVER_CHEST), ErrorCode::INSUFFICIENT_FUNDS);
}

TEST_F(Market, OfferForMoneyCannotBeBoughtForGold) {
  sell(R"(<item type="pet" id="21"/>)", R"(productID="gems" name="Gold")");

  EXPECT_EQ(errorOfBuying(SILVER_CHEST), ErrorCode::INVALID_BUNDLE);
}

// Purchases for real money

struct MoneyPurchases : Market {
  // Pays on the local platform, which has no store. Returns the number of items received, or 0 if
  // the server rejects the purchase.
  std::size_t pay(int offer) {
    set("_platform", AppInfo::PLATFORM_LOCAL);
    const int error = client->errorFor(BundleDALC::START_IAP, {{BUNDLE_ID, offer}});
    client->catchUp();
    const std::optional<Json> delivery = client->heard(BundleDALC::CHECK_WEB);
    EXPECT_EQ(delivery.has_value(), error == 0);
    return delivery ? delivery->at(ITEM_LIST).size() : 0;
  }
  // Redeems a receipt from a store. Returns the number of items received.
  std::size_t redeem(const std::string& order, const std::string& product) {
    const std::string receipt = Json{{"orderId", order}, {"productId", product}}.dump();
    const std::string signature = sign(server->settings.storeKey, receipt);
    return client
        ->ask(BundleDALC::VALIDATE_PURCHASE,
              {{PURCHASE_DATA, receipt}, {PURCHASE_SIGNATURE, signature}})
        .getObjects(ITEM_LIST)
        .size();
  }
};

TEST_F(MoneyPurchases, DeliverEverythingOrAreRejected) {
  const std::string material = R"(<item type="material" id="1"/>)";

  sell(material, R"(productID="gems")");
  EXPECT_EQ(pay(SILVER_CHEST), 1);

  sell("", R"(productID="gems")");
  EXPECT_EQ(pay(SILVER_CHEST), 0);
  sell(material + R"(<item icon="picture.png"/>)", R"(productID="gems")");
  EXPECT_EQ(pay(SILVER_CHEST), 0) << "only starter packs contain pictures";
  sell(material);
  EXPECT_EQ(pay(SILVER_CHEST), 0) << "it is sold for gold";
}

TEST_F(MoneyPurchases, StarterPackHasContentsOfPlayersVariant) {
  server->data.put("StarterPackBook.xml", R"(<x><starterPack id="7"><pools>
      <pool id="even" productID="pack"><view><item type="material" id="2"/></view></pool>
      <pool id="standard" productID="pack"><view><item type="material" id="1"/><item type="gem" id="1"/>
      <item icon="picture.png" text="And more"/></view></pool></pools></starterPack>
    <starterPack id="8"><pools><pool id="even"><view><item id="1"/></view></pool>
      <pool><view><item id="1"/></view></pool></pools></starterPack></x>)");
  constexpr int PACK = Offer::FIRST_PACK + 7, MISSPELT_PACK = Offer::FIRST_PACK + 8;
  for (const std::string name : {"veteran", "newcomer"}) {
    client = logIn(name);  // offers the packs for two days
    const std::size_t items = player().id % 2 == 0 ? 1 : 2;

    EXPECT_EQ(pay(PACK), items) << name;
    EXPECT_EQ(pay(PACK), 0) << "it can be bought once";
    EXPECT_EQ(pay(MISSPELT_PACK), 0);
    EXPECT_EQ(redeem("order of " + name, "pack"), items) << "a player who has paid gets it again";
  }
}

TEST_F(Market, StarterPackOpensAtItsLevelAndExpires) {
  client->logIn("newcomer@local.test");
  const auto canBuy = [&] {
    return client->ask(BundleDALC::CAN_BUY, {{BUNDLE_ID, Offer::FIRST_PACK + 1}})
        .getBoolean(BUNDLE_RESULT);
  };
  EXPECT_FALSE(canBuy());

  server->change(
      [&] { give(*server, player(), Item(CURRENCY, localserver::BATTLE_POINTS, 6000)); });
  EXPECT_TRUE(client->heard(CharacterDALC::NEW_STARTERPACK) ||
              until([&] { return client->heard(CharacterDALC::NEW_STARTERPACK).has_value(); }));
  EXPECT_TRUE(canBuy());

  setClock("2026-12-12 12:00:00");
  EXPECT_FALSE(canBuy());
}

TEST_F(Market, VipBonusIsFoundByPartOfItsName) {
  set(CHARACTER_VIP_LEVEL, 1);
  server->data.put("VIPBook.xml", R"(<x><levels><level level="1"><bonuses>
      <bonus type="VIP_Battle_Gold" multiplier="0.5"/></bonuses></level></levels></x>)");

  EXPECT_EQ(vipBonus(*server, player(), "gold"), 0.5);
  EXPECT_EQ(vipBonus(*server, player(), "exp"), 0);
}

TEST_F(Market, GuildStoreFillsNewlyOpenedSlots) {
  constexpr int TRADING_POST = 2;
  server->data.put("GuildTradingPostBook.xml",
                   R"(<x><trading><upgrades><upgrade level="2"/></upgrades>
      <slotSizes><upgrade level="1"><slotSize size="1"/></upgrade>
        <upgrade level="2"><slotSize size="3"/></upgrade></slotSizes>
      <slotItems><upgrade level="1"><slotItem itemType="gem" itemID="1" gold="5"/>
        <slotItem itemType="gem" itemID="2" gold="5"/><slotItem itemType="gem" itemID="3" gold="5"/>
        <slotItem itemType="gem" itemID="4" gold="5"/></upgrade></slotItems></trading></x>)");

  const ServerObject store =
      client->ask(GuildDALC::GET_GUILD_STORE_ITEMS, {{GUILD_BUILDING_TYPE, TRADING_POST}});

  EXPECT_THAT(store.getObjects(GUILD_STORE_ITEMS), SizeIs(3));
}

// The alchemist

struct Alchemist : Market {
  ServerObject visit() {
    return client->ask(RefreshStoreDALC::GET_REFRESH_STORE, {{REFRESH_STORE_TYPE, 1}});
  }
  int refresh() {
    return client->errorFor(RefreshStoreDALC::DO_REFRESH_STORE_PURCHASE, {{REFRESH_STORE_TYPE, 1}});
  }
  int buy(const ServerObject& offer) {
    Json request = offer.json();
    request[REFRESH_STORE_TYPE] = 1;
    return client->errorFor(RefreshStoreDALC::DO_REFRESH_STORE_ITEM_PURCHASE, request);
  }
};

TEST_F(Alchemist, SellsEachOfferOnce) {
  const ServerObject offer =
      visit().getObjects(REFRESH_STORE_ITEMS)[0].getObject(REFRESH_STORE_ITEM);
  const int before = amount(FUSION_DUST);

  EXPECT_EQ(buy(offer), 0);
  EXPECT_EQ(buy(offer), ErrorCode::BUNDLE_SOLDOUT);

  EXPECT_EQ(amount(FUSION_DUST), before - offer.getInteger(REFRESH_STORE_ITEM_COST));
}

TEST_F(Alchemist, RestocksForFee) {
  const int fee = visit().getInteger(REFRESH_STORE_REFRESH_COST);
  server->change([&] {
    pay(player(), {CURRENCY, FUSION_DUST, amount(FUSION_DUST) - fee - (fee - 1)}, 0);
  });

  EXPECT_EQ(refresh(), 0);
  EXPECT_EQ(amount(FUSION_DUST), fee - 1);
  EXPECT_EQ(refresh(), ErrorCode::INSUFFICIENT_REFRESH_SHOP);
}

TEST_F(Alchemist, RestocksAtMidnightAndWhenClockIsSetBack) {
  visit();
  for (const char* time : {"2026-12-11 00:00:00", "2026-11-01 12:00:00"}) {
    setClock(time);
    EXPECT_EQ(visit().getNumber(REFRESH_STORE_EXPIRATION), nextMidnight()) << time;
  }
}

TEST_F(Alchemist, ReadsSlotsAndFeeFromData) {
  server->data.put("VariableBook.xml", R"(<x><variables><fusionDustShopSlots>2</fusionDustShopSlots>
      <fusionDustRefreshCost>4,9</fusionDustRefreshCost></variables></x>)");

  const ServerObject store = visit();

  EXPECT_THAT(store.getObjects(REFRESH_STORE_ITEMS), SizeIs(2));
  EXPECT_EQ(store.getInteger(REFRESH_STORE_REFRESH_COST), 4);
}
