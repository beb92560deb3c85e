/*
 * Loads the data files of the local server and checks that they fit together: references lead to
 * existing records and pictures, prices and chances make sense, and levels rise without gaps. The
 * books are filled once for the whole suite and the tests just read them. Most tests go through
 * the records of the books, while others read attributes straight from the XML, for example to
 * compare keys or count products.
 */
#include <cmath>
#include <gmock/gmock.h>

#include "../LocalData.h"
#include "model/assets/AssetURL.h"
#include "model/bundles/BundleBook.h"
#include "model/dialog/DialogBook.h"
#include "model/guild/GuildBuildingBook.h"
#include "model/guild/GuildFountainBook.h"
#include "model/guild/GuildReputationBook.h"
#include "model/item/ItemBook.h"
#include "model/location/LocationBook.h"
#include "model/pet/PetShardLocatorRef.h"
#include "model/raid/GuildZoneBook.h"
#include "model/shop/ShopBook.h"
#include "model/starLevel/StarLevelBook.h"
#include "model/starterPack/StarterPackBook.h"
#include "model/supersonic/VideoOfferBook.h"
#include "model/vip/VIPBook.h"
#include "runtime/core/Numbers.h"

using testing::IsEmpty;

namespace {

// The data files of the local server.
class LocalShop : public testing::Test {
 protected:
  // Runs once before the first test of this class, because loading is shared. The books are
  // global, so a test that changed them would affect the others. Items come first, since the other
  // books refer to them.
  static void SetUpTestSuite() {
    LocalData::loadItems();
    // The functions stand in one braced list, so they must all have the same signature.
    for (const auto init :
         {DialogBook::init, GuildFountainBook::init, StarterPackBook::init, GuildZoneBook::init,
          ShopBook::init, GuildReputationBook::init, GuildBuildingBook::init, VIPBook::init,
          StarLevelBook::init, BundleBook::init, LocationBook::init, VideoOfferBook::init})
      init();
  }

  // Returns all bundles that players with even ids can see.
  static std::vector<Record<BundleRef>> bundles() {
    std::vector<Record<BundleRef>> found;
    // Ids from 100 on would be left out without notice, so the end must rise with the catalogue.
    // Nobody is logged in here, which is why the lookup returns even variants.
    for (int id = 0; id < 100; ++id)
      if (const Record<BundleRef> bundle = BundleBook::lookup(id)) found.push_back(bundle);
    return found;
  }
  // For money, the flag is enough. Otherwise the currency must be known, as it is null for an
  // unknown name, and the amount must be above 0.
  static bool hasPrice(const BundleRef& bundle) {
    const BundleCostRef& cost = bundle.costRef;
    return cost.isMoney || (cost.currencyRef && cost.qty > 0);
  }
  // A bundle shows the picture of an item, or an icon of its own.
  static bool hasPicture(const BundleRef& bundle) {
    // Type 0 means that no item is displayed. Otherwise both id and type are needed to find the
    // item, because ids are unique only within a type.
    const bool showsOwnIcon = bundle.displayItemType == 0;
    return showsOwnIcon || ItemBook::lookup(bundle.displayItemID, bundle.displayItemType);
  }
  // Returns the products that players buy in the store of their platform. Lists those of a starter
  // pack once, because the variants of a pack may share a product.
  static std::vector<std::string> products() {
    std::vector<std::string> all;
    for (const char* file : {"BundleBook.xml", "StarterPackBook.xml"}) {
      // The expression matches bundles in one file and starter packs in the other. Two variants of
      // a bundle are two elements, so they count as two offers.
      for (const auto& offer : XMLBook::getXML(file).select_nodes("//bundle|//starterPack")) {
        // A new set for each offer removes duplicates within a pack, but not between offers. If
        // both pools of a pack sell "x", it is listed once; if two packs sell it, it is listed
        // twice.
        std::set<std::string> ofOffer;
        // The dot limits the search to this offer, including its pools. Empty products are left
        // out, or they would look like one product shared by several offers.
        for (const auto& product : offer.node().select_nodes(".//@productID[. != '']"))
          ofOffer.insert(product.attribute().value());
        all.insert(all.end(), ofOffer.begin(), ofOffer.end());
      }
    }
    return all;
  }
};

// The names of several files in one text, separated by commas, as LocalData expects them.
constexpr const char* raids = "GuildZone1,GuildZone2,GuildZone3,GuildZone4,GuildZone5";

// An unknown item would cause a warning.
TEST_F(LocalShop, LoadsWithoutWarnings) { EXPECT_THAT(Project::WARNINGS, IsEmpty()); }

// Each row names the files, the attributes that contain pictures and the folder where these must
// exist. A new attribute with a picture needs a row here.
TEST_F(LocalShop, ReferencesExistingPictures) {
  constexpr struct {
    const char *files, *path, *folder;
  } pictures[] = {
      {"BundleBook", "//@background", AssetURL::GRABBAG_BACKGROUND},
      {"BundleBook", "//@icon", AssetURL::GRABBAG_THUMBNAIL},
      {"BundleBook", "//@bannerSrc", AssetURL::SHOP_IMAGE_BANNERS_RIBBONS},
      {"ShopBook", "//image/@src", AssetURL::SHOP_IMAGE_BANNERS},
      {"StarterPackBook", "//@specialBannerSrc", AssetURL::SHOP_IMAGE_BANNERS},
      {"GuildFountainBook", "//@thumbnail", AssetURL::ELEMENTAL_BOOST_THUMBNAIL},
      {"GuildZoneBook", "//@thumbnail", AssetURL::ZONE_THUMBNAIL},
      {"GuildZoneBook", "//@asset|//@blueAsset|//@purpleAsset|//@redAsset", AssetURL::PET_SPINE},
      {"GuildZoneBook", "//@lockedAsset", AssetURL::GUILD_ZONE_SWF},
      {raids, "//@bossImage", AssetURL::PET_THUMBNAIL},
      {raids, "//@backgroundImage", AssetURL::BATTLE_IMAGE},
      {raids, "//@battleBG", AssetURL::BATTLE_SWF}};
  for (const auto& [files, path, folder] : pictures) LocalData::expectPictures(files, path, folder);
}

TEST_F(LocalShop, FirstTutorialSummonContainsPets) {
  // Takes the first item of the tab, so the tab must contain at least one. Its id is then used to
  // find the bundle in the other file.
  const std::string id = LocalData::values("ShopBook", "//tab[@name='summons']//item/@id").front();

  // The path leads to the common items and skips those inside a vip element, so the pets must be
  // there for players without a VIP level.
  EXPECT_THAT(LocalData::values("BundleBook", "//bundle[@id=" + id + "]/items/item/@type"),
              testing::Contains("pet"));
}

// A bundle for odd ids alone would also fail here, because without a player the lookup doesn't
// find it.
TEST_F(LocalShop, OffersOnlyExistingBundles) {
  for (const std::string& id : LocalData::values("ShopBook", "//item/@id"))
    EXPECT_TRUE(BundleBook::lookup(toInt(id))) << id;

  for (const std::string& id : LocalData::values("VideoOfferBook", "//offer/@bundleID"))
    EXPECT_TRUE(BundleBook::lookup(toInt(id))) << id;
}

// Tabs are numbered by their position, so they must stand in the file in the same order as the
// constants of ShopType.
TEST_F(LocalShop, HasOneTabForEachSection) {
  for (int section = ShopType::SPECIALS; section <= ShopType::RUBIES; ++section)
    EXPECT_EQ(ShopBook::lookup(section)->tabType(), section);
}

// The repeat is the number of days until the bag is free again. With 0 there would be no period to
// wait for.
TEST_F(LocalShop, AdvertisesBagThatIsFreeEachPeriod) {
  const Record<BundleRef> bag = BundleBook::lookup(VariableBook::notificationBundleID());

  EXPECT_EQ(bag->limitRef.limitType, BundleLimitType::FREEPERDAY);
  EXPECT_GT(bag->limitRef.repeat, 0);
}

TEST_F(LocalShop, BundlesHavePricePictureAndContents) {
  // Extras for VIP levels don't count here, so a bundle that consists of nothing else fails.
  constexpr int withoutVip = 0;

  for (const Record<BundleRef>& bundle : bundles()) {
    EXPECT_TRUE(hasPrice(*bundle)) << bundle->name;
    EXPECT_TRUE(hasPicture(*bundle)) << bundle->name;
    EXPECT_FALSE(bundle->getItems(withoutVip).empty()) << bundle->name;
  }
}

// Other bundles are left out, because items without a weight get 1 each: three of them would add
// up to 3. The tolerance allows for rounding when decimal fractions are added.
TEST_F(LocalShop, ChancesInBagsAddUpTo100Percent) {
  for (const Record<BundleRef>& bundle : bundles())
    if (bundle->type == BundleType::GRABBAG)
      EXPECT_NEAR(ItemLoot::getListPercTotal(bundle->getItems(0)), 100, 0.001) << bundle->name;
}

// If several offers had the same product, players would always get the last one.
TEST_F(LocalShop, SellsEachProductInOnlyOneOffer) {
  // The class name is needed. Without it, "products" would mean the new variable itself and not
  // the function.
  const std::vector<std::string> products = LocalShop::products();

  // With an empty list, the loop below would pass without checking anything.
  EXPECT_FALSE(products.empty());
  for (const std::string& product : products)
    EXPECT_EQ(std::ranges::count(products, product), 1) << product;
}

// A badge is an item of the type shard that has the id of its pet. Both must match, because an
// item of another type may have the same id.
bool containsBadgeOf(const PetRef& pet, const BundleRef& bundle) {
  const auto isBadge = [&pet](const ItemLoot& loot) {
    return loot.itemType() == ItemRef::ITEM_TYPE_SHARD && loot.itemID() == pet.id();
  };
  constexpr int withoutVip = 0;
  return std::ranges::any_of(bundle.getItems(withoutVip), isBadge);
}

// A pair of pet and bundle. A pet occurs once for each bundle that it lists, and the id isn't
// checked yet.
struct BadgeInBundle {
  Record<PetRef> pet;
  int bundleID;
};

// Each pet lists the places where players can find its badges. Returns those that are bundles.
std::vector<BadgeInBundle> bundlesListedByPets() {
  std::vector<BadgeInBundle> found;
  for (const Record<PetRef>& pet : PetBook::records()) {
    // The records may contain null where an id has no pet.
    if (!pet) continue;
    for (const auto& place : pet->shardLocators())
      if (place->bundleID() != 0) found.push_back({pet, place->bundleID()});
  }
  return found;
}

TEST_F(LocalShop, PetsListOnlyBundlesThatContainTheirBadges) {
  const std::vector<BadgeInBundle> listed = bundlesListedByPets();

  EXPECT_FALSE(listed.empty());
  for (const auto& [pet, bundleID] : listed) {
    const Record<BundleRef> bundle = BundleBook::lookup(bundleID);
    // Has to be ASSERT, because the next line dereferences the bundle. The remaining pairs aren't
    // checked after such a failure.
    ASSERT_TRUE(bundle) << pet->name();
    EXPECT_TRUE(containsBadgeOf(*pet, *bundle)) << pet->name() << " in " << bundle->name;
  }
}

// The size is the number of levels, so this expects them to run from 1 without gaps. With 3 levels
// it compares 1 with 2 and 2 with 3.
TEST_F(LocalShop, EachVipLevelNeedsMorePoints) {
  for (int level = 1; level < VIPBook::size(); ++level)
    EXPECT_LT(VIPBook::lookup(level)->rubiesNeeded(), VIPBook::lookup(level + 1)->rubiesNeeded());
}

TEST_F(LocalShop, EachStarLevelNeedsMoreStarsAndRaisesLimitOfPets) {
  EXPECT_EQ(StarLevelBook::lookup(1)->minStars(), 0);
  // This size also counts level 0, unlike that of the VIPBook. With a size of 5 the highest level
  // is 4, so the last comparison is between 3 and 4.
  for (int level = 1; level < StarLevelBook::size() - 1; ++level) {
    EXPECT_LT(StarLevelBook::lookup(level)->minStars(), StarLevelBook::getNextLevelStars(level));
    EXPECT_LT(StarLevelBook::lookup(level)->maxPetLevel(),
              StarLevelBook::lookup(level + 1)->maxPetLevel());
  }
}

// A guild can rise to the highest reputation, so a building must have a record for each level up
// to it. The types are numbered from 0.
TEST_F(LocalShop, GuildBuildingsHaveEachLevelUpToHighestReputation) {
  constexpr int buildings = 4;
  for (int type = 0; type < buildings; ++type) {
    const Record<GuildBuildingRef> building = GuildBuildingBook::lookup(type);
    EXPECT_EQ(building->maxLevel(), GuildReputationBook::repRef()->maxLevel());

    for (int level = 1; level <= building->maxLevel(); ++level) {
      const auto upgrade = building->upgradeLevels().lookup(level);
      // Stops at a missing level, since the following lines dereference it.
      ASSERT_TRUE(upgrade) << type << ": " << level;
      EXPECT_GT(upgrade->frame, 0);
      EXPECT_FALSE(upgrade->messages.empty());
    }
  }
}

// Dialogs are found by the text of the link. Zones and boosts are found by number, hence the
// conversion.
TEST_F(LocalShop, RaidsAndFountainsNameExistingRecords) {
  for (const std::string& link : LocalData::values(raids, "//@loreLink"))
    EXPECT_TRUE(DialogBook::lookup(link)) << link;
  for (const std::string& zone : LocalData::values("GuildZoneBook", "//@requiredZones"))
    EXPECT_TRUE(GuildZoneBook::lookup(toInt(zone))) << zone;
  for (const std::string& boost : LocalData::values("GuildFountainBook", "//@boostID"))
    EXPECT_TRUE(ElementalBoostBook::lookup(toInt(boost))) << boost;
}

TEST_F(LocalShop, RaidsHaveFirstTier) {
  // Tiers are counted from 0, unlike the levels above.
  constexpr int firstTier = 0;
  for (const Record<RevampedGuildZoneRef>& zone : GuildZoneBook::records())
    if (zone) EXPECT_TRUE(zone->getUpgradeRefAtTier(firstTier)) << zone->name();
}

// Calls `expect` for each battle of all raids.
void forEachRaidBattle(const std::function<void(const RevampedGuildRaidBattleRef&)>& expect) {
  for (const Record<RevampedGuildZoneRef>& zone : GuildZoneBook::records()) {
    if (!zone) continue;
    // Adds the name of the zone to each failure inside this block. The callback gets just the
    // battle and couldn't name it.
    SCOPED_TRACE(zone->name());
    for (const auto& tier : zone->upgrades())
      for (const auto& battle : tier->raidRef->battles()) expect(*battle);
  }
}

// The cost may equal the maximum, as a player with full honor can still pay it. Anything above
// could never be paid.
TEST_F(LocalShop, PlayersCanHaveEnoughHonorForEachRaidBattle) {
  forEachRaidBattle([](const RevampedGuildRaidBattleRef& battle) {
    EXPECT_LE(battle.honorCost(), VariableBook::tokenMax());
  });
}

TEST_F(LocalShop, RaidBattlesHaveEnemiesInEachWave) {
  forEachRaidBattle([](const RevampedGuildRaidBattleRef& battle) {
    // Waves are counted from 0, so a battle with 3 waves is asked for 0, 1 and 2.
    for (int wave = 0; wave < battle.maxWaveNumber(); ++wave)
      EXPECT_GT(battle.getNextWaveSize(wave), 0);
  });
}

TEST_F(LocalShop, EnemiesInRaidsUseOnlyTheirOwnSkills) {
  forEachRaidBattle([](const RevampedGuildRaidBattleRef& battle) {
    // The raid lists skills by id, and the pet's own record has to resolve them. For a skill that
    // the pet doesn't have, the result is null.
    for (const ZoneNodePetRef& pet : battle.pets())
      for (int skill : pet.skills) EXPECT_TRUE(pet.petRef->getSkillRef(skill)) << skill;
  });
}

}  // namespace
