#include <gmock/gmock.h>

#include "../Load.h"
#include "Project.h"
#include "es/EsConstants.h"
#include "model/app/AppInfo.h"
#include "model/bundles/BundleBook.h"
#include "model/character/Character.h"
#include "model/item/MaterialBook.h"
#include "model/pet/PetBook.h"
#include "model/pet/PetData.h"
#include "model/rarity/RarityBook.h"
#include "model/shop/ShopBook.h"
#include "model/starLevel/StarLevelBook.h"
#include "model/starterPack/StarterPackBook.h"
#include "model/starterPack/StarterPacks.h"
#include "model/supersonic/VideoOfferBook.h"
#include "model/supersonic/VideoOffers.h"
#include "model/vip/VIPBook.h"
#include "plugins/ServerPlugin.h"
#include "utility/Dates.h"

using namespace EsConstants;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class Offers : public testing::Test {
 protected:
  ~Offers() override {
    AppInfo::init({});
    Character::setCurrent(nullptr);
  }
  void login(int id) {
    player_ = make<Character>(id, "Rowan");
    Character::setCurrent(player_);
  }

  Ref<Character> player_;
};

TEST_F(Offers, TabsDependOnPlatform) {
  constexpr const char* book = R"(<x><tabs>
    <tab name="RUBIES" platforms="android,ios"><items><item id="1"/></items></tab>
    <tab name="rubies" platforms="android, ios"><items><item id="2"/></items></tab>
    <tab><items><item id="3"/><item id="4" startDate="soon" endDate="2030-01-01 00:00:00"/>
      <item id="5" startDate="2020-01-01 00:00:00" endDate="then"/><item id="6" endDate="then"/></items></tab>
    <tab name="cakes"/></tabs>
    <marketing><banner><image src="a.png"/><item id="4"/></banner>
      <banner startDate="2020-01-01T00:00:00Z"><image src="b.png" srcKong="k.png"/><item id="3"/></banner>
    </marketing></x>)";
  const auto tabs = [&](int platform) {
    AppInfo::init({.platform = platform});
    load<ShopBook>("ShopBook.xml", book);
    std::string first;
    for (int id = 0; id < ShopBook::size(); ++id) {
      const Record<ShopTabRef> tab = ShopBook::lookup(id);
      EXPECT_EQ(tab->id(), id);
      first += tab->items().empty() ? "-" : std::to_string(tab->items()[0].bundleID);
    }
    return first;
  };
  EXPECT_EQ(tabs(AppInfo::PLATFORM_ANDROID), "123-");
  EXPECT_EQ(tabs(AppInfo::PLATFORM_IOS), "13-");
  EXPECT_EQ(ShopBook::lookup(0)->tabType(), ShopType::RUBIES);
  EXPECT_EQ(ShopBook::lookup(2)->tabType(), ShopType::SPECIALS);
  EXPECT_EQ(ShopBook::getBundleTab(4), 1);
  EXPECT_EQ(ShopBook::getBundleTab(9), 0);
  EXPECT_FALSE(ShopBook::lookup(3));

  // An item is hidden if only one of its two dates is readable.
  const auto bundle = std::make_shared<const BundleRef>();
  std::string shown;
  for (const ShopItemRef& item : ShopBook::lookup(1)->items())
    if (BundleRef::bundleCanBeShownInShop(bundle, item)) shown += std::to_string(item.bundleID);
  EXPECT_EQ(shown, "36");

  const std::vector<SalesBannerRef>& banners = ShopBook::banners();
  EXPECT_EQ(banners[1].sortID, 1);
  EXPECT_EQ(banners[1].bundleID, 3);
  EXPECT_EQ(banners[1].startDate(), Util::parseDate("2020-01-01T00:00:00Z"));
  EXPECT_EQ(banners[1].imageURL(), "zembo_assets/images/shop/banners/b.png");
  AppInfo::init({.platform = AppInfo::PLATFORM_KONGREGATE});
  EXPECT_EQ(banners[0].imageURL(), "zembo_assets/images/shop/banners/a.png");
  EXPECT_EQ(banners[1].imageURL(), "zembo_assets/images/shop/banners/k.png");
}

class Packs : public Offers {
 protected:
  Packs() {
    load<RarityBook>("RarityBook.xml", "<x><raritys><rarity link='rare'/></raritys></x>");
    load<StarterPackBook>("StarterPackBook.xml", R"(<x>
      <starterPack id="1" name="Both" rarity="RARE"><pools>
        <pool id="even" productID="e" price="4.99" scratchPrice="20" valueMultiplier="2.5"/>
        <pool id="Even" productID="o" kongPrice="49"><view>
          <item type="Pet" id="3" iconOffset="4,-5"/><item type="cake" text="Yum" iconScale="2"/></view></pool>
      </pools></starterPack>
      <starterPack id="2" name="Even"><pools><pool id="even"/></pools></starterPack></x>)");
  }
  static StarterPackData offer(int id, double endTime) {
    return StarterPackData::fromEsObject(ServerObject()
                                             .setInteger(STARTER_PACK_ID, id)
                                             .setInteger(STARTER_PACK_STATUS, 0)
                                             .setNumber(STARTER_PACK_ENDTIME, endTime));
  }
};

TEST_F(Packs, PoolDependsOnPlayerId) {
  const Record<StarterPackRef> pack = StarterPackBook::lookup(1);
  EXPECT_EQ(pack->itemType(), ItemRef::ITEM_TYPE_STARTERPACK);
  EXPECT_EQ(pack->rarityRef(), RarityBook::lookup("rare"));
  login(4);
  EXPECT_EQ(pack->starterPack()->scratchPrice, 20);
  EXPECT_EQ(BundleRef::createFromStarterPack(*pack).costRef.productID, "e");
  login(5);
  const StarterPackPoolRef& pool = *pack->starterPack();
  EXPECT_EQ(pool.scratchPrice, 99.99);
  EXPECT_EQ(pool.valueMultiplier, 6);
  EXPECT_EQ(pool.items[0].type, ItemRef::ITEM_TYPE_PET);
  EXPECT_EQ(pool.items[0].iconOffset, (Point{4, -5}));
  EXPECT_EQ(pool.items[0].iconScale, 1);
  EXPECT_EQ(pool.items[1].text, "Yum");

  const BundleRef bundle = BundleRef::createFromStarterPack(*pack);
  EXPECT_EQ(bundle.id, 9001);
  EXPECT_TRUE(bundle.costRef.isMoney);
  EXPECT_EQ(bundle.costRef.productID, "o");
  EXPECT_FALSE(bundle.limitRef.removableLimit());

  // Pack 2 must not return the pool of pack 1.
  EXPECT_FALSE(StarterPackBook::lookup(2)->starterPack());
}

TEST_F(Packs, AreOfferedUntilTheyExpire) {
  login(5);
  const double now = ServerPlugin::getDate() / 1000;
  StarterPacks packs;
  EXPECT_FALSE(packs.getNewestData());
  packs.addPack(offer(9, now - 5));
  packs.addPack(offer(1, now + 100), true);
  packs.addPack(offer(1, now + 500), true);
  packs.addPack(offer(7, now + 100), true);
  EXPECT_EQ(packs.getNewestData()->id, 1);
  EXPECT_EQ(packs.getNewestStarterPackRef(), StarterPackBook::lookup(1));
  EXPECT_EQ(packs.getNewPack()->id, 1);
  EXPECT_EQ(packs.getNewPack()->id, 7);
  EXPECT_FALSE(packs.getNewPack());

  packs.addPack(offer(0, now + 1));
  packs.updateFromEsob(ServerObject().setInteger(STARTER_PACK_ID, 0));  // 0 means no pack
  EXPECT_EQ(packs.getPack(0)->status, StarterPackData::PACK_OPEN);
  packs.updateFromEsob(ServerObject().setInteger(STARTER_PACK_ID, 1));
  EXPECT_EQ(packs.getPack(1)->status, StarterPackData::PACK_REDEEMED);
  EXPECT_EQ(packs.getNewestData()->id, 7);
  EXPECT_FALSE(packs.getNewestStarterPackRef());  // pack 7 isn't in the catalogue
  packs.addPack(offer(2, now + 900));
  EXPECT_FALSE(packs.getNewestStarterPackRef());  // pack 2 is only for players with even ids
  packs.updatePacks();
  EXPECT_EQ(packs.getPack(9)->status, StarterPackData::PACK_CLOSED);
  EXPECT_EQ(packs.getPack(7)->status, StarterPackData::PACK_OPEN);
}

TEST_F(Offers, VideoOffersWaitPerGroup) {
  load<VideoOfferBook>("VideoOfferBook.xml", R"(<x><group id="a"><offer id="1" bundleID="11"/>
    <offer id="2" bundleID="12"/></group><group id="b"><offer id="3" bundleID="12"/></group></x>)");
  EXPECT_EQ(VideoOfferBook::lookupByBundleID(12)->id(), 2);
  EXPECT_EQ(VideoOfferBook::lookupByID(3)->groupID(), "b");
  EXPECT_FALSE(VideoOfferBook::lookupByID(4));

  const double now = ServerPlugin::getDate();
  VideoOffers offers;
  offers.setVideoData({1, now - 1000});
  offers.setVideoData({2, now - 1000});
  offers.setVideoData({3, now + 60'000});
  EXPECT_THAT(offers.getCurrentVideoDataForGroup("a"), IsEmpty());
  offers.setVideoData({2, now + 60'000});
  ASSERT_EQ(offers.getCurrentVideoDataForGroup("a").size(), 1u);
  EXPECT_EQ(offers.getCurrentVideoDataForGroup("a")[0].offerID, 2);
}

TEST(VIPLevels, MayHaveGaps) {
  load<VIPBook>("VIPBook.xml", R"(<x><levels><level level="1" rubiesNeeded="10"/>
    <level level="3"><messages><message type="unlock" desc="More"/><message desc="Hi"/></messages>
      <bonuses><bonus type="MoreGold" multiplier="0.5"/></bonuses></level></levels></x>)");
  EXPECT_EQ(VIPBook::size(), 2);
  EXPECT_FALSE(VIPBook::lookup(2));
  const Record<VIPLevelData> level = VIPBook::lookup(3);
  EXPECT_EQ(level->messages()[0].getMessageHTML(), "<font color='#FFFF00'>UNLOCK: </font>More<br>");
  EXPECT_EQ(level->messages()[1].getMessageHTML(), "Hi<br>");
  EXPECT_EQ(level->bonuses()[0].getIntType(), VIPBonusTypes::GOLD);
  for (const auto& [name, type] : std::initializer_list<std::pair<const char*, int>>{
           {"energyExp", 2}, {"ENERGY", 3}, {"vip_max_jobs", 7}, {"cake", 0}})
    EXPECT_EQ(VIPBonusTypes::getType(name), type) << name;
}

TEST(StarLevels, DependOnStars) {
  load<PetBook>("PetBook.xml", "<x><pets><pet id='3' name='Rex'/></pets></x>");
  load<MaterialBook>("MaterialBook.xml",
                     "<x><materials><material id='1' name='a'/></materials></x>");
  load<StarLevelBook>("StarLevelBook.xml", R"(<x><starLevel id="4" minStars="25" maxPetLevel="40"/>
    <starLevel id="1" minStars="5" maxPetLevel="10"/><starLevel id="2" minStars="5" maxPetLevel="20">
    <rewards><item type="pet" id="3"/><item type="material" id="1"/></rewards></starLevel></x>)");
  const std::pair<int, int> reached[] = {{0, 1}, {4, 1}, {5, 2}, {24, 2}, {25, 4}, {9999, 4}};
  for (const auto& [stars, level] : reached)
    EXPECT_EQ(StarLevelBook::lookupByStars(stars)->level(), level) << stars;
  EXPECT_EQ(StarLevelBook::size(), 5);
  EXPECT_EQ(StarLevelBook::getNextLevelStars(3), 25);
  EXPECT_EQ(StarLevelBook::getNextLevelStars(4), -1);
  const ItemList& rewards = StarLevelBook::lookup(2)->rewards();
  EXPECT_TRUE(dynamic_cast<PetData*>(rewards[0].get()));
  EXPECT_EQ(rewards[1]->itemType(), ItemRef::ITEM_TYPE_MATERIAL);

  // Without star levels, only the pets' own limits apply.
  load<StarLevelBook>("StarLevelBook.xml", "<x/>");
  EXPECT_GT(StarLevelBook::lookupByStars(0)->maxPetLevel(), 1000);
}

}  // namespace
