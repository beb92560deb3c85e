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
#include "utility/Dates.h"

using namespace EsConstants;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;

namespace {

using Rank = GuildRankData;

// The permissions that a test's guild grants to the ranks below its leader. Recruits are the rank
// called RANK_MEMBER in the code. A list that a test leaves out stays empty.
struct Permissions {
  std::vector<int> officers, soldiers, recruits;
};

// Builds the guild by reading a message, so each test that uses it also depends on fromEsObject().
// The message says nothing of the level of the hall or whether the guild is open, which the test
// of these defaults relies on.
std::shared_ptr<GuildData> guildWith(const Permissions& permissions) {
  ServerObject guild;
  for (auto key : {GUILD_ID, GUILD_RECRUITMENT_STARS, GUILD_MAXMEMBERS, GUILD_NUMMEMBERS,
                   GUILD_NUM_APPLICATIONS, GUILD_ANNOUNCEMENTS_POST_DATE})
    guild.setInteger(key, 7);
  for (auto key : {GUILD_NAME, GUILD_INITIALS, GUILD_LEADER, GUILD_ANNOUNCEMENTS})
    guild.setString(key, "Owls");
  guild.setIntegers(GUILD_OFFICERPERMISSIONS, permissions.officers)
      .setIntegers(GUILD_SOLDIERPERMISSIONS, permissions.soldiers)
      .setIntegers(GUILD_MEMBERPERMISSIONS, permissions.recruits);
  // The guild's data are an object inside the message, not the message itself.
  return GuildData::fromEsObject(ServerObject().setObject(GUILD_DATAOBJ, guild));
}

// Callers must check the result before they use it, since a message without a guild gives null and
// not an empty guild.
TEST(Guild, IsNullIfMessageContainsNone) { EXPECT_FALSE(GuildData::fromEsObject({})); }

TEST(Guild, IsClosedWithSmallHallUnlessMessageSaysOtherwise) {
  const auto guild = guildWith({});

  EXPECT_EQ(guild->hallLevel, 1);
  EXPECT_FALSE(guild->isOpen);
}

// Tries the ranks in a fixed order, which the result keeps and ElementsAre relies on. RANK_NONE is
// among them, so a permission granted to players without a rank would show up, too.
std::vector<int> ranksThatMay(int permission, const GuildData& guild) {
  std::vector<int> ranks;
  for (int rank : {Rank::RANK_NONE, Rank::RANK_LEADER, Rank::RANK_OFFICER, Rank::RANK_SOLDIER,
                   Rank::RANK_MEMBER})
    if (guild.hasPermission(rank, permission)) ranks.push_back(rank);
  return ranks;
}

// Only the leader has the permissions of other ranks, too.
TEST(Guild, GivesEachRankItsOwnPermissions) {
  const auto guild = guildWith({.officers = {Rank::PERMISSION_INVITATIONS},
                                .soldiers = {Rank::PERMISSION_KICK},
                                .recruits = {Rank::PERMISSION_PROMOTIONS}});

  EXPECT_THAT(ranksThatMay(Rank::PERMISSION_INVITATIONS, *guild),
              ElementsAre(Rank::RANK_LEADER, Rank::RANK_OFFICER));
  EXPECT_THAT(ranksThatMay(Rank::PERMISSION_KICK, *guild),
              ElementsAre(Rank::RANK_LEADER, Rank::RANK_SOLDIER));
  EXPECT_THAT(ranksThatMay(Rank::PERMISSION_PROMOTIONS, *guild),
              ElementsAre(Rank::RANK_LEADER, Rank::RANK_MEMBER));
}

// The game shows soldiers as "Member", and the rank below them as "Recruit".
TEST(GuildRank, HasNameAndTag) {
  EXPECT_EQ(Rank::getRankName(Rank::RANK_SOLDIER), "Member");
  EXPECT_EQ(Rank::rankTag(Rank::RANK_MEMBER), "[R]");
  // Numbers without a tag give an empty text instead of an error.
  for (int noRank : {-1, 0, 5}) EXPECT_EQ(Rank::rankTag(noRank), "") << noRank;
}

// Ticking a permission must not grant it before it is saved.
TEST(GuildRank, EditingLeavesGuildUnchanged) {
  const auto guild = guildWith({.recruits = {Rank::PERMISSION_PROMOTIONS}});
  // The rank must copy the guild's list. If it referred to permissionsMember instead, both changes
  // below would reach the guild.
  Rank recruits(Rank::RANK_MEMBER, guild->permissionsMember);

  recruits.addPermission(Rank::PERMISSION_KICK);
  recruits.removePermission(Rank::PERMISSION_PROMOTIONS);

  EXPECT_THAT(recruits.permissions(), ElementsAre(Rank::PERMISSION_KICK));
  EXPECT_THAT(guild->permissionsMember, ElementsAre(Rank::PERMISSION_PROMOTIONS));
}

TEST(GuildRank, DoesNotListPermissionTwice) {
  Rank recruits(Rank::RANK_MEMBER, {Rank::PERMISSION_KICK});

  recruits.addPermission(Rank::PERMISSION_KICK);

  EXPECT_THAT(recruits.permissions(), ElementsAre(Rank::PERMISSION_KICK));
}

// Sets the date that the game takes as the present, in milliseconds.
void setNow(double date) { ServerPlugin::setDate(date, "1.0"); }

TEST(GuildMember, CanCollectFromTreasuryOncePerDay) {
  const double midnight = Util::parseDate("2026-12-26T00:00:00Z");
  setNow(Util::parseDate("2026-12-26T12:00:00Z"));
  GuildPlayerData member;

  // It is noon, and the day began at midnight. A collection at midnight itself is already today's,
  // while one a millisecond earlier is yesterday's and no longer counts.
  member.lastTreasuryCollect = midnight;
  EXPECT_FALSE(member.canCollectFromTreasury());

  member.lastTreasuryCollect = midnight - 1;
  EXPECT_TRUE(member.canCollectFromTreasury());
}

// Supplies the data files of the buildings from memory. The constructor only puts the files;
// GuildBuildingBook::init() follows later, in read() or in a test, so derived fixtures and tests
// can replace a file before it.
class GuildBuildings : public testing::Test {
 protected:
  GuildBuildings() {
    load<MaterialBook>("MaterialBook.xml", R"(<x><materials>
      <material id="1" name="moss"/>
      <material id="2" name="clay"/></materials></x>)");
    // These three files list no levels, slots, offers or payouts. Tests that need some put another
    // file of the same name.
    putFile("GuildTrainingGroundBook.xml", "<x><training/></x>");
    putFile("GuildTradingPostBook.xml", "<x><trading/></x>");
    putFile("GuildTreasuryBook.xml", "<x><treasury/></x>");
    // The entries are uneven: level 3 is missing, level 2 has two lists of messages, level 9 has
    // an entry for messages but no upgrade, and the guild sizes fall from 30 to 20.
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
  // Some derived fixtures make their own player the current one, who must not remain so in the
  // next test.
  ~GuildBuildings() override { Character::setCurrent(nullptr); }

  // Text put under a name that already exists takes the place of the earlier text.
  static void putFile(const char* name, const char* text) {
    XMLBook::addXML(name, std::string_view(text));
  }

  // Reads the data files, and returns one of the buildings.
  template <class T>
  static std::shared_ptr<const T> read(int type) {
    // All files must be in place by now. The cast gives null if the building isn't a T, so tests
    // must ask for a class that fits the type.
    GuildBuildingBook::init();
    return std::dynamic_pointer_cast<const T>(GuildBuildingBook::lookup(type));
  }
};

TEST_F(GuildBuildings, HaveLevelsWithPicturesAndMessages) {
  const auto hall = read<GuildBuildingRef>(GuildBuildingRef::GUILD_BUILDING_HALL);

  // Only upgrades count here, so the entry for messages at level 9 doesn't raise the highest
  // level.
  EXPECT_EQ(hall->maxLevel(), 4);
  EXPECT_EQ(hall->upgradeLevels().lookup(1)->frame, 2);
  // The later list for level 2 replaces the earlier one, so "Old" is gone and not merely followed
  // by the others.
  EXPECT_THAT(hall->upgradeLevels().lookup(2)->messages, ElementsAre("More room", "Tea"));
}

TEST_F(GuildBuildings, LimitGuildSizeToLastEntry) {
  GuildBuildingBook::init();

  // The file lists 30 before 20, so this result tells the last entry from the largest.
  EXPECT_EQ(GuildBuildingBook::maxGuildSize(), 20);
}

// Here, the data files list levels only for the hall.
TEST_F(GuildBuildings, WithoutLevelsCannotBeUpgraded) {
  for (int type :
       {GuildBuildingRef::GUILD_BUILDING_TRAINING, GuildBuildingRef::GUILD_BUILDING_PORTAL}) {
    const auto building = read<GuildBuildingRef>(type);
    EXPECT_FALSE(building->canUpgrade()) << type;
    EXPECT_EQ(building->maxLevel(), 0) << type;
  }
}

TEST_F(GuildBuildings, WithUnknownTypeCannotBeUpgraded) {
  constexpr int unknown = 99;

  // The book answers an unknown type with a building that has no upgrades. A null would crash
  // here, as the result is used without a check.
  EXPECT_FALSE(read<GuildBuildingRef>(unknown)->canUpgrade());
}

// A store with two slots from level 1, and three from level 5.
struct GuildStoreSlots : GuildBuildings {
  // The base constructor has already put an empty file for the trading post, which this one
  // replaces before read() takes it in.
  GuildStoreSlots() {
    // The file may list the levels in any order.
    putFile("GuildTradingPostBook.xml", R"(<x><trading><slotSizes>
      <upgrade level="5"><slotSize size="3"/></upgrade>
      <upgrade level="1"><slotSize size="2"/></upgrade></slotSizes></trading></x>)");
    store = read<GuildBuildingStoreRef>(GuildBuildingRef::GUILD_BUILDING_TRADING);
  }

  std::shared_ptr<const GuildBuildingStoreRef> store;
};

// The entry with the highest level that the store has reached applies. Level 4 still has the 2
// slots of level 1, and level 6 keeps the 3 of level 5.
TEST_F(GuildStoreSlots, IncreaseWithLevelOfStore) {
  EXPECT_EQ(store->getSlotsUnlockedAtLevel(1), 2);
  EXPECT_EQ(store->getSlotsUnlockedAtLevel(4), 2);
  EXPECT_EQ(store->getSlotsUnlockedAtLevel(5), 3);
  EXPECT_EQ(store->getSlotsUnlockedAtLevel(6), 3);
  EXPECT_EQ(store->getMaxSlotSize(), 3);
}

TEST_F(GuildStoreSlots, KnowLevelThatUnlocksThem) {
  // Slots count from 0. The size 2 at level 1 unlocks slots 0 and 1, the size 3 at level 5 adds
  // slot 2, and no level has a slot 3.
  enum { FIRST_SLOT, SECOND_SLOT, THIRD_SLOT, MISSING_SLOT };
  constexpr int never = 0;

  EXPECT_EQ(store->getLevelRequiredToUnlockSlot(FIRST_SLOT), 1);
  EXPECT_EQ(store->getLevelRequiredToUnlockSlot(SECOND_SLOT), 1);
  EXPECT_EQ(store->getLevelRequiredToUnlockSlot(THIRD_SLOT), 5);
  EXPECT_EQ(store->getLevelRequiredToUnlockSlot(MISSING_SLOT), never);
}

TEST_F(GuildBuildings, StoreWithoutSlotSizesShowsOneSlot) {
  // The training ground is a store as well, and its file has no slot sizes.
  const auto store = read<GuildBuildingStoreRef>(GuildBuildingRef::GUILD_BUILDING_TRAINING);

  EXPECT_EQ(store->getMaxSlotSize(), 1);
}

// The store offers moss twice in a row, an unknown item, clay, and moss again.
struct GuildStoreItems : GuildBuildings {
  static constexpr int LEVEL = 2;  // of the store that makes these offers

  GuildStoreItems() {
    // The type is spelled "Material" once and "material" elsewhere. Both must mean the same, or
    // the second entry wouldn't count as a repetition of the first.
    putFile("GuildTradingPostBook.xml", R"(<x><trading><slotItems><upgrade level="2">
      <slotItem itemID="1" itemType="Material" itemQty="3"/>
      <slotItem itemID="1" itemType="material" itemQty="9"/>
      <slotItem itemID="7" itemType="material"/>
      <slotItem itemID="2" itemType="material" itemQty="5"/>
      <slotItem itemID="1" itemType="material" itemQty="4"/></upgrade></slotItems></trading></x>)");
  }

  // Returns the offers of a store with this level, such as "3 moss".
  static std::vector<std::string> offersAt(int level) {
    const auto store = read<GuildBuildingStoreRef>(GuildBuildingRef::GUILD_BUILDING_TRADING);
    std::vector<std::string> offers;
    // Joining quantity and name lets one comparison check the items, their amounts and their
    // order.
    for (const Ref<ItemData>& item : store->items(level))
      offers.push_back(std::to_string(item->qty()) + " " + item->itemRef()->name());
    return offers;
  }
};

// The 9 moss go because moss comes right before them, even though the quantity differs. Item 7
// isn't in the book of materials. The 4 moss stay, because clay stands between them and the first.
TEST_F(GuildStoreItems, SkipUnknownItemsAndRepetitions) {
  EXPECT_THAT(offersAt(LEVEL), ElementsAre("3 moss", "5 clay", "4 moss"));
}

TEST_F(GuildStoreItems, BelongToOneLevel) {
  // Without this check, the two below would also pass if the file hadn't been read at all.
  EXPECT_THAT(offersAt(LEVEL), Not(IsEmpty()));
  EXPECT_THAT(offersAt(LEVEL - 1), IsEmpty());
  EXPECT_THAT(offersAt(LEVEL + 1), IsEmpty());
}

// A payout of 0 counts as missing.
TEST_F(GuildBuildings, TreasuryPaysByLatestLevelWithPayout) {
  putFile("GuildTreasuryBook.xml", R"(<x><treasury><payout>
    <upgrade level="1"><payout gold="100"/></upgrade>
    <upgrade level="3"><payout gold="200"/></upgrade>
    <upgrade level="4"><payout gold="0"/></upgrade></payout></treasury></x>)");
  const auto treasury = read<GuildBuildingTreasuryRef>(GuildBuildingRef::GUILD_BUILDING_TREASURY);

  // Level 0 comes before the first entry and pays nothing. Level 2 has no entry and pays the 100
  // of level 1. Level 4 has a payout of 0, so the 200 of level 3 still apply.
  const std::pair<int, int> goldAtLevel[] = {{0, 0}, {1, 100}, {2, 100}, {3, 200}, {4, 200}};
  for (const auto& [level, gold] : goldAtLevel)
    EXPECT_EQ(treasury->getPayoutForLevel(level), gold) << "at level " << level;
}

// The player's guild has a hall, which starts at level 1.
struct OwnGuildBuildings : GuildBuildings {
  struct State {
    int level, resources;
  };

  // The player must be the current one before a message arrives, because the messages name a
  // building but no player.
  OwnGuildBuildings() {
    GuildBuildingBook::init();
    player = make<Character>(1, "Rowan");
    Character::setCurrent(player);
    hall = player->getGuildBuildingData(GuildBuildingRef::GUILD_BUILDING_HALL);
  }

  // Handles a message from the server about one of the buildings.
  static void receive(int building, const State& state) {
    // The resources travel as a long, while the type and the level are integers.
    GuildBuildingData::updateFromEsObject(ServerObject()
                                              .setInteger(GUILD_BUILDING_TYPE, building)
                                              .setInteger(GUILD_BUILDING_LEVEL, state.level)
                                              .setLong(GUILD_BUILDING_RESOURCES, state.resources));
  }
  static void receiveHall(const State& state) {
    receive(GuildBuildingRef::GUILD_BUILDING_HALL, state);
  }

  Ref<Character> player;
  // This is the player's own record and not a copy, so tests can keep it and see what each message
  // changes.
  Ref<GuildBuildingData> hall;
};

TEST_F(OwnGuildBuildings, ReportOnlyRealChanges) {
  int updates = 0;
  // The hall starts at level 1, so the first message is a change.
  hall->on(GuildBuildingData::BUILDING_UPDATE_EVENT, nullptr, [&] { ++updates; });

  receiveHall({.level = 2, .resources = 150});
  EXPECT_EQ(updates, 1);

  receiveHall({.level = 2, .resources = 150});
  EXPECT_EQ(updates, 1) << "the second message is the same as the first";
}

TEST_F(OwnGuildBuildings, IgnoreMessagesAboutBuildingsWithoutLevels) {
  const int portal = GuildBuildingRef::GUILD_BUILDING_PORTAL;

  // The player has no levels to update for the portal, and a message about it must not raise an
  // error.
  EXPECT_NO_THROW(receive(portal, {.level = 2, .resources = 150}));
}

// The hall reaches level 2 with 100 resources, and then level 4 with 900. There is no level 3.
TEST_F(OwnGuildBuildings, NeedResourcesForNextExistingLevel) {
  EXPECT_EQ(hall->resourcesToNextLevel(), 100);

  receiveHall({.level = 2, .resources = 150});
  // Resources are a running total that isn't used up by an upgrade. Of the 900 for level 4, the
  // 150 already given are subtracted, which leaves 750.
  EXPECT_EQ(hall->resourcesToNextLevel(), 900 - 150);

  // Distinguishes the highest level from one that needs 0 more resources.
  constexpr int noNextLevel = -1;
  receiveHall({.level = 4, .resources = 900});
  EXPECT_EQ(hall->resourcesToNextLevel(), noNextLevel);
}

// Members reach level 2 with 100 donated resources, and level 3 with 300.
struct GuildReputation : testing::Test {
  GuildReputation() {
    // The levels are out of order, so the tests fail if the book relies on the order of the file.
    load<GuildReputationBook>("GuildReputation.xml", R"(<x><reputations>
      <reputation level="3" resourcesDonated="300"/>
      <reputation level="1" resourcesDonated="50"/>
      <reputation level="2" resourcesDonated="100"/></reputations></x>)");
    reputation = GuildReputationBook::repRef();
  }

  Record<GuildReputationRef> reputation;
};

TEST_F(GuildReputation, RisesWithDonatedResources) {
  // A level begins at exactly its amount: 99.5 is still too little for level 2, 100 is enough, and
  // 299 is one short of level 3. Larger amounts stay at the last level.
  EXPECT_EQ(reputation->getRepLevelForResources(99.5), 1);
  EXPECT_EQ(reputation->getRepLevelForResources(100), 2);
  EXPECT_EQ(reputation->getRepLevelForResources(299), 2);
  EXPECT_EQ(reputation->getRepLevelForResources(1'000'000), 3);
}

// New members have level 1 at once, even though the data file demands 50 resources for it.
TEST_F(GuildReputation, StartsAtFirstLevel) {
  EXPECT_EQ(reputation->getRepLevelForResources(0), 1);
  // The first level costs 0 here too, so both methods agree and the 50 from the file has no
  // effect.
  EXPECT_EQ(reputation->getResourcesNeededForLevel(1), 0);
}

TEST_F(GuildReputation, NeedsResourcesForEachLevel) {
  EXPECT_EQ(reputation->getResourcesNeededForLevel(2), 100);
  EXPECT_EQ(reputation->getResourcesNeededForLevel(3), 300);
  // NaN doesn't even equal itself, so EXPECT_EQ couldn't check this. Callers can't detect a
  // missing level by comparison with a number either.
  EXPECT_TRUE(std::isnan(reputation->getResourcesNeededForLevel(4))) << "there is no such level";
}

TEST_F(GuildReputation, HasOneLevelWithoutData) {
  load<GuildReputationBook>("GuildReputation.xml", "<x/>");

  // Asks the book again, because the fixture fetched its reputation before this file was loaded.
  EXPECT_EQ(GuildReputationBook::repRef()->getRepLevelForResources(5), 1);
}

// Two locations with a gap at id 2, of which only the first has a short name.
struct GuildLocations : testing::Test {
  GuildLocations() {
    load<LocationBook>("LocationBook.xml", R"(<x>
      <location id="1" name="Europe" shortName="EU"/>
      <location id="3" name="Asia"/></x>)");
  }
};

TEST_F(GuildLocations, HaveNames) {
  EXPECT_EQ(LocationBook::lookup(1)->name(), "Europe");
  EXPECT_EQ(LocationBook::lookup(1)->shortName(), "EU");
  EXPECT_EQ(LocationBook::lookup(3)->shortName(), "???") << "the data file contains none";
}

// The list of locations goes through all ids below length(), and skips those that are missing.
TEST_F(GuildLocations, MayHaveGapsInTheirIds) {
  // The length is the highest id plus one, not the number of locations, which is 2. A loop over
  // the ids therefore meets null at 2 and must check for it.
  EXPECT_EQ(LocationBook::length(), 3 + 1);
  EXPECT_FALSE(LocationBook::lookup(2));
}

// Ids outside the range give a location with a placeholder name, unlike the gap at 2, which gives
// null.
TEST_F(GuildLocations, WithUnknownIdHaveNoName) {
  EXPECT_EQ(LocationBook::lookup(-1)->name(), "???");
  EXPECT_EQ(LocationBook::lookup(99)->name(), "???");
}

TEST(GuildFountain, HasPictureAndBoostsForEachType) {
  load<GuildFountainBook>("GuildFountainBook.xml", R"(<x><tabs>
    <tab id="2" type="tech" thumbnail="t.png"><boost boostID="5" spiritStoneCost="9"/></tab>
    </tabs></x>)");

  // Tabs are found by their type, not by their id, which is 2 here.
  const Record<GuildFountainTabRef> tab = GuildFountainBook::lookup("tech");
  // The file gives only the name of the picture, and the book adds the folder.
  EXPECT_EQ(tab->icon(), "zembo_assets/images/elementalboosts/thumbnail/t.png");
  EXPECT_EQ(tab->boosts().at(0).boostID, 5);
}

TEST(GuildFountain, IsEmptyWithoutDataFile) {
  // Tests share the files in XMLBook, so one left by an earlier test could otherwise fill the
  // book.
  XMLBook::clear();
  GuildFountainBook::init();

  EXPECT_EQ(GuildFountainBook::size(), 0);
}

}  // namespace
