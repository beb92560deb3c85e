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
#include "tests/server/SharedPlayground.h"

using namespace EsConstants;
using testing::ElementsAre, testing::IsEmpty, testing::SizeIs;

namespace {

// Ids of bundles.
constexpr int FREE_BAG = 1, SILVER_CHEST = 3, TOKEN_REFILL = 14, GUILD_STONES = 22, BASKET = 31,
              WINTER = 34, SUMMER = 35, GEMS_FOR_MONEY = 43;
constexpr int STARTER_PACK = Offer::FIRST_PACK + 1;  // packs have their own ids in their data file
constexpr int ENERGY_CURRENCY = 5;                   // the id of energy as a currency

// The clock starts at TODAY. On EARLIER, the server recognises that its clock was ahead.
constexpr const char *TODAY = "2026-12-10 12:00:00", *EARLIER = "2026-10-10 12:00:00";

std::vector<int> idsOf(const std::vector<ServerObject>& items) {
  std::vector<int> ids;
  for (const ServerObject& item : items) ids.push_back(item.getInteger(ITEM_ID));
  return ids;
}

struct Market : WithSharedServer {
  Market() {
    setClock(TODAY);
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
  // Returns the error code, or 0. Checks that a rejected purchase changes nothing.
  int errorOfBuying(int bundle, int count = 1) {
    client->catchUp();
    const Json before = player().state();
    const int error = errorOf(buy(bundle, count));
    if (error) EXPECT_EQ(player().state(), before);
    return error;
  }

  // Replaces all bundles by these.
  void uploadBundles(const std::string& bundles) {
    server->data.put("BundleBook.xml", "<x>" + bundles + "</x>");
  }
  // Replaces all bundles by a silver chest that contains these elements.
  void uploadSilverChest(const std::string& elements) {
    uploadBundles("<bundle id='3'>" + elements + "</bundle>");
  }
  // Does the same for a silver chest with these items.
  void sell(const std::string& items, const std::string& cost = R"(name="Gold" qty="1")") {
    uploadSilverChest("<cost " + cost + "/><items>" + items + "</items>");
  }
  // Returns an element that limits purchases to two in each period.
  static std::string limitOfTwo(const std::string& period) {
    return "<limit " + period + "><vip level='0'><limit num='2'/></vip></limit>";
  }

  // Elements of a bundle that can be sold.
  static constexpr const char* MATERIAL_FOR_GOLD =
      "<cost name='gold' qty='1'/><items><item type='material' id='1'/></items>";
  Ref<Client> client = make<Client>(*server);
};

}  // namespace

TEST_F(Market, SellsOnlyWhatPlayerIsOffered) {
  constexpr int UNKNOWN = 77;
  tellServer("guild veteran none");

  EXPECT_EQ(errorOfBuying(UNKNOWN), ErrorCode::INVALID_BUNDLE);
  EXPECT_EQ(errorOfBuying(GEMS_FOR_MONEY), ErrorCode::INVALID_BUNDLE);
  EXPECT_EQ(errorOfBuying(STARTER_PACK), ErrorCode::INVALID_BUNDLE) << "also costs money";
  EXPECT_EQ(errorOfBuying(SUMMER), ErrorCode::INVALID_BUNDLE) << "it is December";
  EXPECT_EQ(errorOfBuying(GUILD_STONES), ErrorCode::INVALID_BUNDLE) << "only for guild members";
}

TEST_F(Market, PurchaseRequiresEnoughMoney) {
  set(CHARACTER_GOLD, 10);
  set(CHARACTER_CREDITS, 10);

  EXPECT_EQ(errorOfBuying(SILVER_CHEST), ErrorCode::INSUFFICIENT_FUNDS) << "costs diamonds";
  EXPECT_EQ(errorOfBuying(FREE_BAG, 2), ErrorCode::NOT_ENOUGH_GOLD) << "only the first is free";
}

TEST_F(Market, RejectsInvalidQuantities) {
  EXPECT_EQ(errorOfBuying(SILVER_CHEST, 0), ErrorCode::BAD_CLIENT_DATA);
  EXPECT_EQ(errorOfBuying(SILVER_CHEST, -3), ErrorCode::BAD_CLIENT_DATA);
  EXPECT_EQ(errorOfBuying(SILVER_CHEST, 2'000'000'000), ErrorCode::BAD_CLIENT_DATA);
  EXPECT_EQ(errorOfBuying(TOKEN_REFILL, 4), ErrorCode::BUNDLE_SOLDOUT) << "three a day";
}

TEST_F(Market, BundleWithUnknownItemIsNotSold) {
  sell("<item type='material' id='1'/><item type='boost' id='1'/>");  // there is no type "boost"

  EXPECT_EQ(errorOfBuying(SILVER_CHEST), ErrorCode::BUNDLE_SOLDOUT);
}

// The player has bought as many silver chests as the limit allows.
struct PurchaseLimit : Market {
  void buyAllWith(const std::string& period) {
    uploadSilverChest(limitOfTwo(period) + MATERIAL_FOR_GOLD);
    ASSERT_EQ(errorOfBuying(SILVER_CHEST, 2), 0);
  }
  bool isSoldOutAt(const std::string& time) {
    setClock(time);
    return errorOfBuying(SILVER_CHEST) == ErrorCode::BUNDLE_SOLDOUT;
  }
};

// The shop calls this limit "per day", so the server ignores how often it should be repeated.
TEST_F(PurchaseLimit, PerDayEndsAtMidnight) {
  buyAllWith("type='days' repeat='7'");

  EXPECT_TRUE(isSoldOutAt("2026-12-10 23:59:59"));
  EXPECT_FALSE(isSoldOutAt("2026-12-11 00:00:00"));
}

TEST_F(PurchaseLimit, ForSevenDaysEndsAfterOneWeek) {
  buyAllWith("type='carddays' repeat='7'");

  EXPECT_TRUE(isSoldOutAt("2026-12-16 23:59:59"));
  EXPECT_FALSE(isSoldOutAt("2026-12-17 00:00:00"));
}

TEST_F(PurchaseLimit, PerMonthEndsWithMonth) {
  buyAllWith("type='months'");

  EXPECT_TRUE(isSoldOutAt("2026-12-31 23:59:59"));
  EXPECT_FALSE(isSoldOutAt("2027-01-01 00:00:00"));
}

TEST_F(PurchaseLimit, EndsWhenClockIsSetBack) {
  for (const char* period : {"type='days'", "type='carddays' repeat='7'", "type='months'"}) {
    setClock(TODAY);
    buyAllWith(period);

    EXPECT_FALSE(isSoldOutAt(EARLIER)) << period;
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

  setClock(EARLIER);

  EXPECT_EQ(watch(), 0);
}

TEST_F(Market, FirstUnitsOfDayCanBeFree) {
  uploadSilverChest(R"(
      <limit type="freeperday"><vip level="0"><limit num="2"/></vip></limit>
      <cost name="gold" qty="100"/><items><item type="material" id="1"/></items>)");
  const int before = amount(GOLD);

  const ServerObject reply = buy(SILVER_CHEST, 5);

  EXPECT_EQ(amount(GOLD), before - (5 - 2) * 100);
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

// The data file has a limit of 2 for VIP level 0, and a limit of 0 for level 3.
TEST_F(Market, LimitOfZeroMeansLimitOfLowerVipLevel) {
  set(CHARACTER_VIP_LEVEL, 3);
  const std::string limits = R"(
      <limit type="days">
        <vip level="0"><limit num="2"/></vip>
        <vip level="3"><limit num="0"/></vip>
      </limit>)";
  uploadSilverChest(limits + MATERIAL_FOR_GOLD);

  EXPECT_EQ(errorOfBuying(SILVER_CHEST, 2), 0);
  EXPECT_EQ(errorOfBuying(SILVER_CHEST), ErrorCode::BUNDLE_SOLDOUT);
}

// The silver chest is on sale until 20:00 on TODAY.
TEST_F(Market, OfferEndsOnItsDate) {
  server->data.put("ShopBook.xml", R"(<x><item id="3" startDate="12/10/2026 09:00:00 GMT"
      endDate="12/10/2026 20:00:00 GMT"/></x>)");
  EXPECT_EQ(errorOfBuying(SILVER_CHEST), 0);

  setClock("2026-12-10 20:00:01");

  EXPECT_EQ(errorOfBuying(SILVER_CHEST), ErrorCode::INVALID_BUNDLE);
}

// Prizes

// Each silver chest contains only one of its materials. The random numbers of a player are always
// the same, so these tests always draw the same prizes.
struct Prizes : Market {
  static constexpr int CHESTS = 800;
  static constexpr int TOLERANCE = 50;  // for the number of chests with a material

  // Buys all chests, and returns how many of them contained each material.
  std::map<int, int> drawFrom(const std::string& materials) {
    uploadBundles("<bundle id='3' type='grabbag'><cost name='Gold' qty='1'/><items>" + materials +
                  "</items></bundle>");
    std::map<int, int> drawn;
    for (int id : idsOf(buy(SILVER_CHEST, CHESTS).getObjects(ITEM_LIST))) ++drawn[id];
    return drawn;
  }
};

TEST_F(Prizes, FollowTheirWeights) {
  std::map<int, int> drawn = drawFrom(R"(
      <item type="material" id="1" perc="3"/>
      <item type="material" id="2" perc="1"/>
      <item type="material" id="3"/>)");

  EXPECT_NEAR(drawn[1], CHESTS * 3 / 4, TOLERANCE);
  EXPECT_NEAR(drawn[2], CHESTS * 1 / 4, TOLERANCE);
  EXPECT_EQ(drawn[3], 0) << "it has no weight";
}

TEST_F(Prizes, WithoutWeightsAreEquallyLikely) {
  std::map<int, int> drawn =
      drawFrom(R"(<item type="material" id="1"/><item type="material" id="2"/>)");

  EXPECT_NEAR(drawn[1], CHESTS / 2, TOLERANCE);
  EXPECT_NEAR(drawn[2], CHESTS / 2, TOLERANCE);
}

struct GrabBags : Market {
  // Bags by their contents.
  enum { TWO_MATERIALS = 1, BAG_1, BAG_2, BAG_3, ITSELF, MISSING };

  GrabBags() {
    server->data.put("GrabBagBook.xml", R"(<x>
        <grabbag id="1" roll="2"><items><item type="material" id="7"/></items></grabbag>
        <grabbag id="2"><items><item type="grabbag" id="1"/></items></grabbag>
        <grabbag id="3"><items><item type="grabbag" id="2"/></items></grabbag>
        <grabbag id="4"><items><item type="grabbag" id="3"/></items></grabbag>
        <grabbag id="5"><items><item type="grabbag" id="5"/></items></grabbag></x>)");
  }
  // Buys a chest that contains only this grab bag.
  ServerObject buyBag(int id) {
    sell("<item type='grabbag' id='" + std::to_string(id) + "'/>");
    return buy(SILVER_CHEST);
  }
};

TEST_F(GrabBags, AreOpenedEvenWithinOthers) {
  for (int bag : {TWO_MATERIALS, BAG_1, BAG_2})
    EXPECT_THAT(idsOf(buyBag(bag).getObjects(ITEM_LIST)), ElementsAre(7, 7)) << bag;
}

TEST_F(GrabBags, CannotBeBoughtIfTheyCannotBeOpened) {
  const int before = amount(GOLD);

  EXPECT_EQ(errorOf(buyBag(BAG_3)), ErrorCode::BUNDLE_SOLDOUT) << "too many bags within others";
  EXPECT_EQ(errorOf(buyBag(ITSELF)), ErrorCode::BUNDLE_SOLDOUT);
  EXPECT_EQ(errorOf(buyBag(MISSING)), ErrorCode::BUNDLE_SOLDOUT);

  EXPECT_EQ(amount(GOLD), before);
}

// In this data file, bag 8 is only listed as a bundle.
TEST_F(GrabBags, CanBeDefinedAsBundles) {
  uploadBundles(R"(
      <bundle id="3"><cost name="Gold" qty="1"/><items><item type="grabbag" id="8"/></items></bundle>
      <bundle id="8" type="grabbag"><items><item type="material" id="9"/></items></bundle>)");

  EXPECT_THAT(idsOf(buy(SILVER_CHEST).getObjects(ITEM_LIST)), ElementsAre(9));
}

// The quantity counts only for items that stack.
TEST_F(Market, EquipmentIsSoldOneAtATime) {
  sell(R"(<item type="equipment" id="1" qty="5"/>)");

  const std::vector<ServerObject> items = buy(SILVER_CHEST).getObjects(ITEM_LIST);

  ASSERT_THAT(items, SizeIs(1));
  EXPECT_EQ(items[0].getInteger(ITEM_QTY), 1);
}

TEST_F(Market, SecondCopyOfPetBecomesBadges) {
  constexpr int BADGES = SHARD;  // messages and data files call them shards
  sell(R"(<item type="pet" id="21" skin="1"/>)");

  const std::vector<ServerObject> items = buy(SILVER_CHEST, 2).getObjects(ITEM_LIST);

  ASSERT_THAT(items, SizeIs(2));
  EXPECT_EQ(items[0].getInteger(ITEM_TYPE), PET);
  EXPECT_EQ(items[0].getInteger(PET_SKIN), 1);
  EXPECT_EQ(items[1].getInteger(ITEM_TYPE), BADGES);
}

// Prices

// 999 of these chests cost more gold than an int can hold. The total would wrap around to a
// negative price, which everybody could pay.
TEST_F(Market, HugeTotalPriceDoesNotOverflow) {
  constexpr int MOST = std::numeric_limits<int>::max();
  set(CHARACTER_GOLD, MOST);
  sell(R"(<item type="material" id="1"/>)", R"(name="Gold" qty="3000000")");

  EXPECT_EQ(errorOfBuying(SILVER_CHEST, 999), ErrorCode::NOT_ENOUGH_GOLD);

  EXPECT_EQ(amount(GOLD), MOST);
}

TEST_F(Market, PriceInEnergyIncludesEnergyThatIsDue) {
  set(CHARACTER_ENERGY, 0);
  sell(R"(<item type="material" id="1"/>)", R"(name="Energy" qty="20")");
  ASSERT_EQ(errorOfBuying(SILVER_CHEST), ErrorCode::INSUFFICIENT_FUNDS);

  setClock("2026-12-10 13:00:00");  // an hour later, which restores 30 energy

  EXPECT_EQ(errorOfBuying(SILVER_CHEST), 0);
  EXPECT_EQ(amount(ENERGY_CURRENCY), 30 - 20);
}

TEST_F(Market, OfferForMoneyCannotBeBoughtForGold) {
  sell(R"(<item type="pet" id="21"/>)", R"(productID="gems" name="Gold")");

  EXPECT_EQ(errorOfBuying(SILVER_CHEST), ErrorCode::INVALID_BUNDLE);
}

// Purchases for real money

struct MoneyPurchases : Market {
  // Pays on the local platform, which has no store. Returns the ids of the items received, or an
  // empty list if the server rejects the purchase.
  std::vector<int> payAndReceive(int offer) {
    set("_platform", AppInfo::PLATFORM_LOCAL);
    const int error = client->errorFor(BundleDALC::START_IAP, {{BUNDLE_ID, offer}});
    client->catchUp();
    const std::optional<Json> delivery = client->heard(BundleDALC::CHECK_WEB);
    EXPECT_EQ(delivery.has_value(), error == 0);
    if (!delivery) return {};
    return idsOf(toServerObject(*delivery).getObjects(ITEM_LIST));
  }
  // Sells a silver chest with these items for real money.
  void sellForMoney(const std::string& items) { sell(items, "productID='chest'"); }

  // Redeems a receipt from a store. Returns the ids of the items received.
  std::vector<int> redeem(const std::string& order, const std::string& product) {
    const std::string receipt = Json{{"orderId", order}, {"productId", product}}.dump();
    const std::string signature = sign(server->settings.storeKey, receipt);
    const ServerObject reply = client->ask(
        BundleDALC::VALIDATE_PURCHASE, {{PURCHASE_DATA, receipt}, {PURCHASE_SIGNATURE, signature}});
    return idsOf(reply.getObjects(ITEM_LIST));
  }
  // Replaces all starter packs by one with these items for each variant of the shop, and logs in a
  // player, who is then offered the pack.
  void offerPack(const std::string& player, const std::string& evenItems,
                 const std::string& oddItems) {
    server->data.put("StarterPackBook.xml",
                     "<x><starterPack id='7'><pools><pool id='even' productID='pack'><view>" +
                         evenItems + "</view></pool><pool id='odd' productID='pack'><view>" +
                         oddItems + "</view></pool></pools></starterPack></x>");
    client = logIn(player);
  }

  static constexpr int PACK = Offer::FIRST_PACK + 7;
};

TEST_F(MoneyPurchases, DeliverItems) {
  sellForMoney("<item type='material' id='7'/>");

  EXPECT_THAT(payAndReceive(SILVER_CHEST), ElementsAre(7));
}

TEST_F(MoneyPurchases, AreRejectedIfOfferIsUnsuitable) {
  sellForMoney("");
  EXPECT_THAT(payAndReceive(SILVER_CHEST), IsEmpty()) << "no items";

  sellForMoney("<item type='material' id='7'/><item icon='picture.png'/>");
  EXPECT_THAT(payAndReceive(SILVER_CHEST), IsEmpty()) << "only starter packs contain pictures";

  uploadSilverChest(MATERIAL_FOR_GOLD);
  EXPECT_THAT(payAndReceive(SILVER_CHEST), IsEmpty()) << "costs gold instead of money";
}

// The shop has two variants, one for players with even ids and one for all others.
TEST_F(MoneyPurchases, StarterPackHasContentsOfPlayersVariant) {
  const std::string even = "<item type='material' id='22'/>",
                    odd = "<item type='material' id='21'/>";

  offerPack("newcomer", even, odd);  // the player with the id 1
  EXPECT_THAT(payAndReceive(PACK), ElementsAre(21));

  offerPack("veteran", even, odd);  // the player with the id 2
  EXPECT_THAT(payAndReceive(PACK), ElementsAre(22));
}

TEST_F(MoneyPurchases, StarterPackIsSoldOnceButEveryReceiptIsRedeemed) {
  const std::string items = "<item type='material' id='2'/><item icon='picture.png'/>";
  offerPack("veteran", items, items);

  EXPECT_THAT(payAndReceive(PACK), ElementsAre(2)) << "the second entry is only a picture";
  EXPECT_THAT(payAndReceive(PACK), IsEmpty());
  EXPECT_THAT(redeem("order", "pack"), ElementsAre(2)) << "the player has already paid";
}

TEST_F(MoneyPurchases, StarterPackWithMisspeltItemIsNotSold) {
  const std::string items = "<item typ='material' id='1'/>";
  offerPack("veteran", items, items);

  EXPECT_THAT(payAndReceive(PACK), IsEmpty());
}

// The first pack is offered at level 5, for two days.
struct FirstStarterPack : Market {
  FirstStarterPack() { client->logIn("newcomer@local.test"); }

  void reachLevel5() {
    constexpr int POINTS = 4850;
    server->change(
        [&] { give(*server, player(), Item(CURRENCY, localserver::BATTLE_POINTS, POINTS)); });
    client->catchUp();
  }
  bool canBuy() {
    return client->ask(BundleDALC::CAN_BUY, {{BUNDLE_ID, STARTER_PACK}}).getBoolean(BUNDLE_RESULT);
  }
};

TEST_F(FirstStarterPack, OpensAtItsLevelAndExpires) {
  EXPECT_FALSE(canBuy());

  reachLevel5();
  EXPECT_TRUE(client->heard(CharacterDALC::NEW_STARTERPACK));
  EXPECT_TRUE(canBuy());

  setClock("2026-12-12 12:00:00");  // two days after TODAY
  EXPECT_FALSE(canBuy());
}

TEST_F(Market, VipBonusIsFoundByPartOfItsName) {
  set(CHARACTER_VIP_LEVEL, 1);
  server->data.put("VIPBook.xml", R"(<x><levels><level level="1"><bonuses>
      <bonus type="VIP_Battle_Gold" multiplier="0.5"/></bonuses></level></levels></x>)");

  EXPECT_EQ(vipBonus(*server, player(), "gold"), 0.5);
  EXPECT_EQ(vipBonus(*server, player(), "exp"), 0);
}

struct TradingPost : Market {
  void upload(const std::string& slots, const std::string& goods) {
    server->data.put("GuildTradingPostBook.xml",
                     "<x><trading><upgrades><upgrade level='2' resources='0'/></upgrades>"
                     "<slotSizes>" +
                         slots + "</slotSizes><slotItems>" + goods + "</slotItems></trading></x>");
  }
  // Returns the number of goods that the player can buy.
  std::size_t countGoods() {
    constexpr int TRADING_POST = 2;
    return client->ask(GuildDALC::GET_GUILD_STORE_ITEMS, {{GUILD_BUILDING_TYPE, TRADING_POST}})
        .getObjects(GUILD_STORE_ITEMS)
        .size();
  }
};

// The trading post has reached level 2, which has three slots, but no goods of its own.
TEST_F(TradingPost, FillsNewSlotsWithGoodsOfEarlierLevel) {
  upload(R"(<upgrade level="1"><slotSize size="1"/></upgrade>
            <upgrade level="2"><slotSize size="3"/></upgrade>)",
         R"(<upgrade level="1"><slotItem itemType="gem" itemID="1" gold="5"/>
                               <slotItem itemType="gem" itemID="2" gold="5"/>
                               <slotItem itemType="gem" itemID="3" gold="5"/>
                               <slotItem itemType="gem" itemID="4" gold="5"/></upgrade>)");

  EXPECT_EQ(countGoods(), 3u);
}

// The alchemist

struct Alchemist : Market {
  void setFusionDust(int count) {
    server->change([&] {
      pay(player(), {CURRENCY, FUSION_DUST, amount(FUSION_DUST)});  // all that they have
      give(*server, player(), {CURRENCY, FUSION_DUST, count});
    });
  }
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
  setFusionDust(2 * fee - 1);  // not quite enough for the second time

  EXPECT_EQ(refresh(), 0);
  EXPECT_EQ(refresh(), ErrorCode::INSUFFICIENT_REFRESH_SHOP);

  EXPECT_EQ(amount(FUSION_DUST), fee - 1);
}

TEST_F(Alchemist, RestocksAtMidnightAndWhenClockIsSetBack) {
  visit();
  for (const char* time : {"2026-12-11 00:00:00", EARLIER}) {
    setClock(time);
    EXPECT_EQ(visit().getNumber(REFRESH_STORE_EXPIRATION), nextMidnight()) << time;
  }
}

// The data file may list several fees, but only the first one counts.
TEST_F(Alchemist, ReadsSlotsAndFeeFromData) {
  server->data.put("VariableBook.xml", R"(<x><variables><fusionDustShopSlots>2</fusionDustShopSlots>
      <fusionDustRefreshCost>4,9</fusionDustRefreshCost></variables></x>)");

  const ServerObject store = visit();

  EXPECT_THAT(store.getObjects(REFRESH_STORE_ITEMS), SizeIs(2));
  EXPECT_EQ(store.getInteger(REFRESH_STORE_REFRESH_COST), 4);
}
