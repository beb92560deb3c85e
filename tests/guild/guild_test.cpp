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

ServerObject guild() {
  ServerObject guild;
  for (auto key : {GUILD_ID, GUILD_RECRUITMENT_STARS, GUILD_MAXMEMBERS, GUILD_NUMMEMBERS,
                   GUILD_NUM_APPLICATIONS, GUILD_ANNOUNCEMENTS_POST_DATE})
    guild.setInteger(key, 7);
  for (auto key : {GUILD_NAME, GUILD_INITIALS, GUILD_LEADER, GUILD_ANNOUNCEMENTS})
    guild.setString(key, "Owls");
  return guild.setIntegers(GUILD_MEMBERPERMISSIONS, {3, 1})
      .setIntegers(GUILD_SOLDIERPERMISSIONS, {4})
      .setIntegers(GUILD_OFFICERPERMISSIONS, {5});
}

TEST(Guild, RanksHaveTheirPermissions) {
  EXPECT_FALSE(GuildData::fromEsObject({}));
  const auto owls = GuildData::fromEsObject(ServerObject().setObject(GUILD_DATAOBJ, guild()));
  EXPECT_EQ(owls->hallLevel, 1);
  EXPECT_FALSE(owls->isOpen);
  std::string may;
  for (int rank = -1; rank <= 5; ++rank)
    for (int permission : {3, 4, 5, 42})
      if (owls->hasPermission(rank, permission))
        may += " " + std::to_string(rank) + ":" + std::to_string(permission);
  EXPECT_EQ(may, " 1:3 1:4 1:5 1:42 2:5 3:4 4:3");

  EXPECT_EQ(GuildRankData::getRankName(GuildRankData::RANK_SOLDIER), "Member");
  EXPECT_EQ(GuildRankData::rankTag(GuildRankData::RANK_MEMBER), "[R]");
  for (int nobody : {-1, 0, 5}) EXPECT_EQ(GuildRankData::rankTag(nobody), "") << nobody;
}

// Ticking a permission must not grant it before it is saved.
TEST(Guild, EditingPermissionsLeavesGuildUnchanged) {
  const auto owls = GuildData::fromEsObject(ServerObject().setObject(GUILD_DATAOBJ, guild()));
  GuildRankData recruits(GuildRankData::RANK_MEMBER, owls->permissionsMember);
  recruits.addPermission(2);
  recruits.addPermission(1);
  EXPECT_THAT(recruits.permissions(), ElementsAre(3, 1, 2));
  recruits.removePermission(3);
  recruits.addPermission(3);
  EXPECT_THAT(recruits.permissions(), ElementsAre(1, 2, 3));
  EXPECT_THAT(owls->permissionsMember, ElementsAre(3, 1));
}

TEST(Guild, TreasuryPaysOncePerDay) {
  const double midnight = 86'400'000.0 * 20'000;
  ServerPlugin::setDate(midnight + 3'600'000, "1.0");
  GuildPlayerData member;
  member.lastTreasuryCollect = midnight;
  EXPECT_FALSE(member.canCollectFromTreasury());
  member.lastTreasuryCollect = midnight - 1;
  EXPECT_TRUE(member.canCollectFromTreasury());
}

class Buildings : public testing::Test {
 protected:
  Buildings() {
    load<MaterialBook>("MaterialBook.xml", R"(<x><materials><material id="1" name="a"/>
      <material id="2" name="b"/></materials></x>)");
    XMLBook::addXML("GuildTrainingGroundBook.xml", std::string_view("<x><training/></x>"));
    XMLBook::addXML("GuildTradingPostBook.xml", std::string_view(R"(<x><trading>
      <slotSizes><upgrade level="5"><slotSize size="4"/></upgrade><upgrade level="1"><slotSize size="2"/></upgrade>
        <upgrade level="3"><slotSize size="3"/></upgrade><upgrade level="6"><slotSize size="0"/></upgrade></slotSizes>
      <slotItems><upgrade level="2">
        <slotItem itemID="1" itemType="Material" itemQty="3"/><slotItem itemID="1" itemType="material" itemQty="9"/>
        <slotItem itemID="7" itemType="material"/><slotItem itemID="2" itemType="material"/>
        <slotItem itemID="1" itemType="material" itemQty="4"/></upgrade></slotItems></trading></x>)"));
    XMLBook::addXML("GuildTreasuryBook.xml", std::string_view(R"(<x><treasury><payout>
      <upgrade level="1"><payout gold="100"/></upgrade><upgrade level="3"><payout gold="200"/></upgrade>
      <upgrade level="0"><payout gold="5"/></upgrade><upgrade level="4"><payout gold="0"/></upgrade>
      </payout></treasury></x>)"));
    load<GuildBuildingBook>("GuildHallBook.xml", R"(<x><hall>
      <upgrades><upgrade level="1" frame="2"/><upgrade level="2" resources="100"/><upgrade level="4" resources="900"/></upgrades>
      <messages><upgrade level="2"><message desc="Old"/></upgrade>
        <upgrade level="2"><message desc="More room"/><message desc="Tea"/></upgrade><upgrade level="9"/></messages>
      <guildSizes><upgrade><guildSize max="30"/></upgrade><upgrade><guildSize max="20"/></upgrade></guildSizes>
      </hall></x>)");
  }
  ~Buildings() override { Character::setCurrent(nullptr); }

  template <class T>
  static std::shared_ptr<const T> building(int type) {
    return std::dynamic_pointer_cast<const T>(GuildBuildingBook::lookup(type));
  }
};

TEST_F(Buildings, ReadLevelsFromData) {
  const Record<GuildBuildingRef> hall =
      GuildBuildingBook::lookup(GuildBuildingRef::GUILD_BUILDING_HALL);
  EXPECT_EQ(hall->maxLevel(), 4);
  EXPECT_EQ(hall->upgradeLevels().lookup(1)->frame, 2);
  EXPECT_THAT(hall->upgradeLevels().lookup(2)->messages, ElementsAre("More room", "Tea"));
  EXPECT_EQ(GuildBuildingBook::maxGuildSize(), 20);
  for (int type : {-1, 1, 5, 99}) {
    EXPECT_EQ(GuildBuildingBook::lookup(type)->type(), type);
    EXPECT_FALSE(GuildBuildingBook::lookup(type)->canUpgrade()) << type;
    EXPECT_EQ(GuildBuildingBook::lookup(type)->maxLevel(), 0) << type;
  }
}

TEST_F(Buildings, UnlockStoreSlotsByLevel) {
  const auto post = building<GuildBuildingStoreRef>(GuildBuildingRef::GUILD_BUILDING_TRADING);
  const int slots[] = {0, 2, 2, 3, 3, 4, 0};
  for (int level = 0; level <= 6; ++level)
    EXPECT_EQ(post->getSlotsUnlockedAtLevel(level), slots[level]) << level;
  const int levels[] = {1, 1, 3, 5, 0};
  for (int slot = 0; slot <= 4; ++slot)
    EXPECT_EQ(post->getLevelRequiredToUnlockSlot(slot), levels[slot]) << slot;
  EXPECT_EQ(post->getMaxSlotSize(), 4);
  std::string goods;
  for (const Ref<ItemData>& item : post->items(2))
    goods += item->itemRef()->name() + std::to_string(item->qty());
  EXPECT_EQ(goods, "a3b0a4");
  EXPECT_THAT(post->items(1), IsEmpty());

  const auto yard = building<GuildBuildingStoreRef>(GuildBuildingRef::GUILD_BUILDING_TRAINING);
  EXPECT_EQ(yard->getMaxSlotSize(), 1);
  EXPECT_EQ(yard->getLevelRequiredToUnlockSlot(0), 0);
}

TEST_F(Buildings, TreasuryPayoutDependsOnLevel) {
  const auto vault = building<GuildBuildingTreasuryRef>(GuildBuildingRef::GUILD_BUILDING_TREASURY);
  const int gold[] = {0, 100, 100, 200, 200};
  for (int level = 0; level <= 4; ++level)
    EXPECT_EQ(vault->getPayoutForLevel(level), gold[level]) << level;
}

TEST_F(Buildings, FollowUpdatesFromServer) {
  const Ref<Character> player = make<Character>(1, "Rowan");
  Character::setCurrent(player);
  const auto tell = [](int type, int level, int resources) {
    GuildBuildingData::updateFromEsObject(ServerObject()
                                              .setInteger(GUILD_BUILDING_TYPE, type)
                                              .setInteger(GUILD_BUILDING_LEVEL, level)
                                              .setLong(GUILD_BUILDING_RESOURCES, resources));
  };
  const Ref<GuildBuildingData> hall = player->getGuildBuildingData(0);
  int updates = 0;
  hall->on(GuildBuildingData::BUILDING_UPDATE_EVENT, nullptr, [&] { ++updates; });
  EXPECT_EQ(hall->resourcesToNextLevel(), 100);
  tell(0, 1, 0);
  EXPECT_EQ(updates, 0);
  tell(0, 2, 150);
  tell(0, 2, 150);
  tell(5, 2, 150);  // building 5 has no levels
  EXPECT_EQ(updates, 1);
  EXPECT_EQ(hall->resourcesToNextLevel(), 750);  // level 3 is missing from the data
  tell(0, 4, 900);
  EXPECT_EQ(hall->resourcesToNextLevel(), -1);
}

TEST(Reputation, DependsOnDonatedResources) {
  load<GuildReputationBook>("GuildReputation.xml", R"(<x><reputations>
    <reputation level="3" resourcesDonated="300"/><reputation level="1" resourcesDonated="50"/>
    <reputation level="2" resourcesDonated="100"/></reputations></x>)");
  const Record<GuildReputationRef> table = GuildReputationBook::repRef();
  const std::pair<double, int> reached[] = {{-1, 0},  {0, 1},   {99.5, 1},
                                            {100, 2}, {299, 2}, {1'000'000, 3}};
  for (const auto& [resources, level] : reached)
    EXPECT_EQ(table->getRepLevelForResources(resources), level) << resources;
  EXPECT_EQ(table->getResourcesNeededForLevel(1), 0);
  EXPECT_EQ(table->getResourcesNeededForLevel(3), 300);
  for (int none : {0, 4}) EXPECT_TRUE(std::isnan(table->getResourcesNeededForLevel(none))) << none;

  load<GuildReputationBook>("GuildReputation.xml", "<x/>");
  EXPECT_EQ(GuildReputationBook::repRef()->getRepLevelForResources(5), 1);
}

TEST(GuildLocations, AreFoundById) {
  load<LocationBook>("LocationBook.xml", R"(<x><location id="1" name="Europe" shortName="EU"/>
    <location id="3" name="Asia"/></x>)");
  EXPECT_EQ(LocationBook::length(), 4);
  EXPECT_EQ(LocationBook::lookup(1)->shortName(), "EU");
  EXPECT_EQ(LocationBook::lookup(3)->shortName(), "???");
  EXPECT_FALSE(LocationBook::lookup(2));
  for (int none : {-1, 4}) EXPECT_EQ(LocationBook::lookup(none)->name(), "???") << none;
}

TEST(GuildFountain, DataFileMayBeMissing) {
  load<GuildFountainBook>("GuildFountainBook.xml", R"(<x><tabs><tab id="2" type="tech"
    thumbnail="t.png"><boost boostID="5" spiritStoneCost="9"/></tab></tabs></x>)");
  EXPECT_EQ(GuildFountainBook::lookup("tech")->icon(),
            "zembo_assets/images/elementalboosts/thumbnail/t.png");
  EXPECT_EQ(GuildFountainBook::lookup("tech")->boosts()[0].boostID, 5);
  XMLBook::clear();
  GuildFountainBook::init();
  EXPECT_EQ(GuildFountainBook::size(), 0);
}

}  // namespace
