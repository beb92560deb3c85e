// Tests the catalogues and records of guilds.

#include <cmath>
#include <gmock/gmock.h>

#include "../Load.h"
#include "Project.h"
#include "es/EsConstants.h"
#include "model/character/Character.h"
#include "model/guild/GuildBuildingBook.h"
#include "model/guild/GuildData.h"
#include "model/guild/GuildFountainBook.h"
#include "model/guild/GuildReputationBook.h"
#include "model/item/MaterialBook.h"
#include "model/location/LocationBook.h"
#include "plugins/ServerPlugin.h"

using namespace EsConstants;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// A guild where each rank has other permissions: officers may invite, soldiers may kick, and
// recruits may promote and announce.
std::shared_ptr<GuildData> owls() {
  using Rank = GuildRankData;
  ServerObject guild;
  for (auto key : {GUILD_ID, GUILD_RECRUITMENT_STARS, GUILD_MAXMEMBERS, GUILD_NUMMEMBERS,
                   GUILD_NUM_APPLICATIONS, GUILD_ANNOUNCEMENTS_POST_DATE})
    guild.setInteger(key, 7);
  for (auto key : {GUILD_NAME, GUILD_INITIALS, GUILD_LEADER, GUILD_ANNOUNCEMENTS})
    guild.setString(key, "Owls");
  guild.setIntegers(GUILD_OFFICERPERMISSIONS, {Rank::PERMISSION_INVITATIONS})
      .setIntegers(GUILD_SOLDIERPERMISSIONS, {Rank::PERMISSION_KICK})
      .setIntegers(GUILD_MEMBERPERMISSIONS,
                   {Rank::PERMISSION_PROMOTIONS, Rank::PERMISSION_EDIT_MESSAGE});
  return GuildData::fromEsObject(ServerObject().setObject(GUILD_DATAOBJ, guild));
}

TEST(Guild, IsNullIfMessageContainsNone) { EXPECT_FALSE(GuildData::fromEsObject({})); }

TEST(Guild, IsClosedWithSmallHallUnlessMessageSaysOtherwise) {
  EXPECT_EQ(owls()->hallLevel, 1);
  EXPECT_FALSE(owls()->isOpen);
}

// No rank has the permissions of the ranks below it.
TEST(Guild, GivesEachRankOnlyItsOwnPermissions) {
  using Rank = GuildRankData;
  const auto guild = owls();
  const auto permissionsOf = [&](int rank) {
    std::vector<int> permissions;
    for (int each : {Rank::PERMISSION_INVITATIONS, Rank::PERMISSION_KICK,
                     Rank::PERMISSION_PROMOTIONS, Rank::PERMISSION_EDIT_MESSAGE})
      if (guild->hasPermission(rank, each)) permissions.push_back(each);
    return permissions;
  };

  EXPECT_THAT(permissionsOf(Rank::RANK_OFFICER), ElementsAre(Rank::PERMISSION_INVITATIONS));
  EXPECT_THAT(permissionsOf(Rank::RANK_SOLDIER), ElementsAre(Rank::PERMISSION_KICK));
  EXPECT_THAT(permissionsOf(Rank::RANK_MEMBER),
              ElementsAre(Rank::PERMISSION_PROMOTIONS, Rank::PERMISSION_EDIT_MESSAGE));
  constexpr int unknownRank = 5;
  for (int rank : {int{Rank::RANK_NONE}, unknownRank}) EXPECT_THAT(permissionsOf(rank), IsEmpty());
}

TEST(Guild, LetsLeaderDoEverything) {
  constexpr int unknownPermission = 42;

  EXPECT_TRUE(owls()->hasPermission(GuildRankData::RANK_LEADER, unknownPermission));
}

TEST(GuildRank, HasNameAndTag) {
  EXPECT_EQ(GuildRankData::getRankName(GuildRankData::RANK_SOLDIER), "Member");
  EXPECT_EQ(GuildRankData::rankTag(GuildRankData::RANK_MEMBER), "[R]");
  for (int noRank : {-1, 0, 5}) EXPECT_EQ(GuildRankData::rankTag(noRank), "") << noRank;
}

// Ticking a permission must not grant it before it is saved.
TEST(GuildRank, EditingLeavesGuildUnchanged) {
  using Rank = GuildRankData;
  const auto guild = owls();
  Rank recruits(Rank::RANK_MEMBER, guild->permissionsMember);

  recruits.addPermission(Rank::PERMISSION_KICK);
  recruits.addPermission(Rank::PERMISSION_PROMOTIONS);  // has no effect, because they have it
  recruits.removePermission(Rank::PERMISSION_EDIT_MESSAGE);

  EXPECT_THAT(recruits.permissions(),
              ElementsAre(Rank::PERMISSION_PROMOTIONS, Rank::PERMISSION_KICK));
  EXPECT_THAT(guild->permissionsMember,
              ElementsAre(Rank::PERMISSION_PROMOTIONS, Rank::PERMISSION_EDIT_MESSAGE));
}

TEST(GuildMember, CanCollectFromTreasuryOncePerDay) {
  constexpr double hour = 3'600'000, midnight = 20'000 * 24 * hour;
  ServerPlugin::setDate(midnight + hour, "1.0");
  GuildPlayerData member;

  member.lastTreasuryCollect = midnight;
  EXPECT_FALSE(member.canCollectFromTreasury());

  member.lastTreasuryCollect = midnight - 1;
  EXPECT_TRUE(member.canCollectFromTreasury());
}

class GuildBuildings : public testing::Test {
 protected:
  GuildBuildings() {
    load<MaterialBook>("MaterialBook.xml", R"(<x><materials>
      <material id="1" name="moss"/>
      <material id="2" name="clay"/></materials></x>)");
    putFile("GuildTrainingGroundBook.xml", "<x><training/></x>");
    putFile("GuildTradingPostBook.xml", "<x><trading/></x>");
    putFile("GuildTreasuryBook.xml", "<x><treasury/></x>");
    putFile("GuildHallBook.xml", R"(<x><hall>
      <upgrades>
        <upgrade level="1" frame="2"/>
        <upgrade level="2" resources="100"/>
        <upgrade level="4" resources="900"/></upgrades>
      <messages>
        <upgrade level="2"><message desc="Old"/></upgrade>
        <upgrade level="2"><message desc="More room"/><message desc="Tea"/></upgrade>
        <upgrade level="9"/></messages>
      <guildSizes>
        <upgrade><guildSize max="30"/></upgrade>
        <upgrade><guildSize max="20"/></upgrade></guildSizes></hall></x>)");
  }
  ~GuildBuildings() override { Character::setCurrent(nullptr); }

  static void putFile(const char* name, const char* text) {
    XMLBook::addXML(name, std::string_view(text));
  }

  // Reads the data files, and returns one of the buildings.
  template <class T>
  static std::shared_ptr<const T> read(int type) {
    GuildBuildingBook::init();
    return std::dynamic_pointer_cast<const T>(GuildBuildingBook::lookup(type));
  }
};

TEST_F(GuildBuildings, HaveLevelsWithPicturesAndMessages) {
  const auto hall = read<GuildBuildingRef>(GuildBuildingRef::GUILD_BUILDING_HALL);

  EXPECT_EQ(hall->maxLevel(), 4);
  EXPECT_EQ(hall->upgradeLevels().lookup(1)->frame, 2);
  EXPECT_THAT(hall->upgradeLevels().lookup(2)->messages, ElementsAre("More room", "Tea"));
}

TEST_F(GuildBuildings, LimitGuildSizeToLastEntry) {
  GuildBuildingBook::init();

  EXPECT_EQ(GuildBuildingBook::maxGuildSize(), 20);
}

TEST_F(GuildBuildings, WithoutLevelsCannotBeUpgraded) {
  constexpr int unknown = 99;
  for (int type : {-1, int{GuildBuildingRef::GUILD_BUILDING_TRAINING},
                   int{GuildBuildingRef::GUILD_BUILDING_PORTAL}, unknown}) {
    const auto building = read<GuildBuildingRef>(type);
    EXPECT_EQ(building->type(), type);
    EXPECT_FALSE(building->canUpgrade()) << type;
    EXPECT_EQ(building->maxLevel(), 0) << type;
  }
}

// Slots are numbered from 0, and levels from 1. The number of slots stays the same until a level
// has an entry of its own.
TEST_F(GuildBuildings, UnlockStoreSlotsByLevel) {
  putFile("GuildTradingPostBook.xml", R"(<x><trading><slotSizes>
    <upgrade level="5"><slotSize size="4"/></upgrade>
    <upgrade level="1"><slotSize size="2"/></upgrade>
    <upgrade level="3"><slotSize size="3"/></upgrade></slotSizes></trading></x>)");
  const auto store = read<GuildBuildingStoreRef>(GuildBuildingRef::GUILD_BUILDING_TRADING);

  EXPECT_EQ(store->getMaxSlotSize(), 4);
  const std::pair<int, int> slotsAtLevel[] = {{1, 2}, {2, 2}, {3, 3}, {4, 3}, {5, 4}, {6, 4}};
  for (const auto& [level, slots] : slotsAtLevel)
    EXPECT_EQ(store->getSlotsUnlockedAtLevel(level), slots) << "at level " << level;

  constexpr int never = 0;
  const std::pair<int, int> levelForSlot[] = {{0, 1}, {1, 1}, {2, 3}, {3, 5}, {4, never}};
  for (const auto& [slot, level] : levelForSlot)
    EXPECT_EQ(store->getLevelRequiredToUnlockSlot(slot), level) << "for slot " << slot;
}

TEST_F(GuildBuildings, StoreWithoutSlotSizesShowsOneSlot) {
  const auto store = read<GuildBuildingStoreRef>(GuildBuildingRef::GUILD_BUILDING_TRAINING);

  EXPECT_EQ(store->getMaxSlotSize(), 1);
}

TEST_F(GuildBuildings, StoreSkipsUnknownItemsAndConsecutiveDuplicates) {
  putFile("GuildTradingPostBook.xml", R"(<x><trading><slotItems><upgrade level="2">
    <slotItem itemID="1" itemType="Material" itemQty="3"/>
    <slotItem itemID="1" itemType="material" itemQty="9"/>
    <slotItem itemID="7" itemType="material"/>
    <slotItem itemID="2" itemType="material" itemQty="5"/>
    <slotItem itemID="1" itemType="material" itemQty="4"/></upgrade></slotItems></trading></x>)");
  const auto store = read<GuildBuildingStoreRef>(GuildBuildingRef::GUILD_BUILDING_TRADING);

  std::vector<std::string> items;
  for (const Ref<ItemData>& item : store->items(2))
    items.push_back(std::to_string(item->qty()) + " " + item->itemRef()->name());
  EXPECT_THAT(items, ElementsAre("3 moss", "5 clay", "4 moss"));
  EXPECT_THAT(store->items(1), IsEmpty());
}

// A payout of 0 counts as missing.
TEST_F(GuildBuildings, TreasuryPaysByLatestLevelWithPayout) {
  putFile("GuildTreasuryBook.xml", R"(<x><treasury><payout>
    <upgrade level="1"><payout gold="100"/></upgrade>
    <upgrade level="3"><payout gold="200"/></upgrade>
    <upgrade level="4"><payout gold="0"/></upgrade></payout></treasury></x>)");
  const auto treasury = read<GuildBuildingTreasuryRef>(GuildBuildingRef::GUILD_BUILDING_TREASURY);

  const std::pair<int, int> goldAtLevel[] = {{0, 0}, {1, 100}, {2, 100}, {3, 200}, {4, 200}};
  for (const auto& [level, gold] : goldAtLevel)
    EXPECT_EQ(treasury->getPayoutForLevel(level), gold) << "at level " << level;
}

// The player's guild has a hall, which starts at level 1.
struct OwnGuildBuildings : GuildBuildings {
  OwnGuildBuildings() {
    GuildBuildingBook::init();
    player = make<Character>(1, "Rowan");
    Character::setCurrent(player);
    hall = player->getGuildBuildingData(GuildBuildingRef::GUILD_BUILDING_HALL);
  }

  // Handles a message from the server about one of the buildings.
  static void receive(int building, int level, int resources) {
    GuildBuildingData::updateFromEsObject(ServerObject()
                                              .setInteger(GUILD_BUILDING_TYPE, building)
                                              .setInteger(GUILD_BUILDING_LEVEL, level)
                                              .setLong(GUILD_BUILDING_RESOURCES, resources));
  }

  Ref<Character> player;
  Ref<GuildBuildingData> hall;
};

TEST_F(OwnGuildBuildings, ReportOnlyRealChanges) {
  int updates = 0;
  hall->on(GuildBuildingData::BUILDING_UPDATE_EVENT, nullptr, [&] { ++updates; });

  receive(GuildBuildingRef::GUILD_BUILDING_HALL, 1, 0);  // as before
  EXPECT_EQ(updates, 0);

  receive(GuildBuildingRef::GUILD_BUILDING_HALL, 2, 150);
  receive(GuildBuildingRef::GUILD_BUILDING_HALL, 2, 150);
  EXPECT_EQ(updates, 1);
}

TEST_F(OwnGuildBuildings, IgnoreMessagesAboutBuildingsWithoutLevels) {
  EXPECT_NO_THROW(receive(GuildBuildingRef::GUILD_BUILDING_PORTAL, 2, 150));
}

// The hall reaches level 2 with 100 resources, and then level 4 with 900. There is no level 3.
TEST_F(OwnGuildBuildings, NeedResourcesForNextExistingLevel) {
  EXPECT_EQ(hall->resourcesToNextLevel(), 100);

  receive(GuildBuildingRef::GUILD_BUILDING_HALL, 2, 150);
  EXPECT_EQ(hall->resourcesToNextLevel(), 900 - 150);

  constexpr int noNextLevel = -1;
  receive(GuildBuildingRef::GUILD_BUILDING_HALL, 4, 900);
  EXPECT_EQ(hall->resourcesToNextLevel(), noNextLevel);
}

// Every member has at least level 1, whatever the data file requires for it. Only a negative
// amount, which can't happen, has level 0.
TEST(GuildReputation, DependsOnDonatedResources) {
  load<GuildReputationBook>("GuildReputation.xml", R"(<x><reputations>
    <reputation level="3" resourcesDonated="300"/>
    <reputation level="1" resourcesDonated="50"/>
    <reputation level="2" resourcesDonated="100"/></reputations></x>)");
  const Record<GuildReputationRef> reputation = GuildReputationBook::repRef();

  const std::pair<double, int> levels[] = {{0, 1}, {99.5, 1}, {100, 2}, {299, 2}, {1'000'000, 3}};
  for (const auto& [resources, level] : levels)
    EXPECT_EQ(reputation->getRepLevelForResources(resources), level) << resources;
  EXPECT_EQ(reputation->getRepLevelForResources(-1), 0);

  EXPECT_EQ(reputation->getResourcesNeededForLevel(1), 0);
  EXPECT_EQ(reputation->getResourcesNeededForLevel(3), 300);
  for (int unknown : {0, 4})
    EXPECT_TRUE(std::isnan(reputation->getResourcesNeededForLevel(unknown))) << unknown;
}

TEST(GuildReputation, HasOneLevelWithoutData) {
  load<GuildReputationBook>("GuildReputation.xml", "<x/>");

  EXPECT_EQ(GuildReputationBook::repRef()->getRepLevelForResources(5), 1);
}

// The data file has no location 2, which gives null. Ids outside of its range give a location
// without a name.
TEST(GuildLocations, AreFoundById) {
  load<LocationBook>("LocationBook.xml", R"(<x>
    <location id="1" name="Europe" shortName="EU"/>
    <location id="3" name="Asia"/></x>)");

  EXPECT_EQ(LocationBook::length(), 4);
  EXPECT_EQ(LocationBook::lookup(1)->shortName(), "EU");
  EXPECT_EQ(LocationBook::lookup(3)->shortName(), "???");
  EXPECT_FALSE(LocationBook::lookup(2));
  for (int outOfRange : {-1, 4})
    EXPECT_EQ(LocationBook::lookup(outOfRange)->name(), "???") << outOfRange;
}

TEST(GuildFountain, ListsBoostsByType) {
  load<GuildFountainBook>("GuildFountainBook.xml", R"(<x><tabs>
    <tab id="2" type="tech" thumbnail="t.png"><boost boostID="5" spiritStoneCost="9"/></tab>
    </tabs></x>)");

  const Record<GuildFountainTabRef> tab = GuildFountainBook::lookup("tech");
  EXPECT_EQ(tab->icon(), "zembo_assets/images/elementalboosts/thumbnail/t.png");
  EXPECT_EQ(tab->boosts().at(0).boostID, 5);
}

TEST(GuildFountain, IsEmptyWithoutDataFile) {
  XMLBook::clear();
  GuildFountainBook::init();

  EXPECT_EQ(GuildFountainBook::size(), 0);
}

}  // namespace
