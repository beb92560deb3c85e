#include "localserver/game/Shop.h"

#include "localserver/game/Books.h"
#include "localserver/game/Holdings.h"
#include "model/app/AppInfo.h"
#include "model/error/ErrorCode.h"
#include "tests/server/Playground.h"

using namespace EsConstants;
using testing::SizeIs;

namespace {

constexpr int BUNDLES = 19, ALCHEMY = 24, VIDEOS = 25, DUST = 10;
constexpr int FREE_BAG = 1, SILVER_CHEST = 3, TOKEN_REFILL = 14, BASKET = 31, FEAST = 32,
              LESSON = 33, WINTER = 34, SUMMER = 35, GEMS_FOR_MONEY = 43, GUILD_STONES = 22;

struct Market : WithServer {
  Market() {
    setClock("2026-12-10 12:00:00");
    record = client->logIn("veteran@local.test");
  }

  void setClock(const std::string& time) { tellServer("clock " + time); }
  Player& player() { return *server->sessions.back()->player; }
  int gold() { return countOf(player(), CURRENCY, GOLD); }
  void set(const std::string& value) { tellServer("set veteran " + value); }
  ServerObject buy(int bundle, int count = 1) {
    return client->ask(BUNDLES, 5,
                       ServerObject().setInteger(BUNDLE_ID, bundle).setInteger(ITEM_QTY, count));
  }
  // Changes the contents and the price of the silver chest. Also gives it a limit of an unknown
  // type, which must have no effect.
  void sell(const std::string& items, const std::string& cost = R"(name="Gold" qty="1")",
            const std::string& more = "") {
    server->data.put("BundleBook.xml", R"(<x><bundle id="3"><limit type="weekly"/><cost )" + cost +
                                           "/><items>" + items + "</items></bundle>" + more +
                                           "</x>");
  }
  ServerObject alchemy(int action, ServerObject request = {}) {
    return client->ask(ALCHEMY, action, request.setInteger(REFRESH_STORE_TYPE, 1));
  }

  Ref<Client> client = make<Client>(*server);
  ServerObject record;
};

}  // namespace

TEST_F(Market, RejectedPurchaseChangesNothing) {
  set("cha7 999");
  set("cha9 499");
  tellServer("guild veteran none");
  replaceInData("BundleBook.xml", R"(type="currency" id="4" qty="1250")", R"(type="boost" id="1")");
  client->catchUp();
  const struct {
    int bundle, count, error;
  } cases[] = {
      {77, 1, ErrorCode::INVALID_BUNDLE},
      {GEMS_FOR_MONEY, 1, ErrorCode::INVALID_BUNDLE},
      {Offer::FIRST_PACK + 1, 1, ErrorCode::INVALID_BUNDLE},
      {SUMMER, 1, ErrorCode::INVALID_BUNDLE},
      {GUILD_STONES, 1, ErrorCode::INVALID_BUNDLE},
      {SILVER_CHEST, 0, ErrorCode::BAD_CLIENT_DATA},
      {SILVER_CHEST, -3, ErrorCode::BAD_CLIENT_DATA},
      {SILVER_CHEST, 2'000'000'000, ErrorCode::BAD_CLIENT_DATA},
      {SILVER_CHEST, 10, ErrorCode::INSUFFICIENT_FUNDS},
      {FREE_BAG, 2, ErrorCode::NOT_ENOUGH_GOLD},
      {TOKEN_REFILL, 4, ErrorCode::BUNDLE_SOLDOUT},
      {BASKET, 1, ErrorCode::BUNDLE_SOLDOUT},  // contains an unknown item
  };
  const Json before = player().state();
  for (const auto& each : cases) {
    EXPECT_EQ(errorOf(buy(each.bundle, each.count)), each.error) << each.bundle;
    EXPECT_EQ(player().state(), before);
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
               {LESSON, 2, "2026-12-31 23:59:59", "2027-01-01 00:00:00"},
               {BASKET, 1, "2040-01-01 00:00:00", nullptr}};
  for (const auto& each : cases) {
    setClock("2026-12-10 12:00:00");
    EXPECT_EQ(buy(each.bundle, each.limit).getInteger(BUNDLE_NUM_USED), each.limit);
    setClock(each.lastMoment);
    EXPECT_EQ(errorOf(buy(each.bundle)), ErrorCode::BUNDLE_SOLDOUT) << each.bundle;
    if (!each.renewed) continue;
    // A limit is also renewed when the clock is set back.
    for (const char* when : {each.renewed, "2026-11-01 12:00:00"}) {
      setClock(when);
      EXPECT_EQ(buy(each.bundle).getInteger(BUNDLE_NUM_USED, -1), 1) << each.bundle << ' ' << when;
    }
  }
  const auto watch = [&] {
    return errorOf(client->ask(VIDEOS, 2, ServerObject().setInteger(VIDEO_OFFER_ID, 2)));
  };
  EXPECT_EQ(watch(), 0);
  EXPECT_EQ(watch(), ErrorCode::BUNDLE_SOLDOUT);
  setClock("2026-12-10 12:00:00");
  EXPECT_EQ(watch(), 0);
}

TEST_F(Market, OnlyBagsBeyondFreeOnesCostGold) {
  set("cha63 4");  // two free bags a day
  int expected = gold() - 3 * 5000;
  const ServerObject reply = buy(FREE_BAG, 5);
  ASSERT_THAT(reply.getObjects(ITEM_LIST), SizeIs(5));
  for (const ServerObject& item : reply.getObjects(ITEM_LIST))
    if (item.getInteger(ITEM_TYPE) == CURRENCY && item.getInteger(ITEM_ID) == GOLD)
      expected += item.getInteger(ITEM_QTY);
  EXPECT_EQ(gold(), expected);
  EXPECT_EQ(reply.getInteger(CHARACTER_GOLD), expected);
}

TEST_F(Market, SeasonalOffersReturnEveryYear) {
  for (const char* date : {"2026-12-10 12:00:00", "2029-12-10 12:00:00", "2048-07-10 12:00:00"}) {
    setClock(date);
    client = logIn("veteran");  // logging in loads the data for this date
    const bool winter = std::string_view(date).substr(5, 2) == "12";
    EXPECT_EQ(errorOf(buy(WINTER)), winter ? 0 : ErrorCode::INVALID_BUNDLE) << date;
    EXPECT_EQ(errorOf(buy(SUMMER)), winter ? ErrorCode::INVALID_BUNDLE : 0) << date;
  }
}

TEST_F(Market, OfferParsingMatchesClient) {
  set("cha63 4");
  server->data.put("BundleBook.xml", R"(<x><bundle id="3"><limit type="days">
      <vip level="0"><limit num="2"/></vip><vip level="3"><limit num="0"/></vip></limit>
      <cost name="gold" qty="1"/><items><item type="equipment" id="1" qty="5"/></items></bundle></x>)");
  server->data.put("ShopBook.xml", R"(<x><item id="3" startDate="12/10/2026 09:00:00 GMT"
      endDate="12/10/2026 20:00:00 GMT"/></x>)");
  const ServerObject reply = buy(SILVER_CHEST, 2);
  ASSERT_THAT(reply.getObjects(ITEM_LIST), SizeIs(2));
  EXPECT_EQ(reply.getObjects(ITEM_LIST)[0].getInteger(ITEM_QTY), 1);
  EXPECT_EQ(errorOf(buy(SILVER_CHEST)), ErrorCode::BUNDLE_SOLDOUT);
  setClock("2026-12-10 20:00:01");
  EXPECT_EQ(errorOf(buy(SILVER_CHEST)), ErrorCode::INVALID_BUNDLE);
}

TEST_F(Market, PrizesFollowWeightsAndRepeatNoPet) {
  server->data.put("BundleBook.xml", R"(<x><bundle id="3" type="grabbag"><cost name="Gold" qty="1"/>
      <items><item type="pet" id="21" perc="3"/><item type="material" id="1" perc="1"/>
      <item type="material" id="2"/></items></bundle></x>)");
  std::map<std::pair<int, int>, int> drawn;
  const ServerObject reply = buy(SILVER_CHEST, 800);
  for (const ServerObject& item : reply.getObjects(ITEM_LIST))
    ++drawn[{item.getInteger(ITEM_TYPE), item.getInteger(ITEM_ID)}];
  EXPECT_THAT(drawn, SizeIs(3));
  EXPECT_LE((drawn[{PET, 21}]), 1);
  EXPECT_NEAR((drawn[{SHARD, 21}]), 600, 40);
  EXPECT_NEAR((drawn[{MATERIAL, 1}]), 200, 40);
}

TEST_F(Market, PrizesWithoutWeightsAreEquallyLikely) {
  server->data.put("BundleBook.xml", R"(<x><bundle id="3" type="grabbag"><cost name="Gold" qty="1"/>
      <items><item type="material" id="1"/><item type="material" id="2"/></items></bundle></x>)");
  int first = 0;
  const ServerObject reply = buy(SILVER_CHEST, 800);
  for (const ServerObject& item : reply.getObjects(ITEM_LIST))
    first += item.getInteger(ITEM_ID) == 1;
  EXPECT_NEAR(first, 400, 60);
}

TEST_F(Market, BagContentsComeFromBagOrBundleOfSameId) {
  server->data.put("GrabBagBook.xml", R"(<x>
      <grabbag id="3" roll="2"><items><item type="material" id="1"/></items></grabbag>
      <grabbag id="5"><items><item type="grabbag" id="4"/></items></grabbag>
      <grabbag id="6"><items><item type="grabbag" id="5"/></items></grabbag>
      <grabbag id="7"><items><item type="grabbag" id="6"/></items></grabbag>
      <grabbag id="8"><items><item type="grabbag" id="8"/></items></grabbag></x>)");
  const struct {
    int bag;
    std::vector<int> materials;  // empty if the chest is sold out
  } cases[] = {{3, {1, 1}}, {4, {2}}, {5, {2}}, {6, {2}}, {7, {}}, {8, {}}, {9, {}}, {10, {}}};
  for (const auto& each : cases) {
    sell(R"(<item type="grabbag" id=")" + std::to_string(each.bag) + R"("/>)",
         "name='gold' qty='1'",
         R"(<bundle id="4" type="grabbag"><items><item type="material" id="2"/></items></bundle>
            <bundle id="9"><items><item type="grabbag" id="9"/></items></bundle>)");
    const int before = gold();
    const ServerObject reply = buy(SILVER_CHEST);
    std::vector<int> came;
    if (reply.has(ITEM_LIST))
      for (const ServerObject& item : reply.getObjects(ITEM_LIST))
        came.push_back(item.getInteger(ITEM_ID));
    EXPECT_EQ(came, each.materials) << each.bag;
    EXPECT_EQ(errorOf(reply), came.empty() ? ErrorCode::BUNDLE_SOLDOUT : 0) << each.bag;
    EXPECT_EQ(gold(), before - !came.empty());
  }
}

TEST_F(Market, PriceIsPaidInFullAndCanUseRefilledEnergy) {
  const std::string goods = R"(<item type="pet" id="21" skin="1"/>)";
  set("cha7 2147483647");
  sell(goods, R"(name="Gold" qty="3000000")");
  EXPECT_EQ(errorOf(buy(SILVER_CHEST, 999)), ErrorCode::NOT_ENOUGH_GOLD);
  EXPECT_EQ(gold(), 2147483647);

  set("cha21 0");
  sell(goods, R"(name="Energy" qty="20")");
  EXPECT_EQ(errorOf(buy(SILVER_CHEST)), ErrorCode::INSUFFICIENT_FUNDS);
  setClock("2026-12-10 13:00:00");  // an hour restores 30 energy
  const ServerObject reply = buy(SILVER_CHEST);
  ASSERT_THAT(reply.getObjects(ITEM_LIST), SizeIs(1));
  EXPECT_EQ(reply.getObjects(ITEM_LIST)[0].getInteger(PET_SKIN), 1);
  EXPECT_EQ(player().state().at(CHARACTER_PETS).back().at(PET_SKIN), 1);
  EXPECT_EQ(errorOf(buy(SILVER_CHEST)), ErrorCode::INSUFFICIENT_FUNDS);

  sell(goods, R"(productID="gems" name="Gold")");  // sold for real money
  EXPECT_EQ(errorOf(buy(SILVER_CHEST)), ErrorCode::INVALID_BUNDLE);
}

TEST_F(Market, MoneyPurchaseDeliversEverythingOrIsRejected) {
  const auto pay = [&](int offer) {
    server->change([&] { player().state()["_platform"] = AppInfo::PLATFORM_LOCAL; });
    const int error = errorOf(client->ask(BUNDLES, 7, ServerObject().setInteger(BUNDLE_ID, offer)));
    client->catchUp();
    const auto goods = client->heard(BUNDLES, 6);
    EXPECT_EQ(goods.has_value(), error == 0);
    return goods ? goods->at(ITEM_LIST).size() : 0;
  };
  sell(R"(<item type="material" id="1"/>)", R"(productID="gems")");
  EXPECT_EQ(pay(SILVER_CHEST), 1);
  sell("", R"(productID="gems")");
  EXPECT_EQ(pay(SILVER_CHEST), 0);
  sell(R"(<item type="material" id="1"/><item icon="picture.png"/>)", R"(productID="gems")");
  EXPECT_EQ(pay(SILVER_CHEST), 0);
  sell(R"(<item type="material" id="1"/>)");  // sold for gold
  EXPECT_EQ(pay(SILVER_CHEST), 0);

  server->data.put("StarterPackBook.xml", R"(<x><starterPack id="7"><pools>
      <pool id="even" productID="pack"><view><item type="material" id="2"/></view></pool>
      <pool id="standard" productID="pack"><view><item type="material" id="1"/><item type="gem" id="1"/>
      <item icon="picture.png" text="And more"/></view></pool></pools></starterPack>
    <starterPack id="8"><pools><pool id="even"><view><item id="1"/></view></pool>
      <pool><view><item id="1"/></view></pool></pools></starterPack></x>)");
  int order = 0;
  for (const char* name : {"veteran", "newcomer"}) {
    client = logIn(name);
    setClock("2026-12-12 11:59:59");  // the pack is on sale for two days
    const std::size_t goods = player().id % 2 == 0 ? 1 : 2;
    EXPECT_EQ(pay(Offer::FIRST_PACK + 7), goods);
    EXPECT_EQ(pay(Offer::FIRST_PACK + 7), 0);
    EXPECT_EQ(pay(Offer::FIRST_PACK + 8), 0);
    const std::string receipt =
        Json{{"orderId", std::to_string(++order)}, {"productId", "pack"}}.dump();
    const ServerObject credit =
        client->ask(BUNDLES, 3,
                    ServerObject()
                        .setString(PURCHASE_DATA, receipt)
                        .setString(PURCHASE_SIGNATURE, sign(server->settings.storeKey, receipt)));
    EXPECT_THAT(credit.getObjects(ITEM_LIST), SizeIs(goods));
    setClock("2026-12-10 12:00:00");
  }
}

TEST_F(Market, StarterPackOpensAtItsLevelAndExpires) {
  client->logIn("newcomer@local.test");
  const auto canBuy = [&] {
    return client->ask(BUNDLES, 2, ServerObject().setInteger(BUNDLE_ID, Offer::FIRST_PACK + 1))
        .getBoolean(BUNDLE_RESULT);
  };
  EXPECT_FALSE(canBuy());
  client->messages.clear();
  server->change(
      [&] { give(*server, player(), Item(CURRENCY, localserver::BATTLE_POINTS, 6000)); });
  ASSERT_TRUE(until([&] {
    return std::ranges::any_of(
        client->messages, [](const ServerObject& message) { return message.has(STARTER_PACK_ID); });
  }));
  EXPECT_TRUE(canBuy());
  setClock("2026-12-12 12:00:00");
  EXPECT_FALSE(canBuy());
}

TEST_F(Market, GuildStoreFillsNewlyOpenedSlots) {
  constexpr int GUILDS = 11, TRADING = 2;
  server->data.put("GuildTradingPostBook.xml",
                   R"(<x><trading><upgrades><upgrade level="2"/></upgrades>
      <slotSizes><upgrade level="1"><slotSize size="1"/></upgrade>
        <upgrade level="2"><slotSize size="3"/></upgrade></slotSizes>
      <slotItems><upgrade level="1"><slotItem itemType="gem" itemID="1" gold="5"/>
        <slotItem itemType="gem" itemID="2" gold="5"/><slotItem itemType="gem" itemID="3" gold="5"/>
        <slotItem itemType="gem" itemID="4" gold="5"/></upgrade></slotItems></trading></x>)");
  const ServerObject store =
      client->ask(GUILDS, 21, ServerObject().setInteger(GUILD_BUILDING_TYPE, TRADING));
  EXPECT_THAT(store.getObjects(GUILD_STORE_ITEMS), SizeIs(3));
}

TEST_F(Market, VipBonusIsFoundByPartOfItsName) {
  set("cha63 1");
  server->data.put("VIPBook.xml", R"(<x><levels><level level="1"><bonuses>
      <bonus type="VIP_Battle_Gold" multiplier="0.5"/></bonuses></level></levels></x>)");
  EXPECT_EQ(vipBonus(*server, player(), "gold"), 0.5);
  EXPECT_EQ(vipBonus(*server, player(), "exp"), 0);
}

TEST_F(Market, AlchemistSellsOffersOnceAndRestocksForFeeOrAtMidnight) {
  const ServerObject store = alchemy(1);
  const ServerObject offer = store.getObjects(REFRESH_STORE_ITEMS)[0].getObject(REFRESH_STORE_ITEM);
  const int dust = store.getInteger(REFRESH_STORE_REFRESH_COST_ITEM);
  const int left = dust - offer.getInteger(REFRESH_STORE_ITEM_COST);
  EXPECT_EQ(alchemy(3, offer).getInteger(REFRESH_STORE_REFRESH_COST_ITEM), left);
  EXPECT_EQ(errorOf(alchemy(3, offer)), ErrorCode::BUNDLE_SOLDOUT);

  EXPECT_EQ(alchemy(2).getInteger(REFRESH_STORE_REFRESH_COST), 10);
  EXPECT_EQ(countOf(player(), CURRENCY, DUST), left - 10);
  server->change([&] { pay(player(), {CURRENCY, DUST, left - 10 - 9}, 0); });
  EXPECT_EQ(errorOf(alchemy(2)), ErrorCode::INSUFFICIENT_REFRESH_SHOP);
  // The store also restocks when the clock is set back.
  for (const char* day : {"2026-12-11 00:00:00", "2026-11-01 12:00:00"}) {
    setClock(day);
    EXPECT_EQ(alchemy(1).getNumber(REFRESH_STORE_EXPIRATION), nextMidnight()) << day;
  }

  server->data.put("VariableBook.xml", R"(<x><variables><fusionDustShopSlots>2</fusionDustShopSlots>
      <fusionDustRefreshCost>4,9</fusionDustRefreshCost></variables></x>)");
  setClock("2026-12-12 00:00:00");
  EXPECT_THAT(alchemy(1).getObjects(REFRESH_STORE_ITEMS), SizeIs(2));
  EXPECT_EQ(alchemy(1).getInteger(REFRESH_STORE_REFRESH_COST), 4);
}
