#include <gmock/gmock.h>

#include "../Load.h"
#include "Project.h"
#include "es/EsConstants.h"
#include "model/pet/PetBook.h"
#include "model/raid/GuildZoneBook.h"
#include "model/raid/RevampedGuildRaidData.h"
#include "model/zone/ZoneBook.h"
#include "plugins/ServerPlugin.h"
#include "runtime/display/Events.h"

using namespace EsConstants;
using testing::IsEmpty;

namespace {

class GuildZones : public testing::Test {
 protected:
  GuildZones() {
    load<PetBook>("PetBook.xml", "<x><pets><pet id='1' name='a'/></pets></x>");
    file("Raid.xml", R"(<x><upgrade tier="0" stoneCost="12.7"><raid name="Court" health="600">
        <battles><battle name="Easy" raidDamage="25" honor="1"><pets><pet id="1"/><pet id="1" wave="2"/></pets></battle>
          <battle name="Hard"><pets/></battle></battles>
        <points><reward min="5" max="9"/><reward min="10"/></points></raid></upgrade>
      <upgrade tier="1" name="Appeal"><raid name="Court II" health="1800"/></upgrade></x>)");
    file("Well.xml",
         R"(<x name="File" tier="3"><raid type="HoldPoint" name="Well" health="1000"/></x>)");
    file("NoPets.xml", "<x><raid><battles><battle/></battles></raid></x>");
    file("NoRaid.xml", "<x><upgrade tier='0'><raid/></upgrade><upgrade tier='1'/></x>");
    Project::WARNINGS.clear();
    load<GuildZoneBook>("GuildZoneBook.xml",
                        R"(<x><guild width="900"/><guild width="1600" height="420"/>
      <guildZones><zone id="1" xml="Raid.xml" hitbox="10,20"/>
        <zone id="2" xml="Well.xml" requiredZones="0"/><zone id="5" xml="Well.xml" requiredZones="3,4"/>
        <zone id="6" xml="None.xml"/><zone id="7" xml="NoPets.xml"/><zone id="8" xml="NoRaid.xml"/>
        <zone id="-1" xml="Well.xml"/></guildZones></x>)");
  }

  static void file(const char* name, const char* text) {
    XMLBook::addXML(name, std::string_view(text));
  }
  static ServerObject raid(int zone) {
    return ServerObject()
        .setInteger(GUILD_ZONE_RAID_ID, zone)
        .setInteger(GUILD_ZONE_RAID_GUILDRAIDID, 44)
        .setInteger(GUILD_ZONE_RAID_HEALTH, 100)
        .setLong(GUILD_ZONE_RAID_DURATION, 61'500)
        .setLong(GUILD_ZONE_RAID_COOLDOWN, 0)
        .setBoolean(GUILD_ZONE_IS_ACTIVE, true);
  }
  static ServerObject well(int zone, int health) {
    ServerObject object;
    for (auto key : {GUILD_ZONE_HOLDPOINT_HEALTH_PER_HOUR, GUILD_ZONE_HOLDPOINT_GUILDHOLDPOINTID,
                     GUILD_ZONE_HOLDPOINT_LAST_HIT, GUILD_ZONE_HOLDPOINT_LAST_HOURLY})
      object.setInteger(key, 1);
    return object.setInteger(GUILD_ZONE_HOLDPOINT_ID, zone)
        .setInteger(GUILD_ZONE_HOLDPOINT_HEALTH, health)
        .setBoolean(GUILD_ZONE_HOLDPOINT_CAN_LOOT, true);
  }
};

TEST_F(GuildZones, ReadTheirFiles) {
  EXPECT_EQ(GuildZoneBook::worldRef()->width(), 1600);
  EXPECT_EQ(GuildZoneBook::size(), 6);
  EXPECT_EQ(Project::WARNINGS.size(), 4u);  // three broken files and an invalid id
  const Record<RevampedGuildZoneRef> court = GuildZoneBook::lookup(1);
  EXPECT_EQ(court->name(), "Court");
  EXPECT_EQ(court->hitbox(), (Rect{10, 20, 140, 140}));
  EXPECT_EQ(court->upgrades()[0]->stoneCost, 12);
  EXPECT_EQ(GuildZoneBook::lookupUpgradeRef(1, 1)->raidRef->name(), "Court II");
  EXPECT_FALSE(GuildZoneBook::lookupUpgradeRef(1, 2));
  EXPECT_FALSE(GuildZoneBook::lookupUpgradeRef(3, 0));

  const RevampedGuildRaidRef& raid = *court->raidRef();
  EXPECT_EQ(raid.battles()[0]->maxWaveNumber(), 2);
  EXPECT_EQ(raid.battles()[1]->id(), 1);
  EXPECT_EQ(raid.battles()[1]->raidID(), 1);
  EXPECT_EQ(raid.rewards().getRewardRef(2'000'000'000), &raid.rewards().rewards()[1]);
  EXPECT_FALSE(raid.rewards().getRewardRef(4));

  const Record<RevampedGuildZoneRef> spring = GuildZoneBook::lookup(2);
  ASSERT_EQ(spring->upgrades().size(), 1u);
  EXPECT_EQ(spring->upgrades()[0]->tier, 0);
  EXPECT_EQ(spring->upgrades()[0]->name, "Well");
  EXPECT_EQ(spring->raidRef()->type(), RevampedGuildRaidRef::TYPE_HOLD);
  EXPECT_EQ(RevampedGuildRaidRef::typeFromString("RaidHoldpoint"), RevampedGuildRaidRef::TYPE_RAID);
}

TEST_F(GuildZones, UnlockAfterRequiredZones) {
  EXPECT_FALSE(GuildZoneBook::lookup(1)->isLocked({}));
  EXPECT_FALSE(GuildZoneBook::lookup(2)->isLocked({}));
  EXPECT_TRUE(GuildZoneBook::lookup(5)->isLocked({3, 9}));
  EXPECT_FALSE(GuildZoneBook::lookup(5)->isLocked({4, 1, 3}));
}

TEST_F(GuildZones, RaidsHaveTimeLimitAndCooldown) {
  const double now = 86'400'000.0 * 20'000;
  const auto at = [=](double seconds) { ServerPlugin::setDate(now + seconds * 1000, "1.0"); };
  at(0);
  EXPECT_FALSE(RevampedGuildRaidData::fromEsObject(raid(3)));
  const auto court = RevampedGuildRaidData::fromEsObject(raid(1));
  EXPECT_EQ(court->tierRaidRef()->health(), 600);
  court->setTier(1);
  EXPECT_EQ(court->tierRaidRef()->health(), 1800);
  court->setTier(9);
  EXPECT_EQ(court->tierRaidRef(), court->raidRef());
  EXPECT_FALSE(court->isOnCooldown());
  EXPECT_NEAR(court->duration(), 61'500, 50);

  // The countdown runs even without listeners.
  at(60);
  EXPECT_NEAR(court->duration(), 1'500, 50);
  int changes = 0;
  court->on(event::change, nullptr, [&] { ++changes; });
  court->setIsActive(false);
  court->setCooldown(5'000);
  EXPECT_EQ(changes, 1);
  EXPECT_TRUE(court->isOnCooldown());
  at(66);
  EXPECT_FALSE(court->isOnCooldown());
}

TEST_F(GuildZones, WellsShowHealthAndCorruption) {
  EXPECT_FALSE(RevampedGuildHoldpointData::fromEsObject(well(3, 1)));
  const auto spring = RevampedGuildHoldpointData::fromEsObject(well(2, 159));
  ASSERT_TRUE(spring);
  EXPECT_EQ(spring->healthPercent(), 15);
  EXPECT_EQ(spring->corruption(), 841);
  EXPECT_EQ(spring->corruptionPercent(), 84);
}

}  // namespace
