#include "model/bundles/Bundles.h"

#include <climits>
#include <gmock/gmock.h>

#include "../Load.h"
#include "../pets/Answer.h"
#include "Project.h"
#include "dalcs/BundleDALC.h"
#include "model/app/AppInfo.h"
#include "model/bundles/BundleBook.h"
#include "model/bundles/BundleChecker.h"
#include "model/character/Character.h"
#include "model/guild/GuildData.h"
#include "model/item/MaterialBook.h"
#include "model/utility/DateRef.h"
#include "model/variable/VariableBook.h"

using namespace EsConstants;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

class Shop : public testing::Test {
 protected:
  Shop() {
    load<CurrencyBook>("CurrencyBook.xml",
                       "<x><currencies><currency id='1' name='Gold'/></currencies></x>");
    load<MaterialBook>("MaterialBook.xml", R"(<x><materials><material id="1" name="a"/>
      <material id="2" name="b"/><material id="3" name="c"/></materials></x>)");
    Project::WARNINGS.clear();
    login(2);
  }
  ~Shop() override {
    Character::setCurrent(nullptr);
    AppInfo::init({});
  }

  void login(int id) {
    player_ = make<Character>(id, "Rowan");
    Character::setCurrent(player_);
  }
  static void stock(const std::string& bundles) {
    load<BundleBook>("BundleBook.xml", ("<x>" + bundles + "</x>").c_str());
  }
  void buy(int id, int times) {
    if (!player_->bundles()) player_->setBundles(std::make_shared<Bundles>());
    player_->bundles()->addBundle({id, times, 0});
  }
  static std::vector<int> ids(const std::vector<ItemLoot>& list) {
    std::vector<int> ids;
    for (const ItemLoot& loot : list) ids.push_back(loot.itemID());
    return ids;
  }

  Ref<Character> player_;
};

TEST_F(Shop, VariantDependsOnPlayerId) {
  stock(
      R"(<bundle id="1" name="even" abtype="even"><limit/><cost productID="p" price="1"/><items/></bundle>
    <bundle id="1" name="odd" abtype="odd"><limit/><cost productID="q"/><items/></bundle>
    <bundle id="3" name="both"><limit/><cost productID="p"/><items/></bundle>
    <bundle id="4" name="gold"><limit/><cost name="GOLD" qty="5"/><items/></bundle>
    <bundle id="5" abtype="Even"><limit/><cost name="Shells"/><items/></bundle>)");
  const auto named = [](int id) {
    const Record<BundleRef> bundle = BundleBook::lookup(id);
    return bundle ? bundle->name : "none";
  };
  EXPECT_EQ(named(1), "even");
  EXPECT_EQ(named(5), "none");
  EXPECT_THAT(BundleBook::getProductIDs(), ElementsAre("p"));
  EXPECT_EQ(BundleBook::lookupProductID("p"), BundleBook::lookup(1));
  EXPECT_FALSE(BundleBook::lookupProductID(""));
  EXPECT_EQ(BundleBook::lookup(4)->costRef.currencyRef, CurrencyBook::lookup(1));
  EXPECT_EQ(BundleBook::lookup(4)->crystalType, "chest");

  for (int odd : {7, -1}) {
    login(odd);
    EXPECT_EQ(named(1), "odd");
    EXPECT_EQ(named(3), "both");
    EXPECT_FALSE(BundleBook::lookup(5)->costRef.currencyRef);
    EXPECT_THAT(BundleBook::getProductIDs(), ElementsAre("q", "p"));
  }
  Character::setCurrent(nullptr);
  EXPECT_EQ(named(1), "even");
}

TEST_F(Shop, SkipsIncompleteBundles) {
  stock(R"(<bundle id="1"><limit/><cost/></bundle><bundle id="2"><limit/><items/></bundle>
    <bundle id="3"><cost/><items/></bundle><bundle id="-4"><limit/><cost/><items/></bundle>
    <bundle id="5" type="GRABBAG"><limit type="Ever"/><cost/><items/></bundle>)");
  for (int id = 0; id < 5; ++id) EXPECT_FALSE(BundleBook::lookup(id)) << id;
  EXPECT_EQ(Project::WARNINGS.size(), 5u);
  const Record<BundleRef> bundle = BundleBook::lookup(5);
  EXPECT_EQ(bundle->type, BundleType::BUNDLE);  // bundle types are case-sensitive
  EXPECT_EQ(bundle->limitRef.limitType, BundleLimitType::EVER);
}

TEST_F(Shop, PurchaseLimitDependsOnVipLevel) {
  stock(R"(<bundle id="1"><limit type="days"><vip level="3"><limit num="8"/></vip>
      <vip level="0"><limit/></vip><vip level="1"><limit num="4"/></vip><vip level="1"><limit num="5"/></vip>
    </limit><cost/><items/></bundle>
    <bundle id="2"><limit type="ever"/><cost/><items/></bundle>)");
  const Record<BundleRef> bundle = BundleBook::lookup(1);
  const int expected[] = {0, 5, 5, 8, 8};
  for (int level = 0; level <= 4; ++level) {
    EXPECT_EQ(bundle->limitRef.getNum(level), expected[level]) << level;
  }
  player_->setVipLevel(2);
  EXPECT_EQ(bundle->calculateBuysRemaining(), 5);
  buy(1, 3);
  EXPECT_EQ(bundle->calculateBuysRemaining(), 2);
  player_->bundles()->getBundle(1)->num = 9;
  EXPECT_EQ(bundle->calculateBuysRemaining(), 0);
  player_->bundles()->getBundle(1)->num = INT_MIN;
  EXPECT_EQ(bundle->calculateBuysRemaining(), 5);
  EXPECT_EQ(BundleBook::lookup(2)->calculateBuysRemaining(), 0);
}

TEST_F(Shop, ExtraItemsRequireExactVipLevel) {
  stock(R"(<bundle id="1" itemType="2" itemID="2"><limit/><cost/><items>
      <item type="material" id="1"/><item type="material" id="9"/>
      <vip level="0"><item type="material" id="3" topPrize="true"/></vip>
      <vip level="2"><item type="material" id="3"/></vip>
      <vip level="2"><item type="material" id="2" qty="4"/><item type="material" id="3" topPrize="true"/></vip>
    </items></bundle>)");
  const Record<BundleRef> bundle = BundleBook::lookup(1);
  EXPECT_THAT(ids(bundle->getItems(0)), ElementsAre(1));
  EXPECT_THAT(ids(bundle->getItems(2)), ElementsAre(1, 2, 3));
  EXPECT_THAT(ids(bundle->getItems(4)), ElementsAre(1));
  EXPECT_THAT(ids(bundle->getTopPrizes(2)), ElementsAre(3));
  EXPECT_THAT(ids(bundle->getTopPrizes(4)), IsEmpty());
  EXPECT_EQ(bundle->getItems(2)[1].vipLevel, 2);
  EXPECT_EQ(ItemLoot::getListPercTotal(bundle->getItems(2)), 3);  // 1 for each item by default
  EXPECT_FALSE(bundle->getItemDataForDisplayItem());
  player_->setVipLevel(2);
  EXPECT_EQ(bundle->getItemDataForDisplayItem()->qty(), 4);
}

TEST_F(Shop, DisplayItemHasItsOwnQuantity) {
  stock(R"(<bundle id="1" itemType="2" itemID="1"><limit/><cost/><items>
      <item type="currency" id="1" qty="9"/><item type="material" id="1" qty="4"/></items></bundle>)");
  EXPECT_EQ(BundleBook::lookup(1)->getItemDataForDisplayItem()->qty(), 4);
}

TEST_F(Shop, ShowsOnlyWhatPlayerCanBuy) {
  stock(R"(<bundle id="1"><limit/><cost/><items/></bundle>
    <bundle id="2" guild="TRUE"><limit/><cost/><items/></bundle>
    <bundle id="3" platform="web"><limit/><cost/><items/></bundle>
    <bundle id="4" platform="mobile"><limit/><cost/><items/></bundle>
    <bundle id="5"><limit type="days"><vip level="2"><limit num="1"/></vip></limit><cost/><items/></bundle>
    <bundle id="6"><limit type="ever"><vip level="0"><limit num="2"/></vip></limit><cost/><items/></bundle>
    <bundle id="7"><limit type="days"><vip level="0"><limit num="2"/></vip></limit><cost/><items/></bundle>)");
  const auto shown = [](const DateRef& dates = DateRef()) {
    std::string ids;
    for (int id = 0; id <= 7; ++id)
      if (BundleRef::bundleCanBeShownInShop(BundleBook::lookup(id), dates))
        ids += std::to_string(id);
    return ids;
  };
  AppInfo::init({.platform = AppInfo::PLATFORM_STEAM});
  EXPECT_EQ(shown(), "13467");
  AppInfo::init({.platform = AppInfo::PLATFORM_ANDROID});
  EXPECT_EQ(shown(), "1467");
  AppInfo::init({.platform = AppInfo::PLATFORM_FACEBOOK});
  EXPECT_EQ(shown(), "1367");
  player_->setVipLevel(3);
  player_->setGuildPlayerData(std::make_shared<GuildPlayerData>());
  EXPECT_EQ(shown(), "123567");
  buy(6, 2);
  buy(7, 2);
  EXPECT_EQ(shown(), "12357");  // only permanently sold-out bundles disappear

  const double now = ServerPlugin::getDate(), hour = 3'600'000;
  EXPECT_EQ(shown(DateRef(now - hour, now + hour)), "123567");
  EXPECT_EQ(shown(DateRef(now + hour, now + 2 * hour)), "");
  EXPECT_EQ(shown(DateRef(now - 2 * hour, now - hour)), "");
  EXPECT_EQ(shown(DateRef(DateRef::NONE, now - hour)), "12357");
}

TEST_F(Shop, CountsPurchases) {
  const auto counter = [](int id, int num) {
    return ServerObject()
        .setInteger(BUNDLE_ID, id)
        .setInteger(BUNDLE_NUM_USED, num)
        .setNumber(BUNDLE_TIME, 4.6);
  };
  EXPECT_FALSE(Bundles::fromEsObject({}));
  const auto bundles =
      Bundles::fromEsObject(ServerObject().setObjects(BUNDLE_OBJ, {counter(3, 1), counter(5, 2)}));
  EXPECT_EQ(bundles->getBundle(3)->time, 5);
  bundles->addBundle({3, 9, 0});
  EXPECT_EQ(bundles->getBundle(3)->num, 1);
  bundles->updateFromEsob({});
  bundles->updateFromEsob(counter(-600, 1));
  EXPECT_FALSE(bundles->getBundle(-600));
  bundles->updateFromEsob(counter(8, 1));
  EXPECT_EQ(bundles->getBundle(8)->num, 1);
  bundles->updateFromEsob(ServerObject().setInteger(BUNDLE_ID, 5));
  EXPECT_EQ(bundles->getBundle(5)->num, 0);
}

TEST_F(Shop, OffersFreeBagAfterTutorial) {
  load<VariableBook>(
      "VariableBook.xml",
      "<x><variables><notificationBundleID>1</notificationBundleID></variables></x>");
  const auto freeBag = [](const char* limit) {
    stock(std::string("<bundle id='1'><limit type='") + limit +
          "'><vip level='0'><limit num='1'/></vip></limit><cost/><items/></bundle>");
    return BundleChecker::isFreeBagAvailable();
  };
  EXPECT_FALSE(BundleChecker::isFreeBagAvailable());
  const auto enter = [this](const ServerObject& answer) {
    player_ = Character::fromEsObject(answer);
    Character::setCurrent(player_);
  };
  enter(loginAnswer());
  EXPECT_TRUE(freeBag("freeperday"));
  EXPECT_FALSE(freeBag("days"));
  buy(1, 1);
  EXPECT_FALSE(freeBag("freeperday"));

  enter(loginAnswer().setObjects(TUTORIAL_ALL_RAILS,
                                 {ServerObject()
                                      .setInteger(RAIL_ID, 2)
                                      .setBoolean(TUTORIAL_IS_COMPLETED, false)
                                      .setBooleans(TUTORIAL_STEPS_COMPLETED, {false, false})}));
  EXPECT_FALSE(freeBag("freeperday"));
}

TEST_F(Shop, CountsDownToNextFreeBag) {
  constexpr double day = 86'400'000, today = 20'000;
  stock("<bundle id='1'><limit type='freeperday' repeat='4'/><cost/><items/></bundle>");
  ServerPlugin::setDate(today * day + 9, "1.0");
  buy(1, 1);
  // The day on which the player took the first bag (0 if unknown), and the number of days left.
  for (const auto& [taken, left] : {std::pair(0.0, 4),
                                    {today, 4},
                                    {today - 1, 3},
                                    {today - 3, 1},
                                    {today - 9, 1},
                                    {today + 5, 4}}) {
    player_->bundles()->getBundle(1)->time = taken * day;
    EXPECT_EQ(BundleBook::lookup(1)->nextFreeDate(), (today + left) * day) << taken;
  }
}

std::vector<int> requests;

TEST_F(Shop, UsesCountersFromServer) {
  const auto before = std::exchange(DataAccess::transport, [](const ServerObject& request) {
    requests.push_back(request.getInteger(ACTION_TYPE));
  });
  requests.clear();
  int updates = 0;
  const Ref<Dispatcher> listener = make<Dispatcher>();
  BundleChecker::internalDispatcher().on(event::change, listener.get(), [&] { ++updates; });
  const auto answer = [](ServerObject message) {
    BundleDALC::parse(message.setInteger(ACTION_TYPE, BundleDALC::UPDATE_BUNDLES.code));
  };
  const ServerObject one =
      ServerObject().setObjects(BUNDLE_OBJ, {ServerObject()
                                                 .setInteger(BUNDLE_ID, 1)
                                                 .setInteger(BUNDLE_NUM_USED, 1)
                                                 .setNumber(BUNDLE_TIME, 0)});

  ServerPlugin::setDate(86'400'000.0 * 20'000 + 4900, "1.0");
  BundleChecker::createInternalTimer();
  BundleChecker::createInternalTimer();
  ServerPlugin::globalTimer().dispatch(event::timer);
  EXPECT_THAT(requests, testing::IsEmpty());
  ServerPlugin::setDate(86'400'000.0 * 20'000 + 5100, "1.0");
  ServerPlugin::globalTimer().dispatch(event::timer);
  EXPECT_THAT(requests, ElementsAre(BundleDALC::UPDATE_BUNDLES.code));

  answer(one);
  EXPECT_EQ(player_->bundles()->getBundle(1)->num, 1);
  player_->bundles()->setIapData({{"gems", "Gems", "4,99 €"}});
  answer(one);
  EXPECT_EQ(updates, 2);
  EXPECT_EQ(player_->bundles()->getIAPData("gems")->price, "4,99 €");

  // An error must not reset the counters.
  answer(ServerObject(one).setInteger(ACTION_ERROR, 1));
  answer({});
  EXPECT_EQ(updates, 2);
  EXPECT_EQ(player_->bundles()->getBundle(1)->num, 1);
  DataAccess::transport = before;
}

}  // namespace
