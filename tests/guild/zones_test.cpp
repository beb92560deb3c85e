// Tests the catalogue of the guild zones, and the records of their raids and spirit wells.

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

namespace {

// The first three are ids of zones that the fixture loads. MISSING is in no catalogue of the
// fixture, although the locked well requires it.
constexpr int COURT = 1, WELL = 2, LOCKED_WELL = 5, MISSING = 3;
constexpr int HEALTH_IN_TIER_0 = 600, HEALTH_IN_TIER_1 = 1800;  // of the raid in the Court

class GuildZones : public testing::Test {
 protected:
  // Provides the pets and the zone files before the catalogue, because the zones refer to files by
  // name and the battles refer to pets by id.
  GuildZones() {
    load<PetBook>("PetBook.xml", "<x><pets><pet id='1' name='moss'/></pets></x>");
    putFile("Raid.xml", R"(<x>
      <upgrade tier="0" stoneCost="12.7"><raid name="Court" health="600">
        <battles>
          <battle name="Easy" raidDamage="25" honor="1">
            <pets><pet id="1"/><pet id="1" wave="2"/></pets></battle>
          <battle name="Hard"><pets/></battle></battles>
        <points><reward min="5" max="9"/><reward min="10"/></points></raid></upgrade>
      <upgrade tier="1" name="Appeal"><raid name="Court II" health="1800"/></upgrade></x>)");
    putFile("Well.xml",
            R"(<x name="File" tier="3"><raid type="HoldPoint" name="Well" health="1000"/></x>)");
    loadZones(R"(
      <zone id="1" xml="Raid.xml" hitbox="10,20"/>
      <zone id="2" xml="Well.xml" requiredZones="0"/>
      <zone id="5" xml="Well.xml" requiredZones="3,4"/>)");
  }

  // Registers the text under a file name, so that a zone can refer to it without a file on disk.
  static void putFile(const char* name, const char* text) {
    XMLBook::addXML(name, std::string_view(text));
  }
  // Replaces the catalogue rather than adding to it. A zone that the fixture has loaded is gone if
  // a test calls this again without it.
  static void loadZones(const std::string& zones) {
    const std::string book = R"(<x><guild width="900"/><guild width="1600" height="420"/>
      <guildZones>)" + zones +
                             "</guildZones></x>";
    load<GuildZoneBook>("GuildZoneBook.xml", book.c_str());
  }
};

TEST_F(GuildZones, HaveHitboxAndTiers) {
  const Record<RevampedGuildZoneRef> court = GuildZoneBook::lookup(COURT);

  EXPECT_EQ(court->name(), "Court");
  // The file gives only the position, so the size of 140 by 140 is the default.
  EXPECT_EQ(court->hitbox(), (Rect{10, 20, 140, 140}));
  // The file says 12.7, and the fraction is dropped instead of rounded up.
  EXPECT_EQ(court->upgrades()[0]->stoneCost, 12);
  EXPECT_EQ(GuildZoneBook::lookupUpgradeRef(COURT, 1)->raidRef->name(), "Court II");
}

TEST_F(GuildZones, AreOnLastMapOfFile) { EXPECT_EQ(GuildZoneBook::worldRef()->width(), 1600); }

TEST_F(GuildZones, ReturnNullForUnknownTierOrZone) {
  // The Court has tiers 0 and 1, so 2 is the first one beyond the end.
  EXPECT_FALSE(GuildZoneBook::lookupUpgradeRef(COURT, 2));
  EXPECT_FALSE(GuildZoneBook::lookupUpgradeRef(MISSING, 0));
}

// A zone file can't be used if a tier has no raid, or if a battle has no enemies.
TEST_F(GuildZones, WithUnusableFilesAreSkipped) {
  // The first tier is complete and only the second lacks its raid, which is enough to make the
  // whole file unusable.
  putFile("TierWithoutRaid.xml", "<x><upgrade tier='0'><raid/></upgrade><upgrade tier='1'/></x>");
  // What is missing is the pets element. The battle "Hard" of the Court has an empty one, and that
  // file loads.
  putFile("BattleWithoutPets.xml", "<x><raid><battles><battle/></battles></raid></x>");
  // Drops warnings from the fixture's own loading, which would spoil the count below.
  Project::WARNINGS.clear();

  loadZones(R"(
    <zone id="1" xml="Raid.xml"/>
    <zone id="2" xml="MissingFile.xml"/>
    <zone id="3" xml="TierWithoutRaid.xml"/>
    <zone id="4" xml="BattleWithoutPets.xml"/>)");

  EXPECT_TRUE(GuildZoneBook::lookup(1));
  for (int unusable : {2, 3, 4}) EXPECT_FALSE(GuildZoneBook::lookup(unusable)) << unusable;
  EXPECT_EQ(Project::WARNINGS.size(), 3) << "one for each of these files";
}

TEST_F(GuildZones, WithImpossibleIdCauseWarning) {
  Project::WARNINGS.clear();

  loadZones("<zone id='-1' xml='Raid.xml'/>");

  EXPECT_THAT(Project::WARNINGS, testing::ElementsAre(testing::HasSubstr("impossible id -1")));
}

TEST_F(GuildZones, RaidHasBattlesWithWaves) {
  const auto& battles = GuildZoneBook::lookup(COURT)->raidRef()->battles();

  // One pet names no wave and the other names wave 2, so the highest number is 2.
  EXPECT_EQ(battles[0]->maxWaveNumber(), 2);
  // Battles are numbered from 0 by their position in the file. Their raid id is the id of the
  // zone.
  EXPECT_EQ(battles[1]->id(), 1);
  EXPECT_EQ(battles[1]->raidID(), COURT);
}

TEST_F(GuildZones, LastRaidRewardHasNoUpperLimit) {
  const auto& rewards = GuildZoneBook::lookup(COURT)->raidRef()->rewards();

  // The rewards cover 5 to 9 and 10 upwards. 4 lies below both and gets none, while two billion,
  // which still fits into a 32-bit integer, gets the second.
  EXPECT_FALSE(rewards.getRewardRef(4)) << "less than the first reward needs";
  EXPECT_EQ(rewards.getRewardRef(2'000'000'000), &rewards.rewards()[1]);
}

TEST_F(GuildZones, WellIsNamedAfterItsRaidAndHasOnlyFirstTier) {
  const Record<RevampedGuildZoneRef> well = GuildZoneBook::lookup(WELL);

  ASSERT_EQ(well->upgrades().size(), 1u);
  // The file has no upgrade elements, so its raid becomes the only tier. The tier 3 and the name
  // "File" on the root element are ignored.
  EXPECT_EQ(well->upgrades()[0]->tier, 0);
  EXPECT_EQ(well->upgrades()[0]->name, "Well");
}

TEST_F(GuildZones, RaidTypeIgnoresCase) {
  EXPECT_EQ(GuildZoneBook::lookup(WELL)->raidRef()->type(), RevampedGuildRaidRef::TYPE_HOLD);
  // The whole word has to match. A text that merely contains "holdpoint" is read as an ordinary
  // raid.
  EXPECT_EQ(RevampedGuildRaidRef::typeFromString("RaidHoldpoint"), RevampedGuildRaidRef::TYPE_RAID);
}

TEST_F(GuildZones, UnlockAfterAllRequiredZones) {
  EXPECT_FALSE(GuildZoneBook::lookup(COURT)->isLocked({}));
  // The well's requirement of 0 stands for no zone, so it is open even if nothing has been
  // completed.
  EXPECT_FALSE(GuildZoneBook::lookup(WELL)->isLocked({}));
  // Zone 4 is still missing here. In the next line both required zones are present, and neither
  // their order nor the extra zone matters.
  EXPECT_TRUE(GuildZoneBook::lookup(LOCKED_WELL)->isLocked({3, 9}));
  EXPECT_FALSE(GuildZoneBook::lookup(LOCKED_WELL)->isLocked({4, 1, 3}));
}

// A raid in the Court that lasts for another 61.5 seconds.
struct GuildRaid : GuildZones {
  static constexpr double SECOND = 1000;

  static ServerObject message(int zone) {
    return ServerObject()
        .setInteger(GUILD_ZONE_RAID_ID, zone)
        .setInteger(GUILD_ZONE_RAID_GUILDRAIDID, 44)
        .setInteger(GUILD_ZONE_RAID_HEALTH, 100)
        .setLong(GUILD_ZONE_RAID_DURATION, 61'500)
        .setLong(GUILD_ZONE_RAID_COOLDOWN, 0)
        .setBoolean(GUILD_ZONE_IS_ACTIVE, true);
  }

  GuildRaid() {
    // Sets the clock before the message is read, because the raid counts down from that moment.
    setTime(0);
    raid = RevampedGuildRaidData::fromEsObject(message(COURT));
  }

  // Sets the server's clock to this many milliseconds after the start of the test.
  static void setTime(double milliseconds) {
    constexpr double start = 1.7e12;  // any date
    ServerPlugin::setDate(start + milliseconds, "1.0");
  }

  Ref<RevampedGuildRaidData> raid;
};

TEST_F(GuildRaid, IsNullForUnknownZone) {
  EXPECT_FALSE(RevampedGuildRaidData::fromEsObject(message(MISSING)));
}

TEST_F(GuildRaid, GetsHarderWithItsTier) {
  EXPECT_EQ(raid->tierRaidRef()->health(), HEALTH_IN_TIER_0);

  // The raid's data follow the tier at once: health rises from 600 to 1800 without another message
  // from the server.
  raid->setTier(1);
  EXPECT_EQ(raid->tierRaidRef()->health(), HEALTH_IN_TIER_1);
}

TEST_F(GuildRaid, WithUnknownTierIsAsInFirstTier) {
  constexpr int unknownTier = 9;
  raid->setTier(unknownTier);

  // An unknown tier falls back to tier 0 instead of giving null, so callers still get a raid.
  EXPECT_EQ(raid->tierRaidRef()->health(), HEALTH_IN_TIER_0);
}

TEST_F(GuildRaid, CountsDownWithoutListeners) {
  // The tolerance is 50 milliseconds. After 60 of the 61.5 seconds, 1.5 must be left, although
  // nothing listens to the raid.
  EXPECT_NEAR(raid->duration(), 61.5 * SECOND, 50);

  setTime(60 * SECOND);

  EXPECT_NEAR(raid->duration(), 1.5 * SECOND, 50);
}

TEST_F(GuildRaid, CoolsDownAfterItsEnd) {
  EXPECT_FALSE(raid->isOnCooldown());

  // The message describes an active raid without a cooldown, so both values have to be changed to
  // reach this state.
  raid->setIsActive(false);
  raid->setCooldown(5 * SECOND);
  EXPECT_TRUE(raid->isOnCooldown());

  setTime(6 * SECOND);
  EXPECT_FALSE(raid->isOnCooldown());
}

// Ending a raid takes two calls. Only the second reports the change, when the raid is complete.
TEST_F(GuildRaid, ReportsEndOnce) {
  int changes = 0;
  raid->on(event::change, nullptr, [&] { ++changes; });

  raid->setIsActive(false);
  EXPECT_EQ(changes, 0);

  raid->setCooldown(5 * SECOND);
  EXPECT_EQ(changes, 1);
}

struct SpiritWell : GuildZones {
  static ServerObject message(int zone, int health) {
    ServerObject message;
    // The tests don't look at these values, so they share an arbitrary number.
    for (auto key : {GUILD_ZONE_HOLDPOINT_HEALTH_PER_HOUR, GUILD_ZONE_HOLDPOINT_GUILDHOLDPOINTID,
                     GUILD_ZONE_HOLDPOINT_LAST_HIT, GUILD_ZONE_HOLDPOINT_LAST_HOURLY})
      message.setInteger(key, 1);
    return message.setInteger(GUILD_ZONE_HOLDPOINT_ID, zone)
        .setInteger(GUILD_ZONE_HOLDPOINT_HEALTH, health)
        .setBoolean(GUILD_ZONE_HOLDPOINT_CAN_LOOT, true);
  }
};

TEST_F(SpiritWell, IsNullForUnknownZone) {
  EXPECT_FALSE(RevampedGuildHoldpointData::fromEsObject(message(MISSING, 1)));
}

TEST_F(SpiritWell, RoundsHealthAndCorruptionDown) {
  const auto well = RevampedGuildHoldpointData::fromEsObject(message(WELL, 159));

  ASSERT_TRUE(well);
  // 159 of 1000 health is 15.9 percent and the corruption of 841 is 84.1 percent. Each is rounded
  // down on its own, so together they show 99 rather than 100.
  EXPECT_EQ(well->corruption(), 1000 - 159);
  EXPECT_EQ(well->healthPercent(), 15);
  EXPECT_EQ(well->corruptionPercent(), 84);
}

}  // namespace
