/*
 * Turns server objects about guild raids and spirit wells into records, and works out the times
 * and percentages that depend on them. The factories for raids and wells take a zone id and fetch
 * the raid from GuildZoneBook, so that catalogue must be filled first. The other factories just
 * copy fields. Raid times arrive as the time left and are stored as dates on the server's clock,
 * so duration() and cooldown() count down without further updates.
 */
#include "model/raid/RevampedGuildRaidData.h"

#include "es/EsConstants.h"
#include "model/raid/GuildZoneBook.h"
#include "plugins/ServerPlugin.h"
#include "runtime/core/Numbers.h"
#include "runtime/display/Events.h"

using namespace EsConstants;

namespace {

// Returns the raid or spirit well in a zone. Each has the same id as its zone.
Record<RevampedGuildRaidRef> raidOfZone(int zoneID) {
  // raidRef() gives the raid of the zone's first tier, whatever tier the guild has reached.
  const Record<RevampedGuildZoneRef> zone = GuildZoneBook::lookup(zoneID);
  if (!zone) warnStaff("The guild zone " + std::to_string(zoneID) + " does not exist");
  return zone ? zone->raidRef() : nullptr;
}

// A whole of 0 gives 0 instead of a division by zero. The result isn't clamped, so 250 of 1000
// gives 25, but 1100 of 1000 gives 110.
int percent(double part, double whole) { return whole > 0 ? toInt(part * 100 / whole) : 0; }

}  // namespace

RevampedGuildRaidData::RevampedGuildRaidData(Record<RevampedGuildRaidRef> raidRef,
                                             const ServerObject& object)
    : raidRef_(std::move(raidRef)),
      guildRaidID_(object.getInteger(GUILD_ZONE_RAID_GUILDRAIDID)),
      health_(object.getInteger(GUILD_ZONE_RAID_HEALTH)),
      end_(ServerPlugin::getDate() + object.getNumber(GUILD_ZONE_RAID_DURATION)),
      cooldownEnd_(ServerPlugin::getDate() + object.getNumber(GUILD_ZONE_RAID_COOLDOWN)),
      isActive_(object.getBoolean(GUILD_ZONE_IS_ACTIVE)),
      tier_(object.getInteger(GUILD_ZONE_RAID_TIER, 0)) {}

Ref<RevampedGuildRaidData> RevampedGuildRaidData::fromEsObject(const ServerObject& object) {
  const int zoneID = object.getInteger(GUILD_ZONE_RAID_ID);
  const Record<RevampedGuildRaidRef> raid = raidOfZone(zoneID);
  return raid ? make<RevampedGuildRaidData>(raid, object) : nullptr;
}

// The raid's id doubles as its zone id, which is why it can serve as the key here. Falls back to
// the first tier if the catalogue has no upgrade for tier_.
Record<RevampedGuildRaidRef> RevampedGuildRaidData::tierRaidRef() const {
  const auto tier = GuildZoneBook::lookupUpgradeRef(raidRef_->id(), tier_);
  return tier ? tier->raidRef : raidRef_;
}

// If 60000 ms were left when the object was read, this returns 50000 ten seconds later.
double RevampedGuildRaidData::duration() const { return end_ - ServerPlugin::getDate(); }
double RevampedGuildRaidData::cooldown() const { return cooldownEnd_ - ServerPlugin::getDate(); }

// Stores the new date before dispatching, so that a listener that calls duration() already gets
// the new value.
void RevampedGuildRaidData::setDuration(double milliseconds) {
  end_ = ServerPlugin::getDate() + milliseconds;
  dispatch(event::change);
}

// Leaves isActive_ alone, so isOnCooldown() stays false while the raid is active, even with a
// cooldown set.
void RevampedGuildRaidData::setCooldown(double milliseconds) {
  cooldownEnd_ = ServerPlugin::getDate() + milliseconds;
  dispatch(event::change);
}

RevampedGuildRaidCharData RevampedGuildRaidCharData::fromEsObject(const ServerObject& object) {
  return {.guildRaidID = object.getInteger(GUILD_ZONE_RAID_CHAR_GUILD_RAID_ID),
          .damageContributed = object.getInteger(GUILD_ZONE_RAID_CHAR_DAMAGE_CONTRIBUTED)};
}

std::optional<RevampedGuildHoldpointData> RevampedGuildHoldpointData::fromEsObject(
    const ServerObject& object) {
  const int zoneID = object.getInteger(GUILD_ZONE_HOLDPOINT_ID);
  const Record<RevampedGuildRaidRef> well = raidOfZone(zoneID);
  // The methods below use raidRef without a null check, so a well without a catalogue entry must
  // not be returned.
  if (!well) return {};

  return RevampedGuildHoldpointData{
      .guildRaidID = object.getInteger(GUILD_ZONE_HOLDPOINT_GUILDHOLDPOINTID),
      .raidRef = well,
      .health = object.getInteger(GUILD_ZONE_HOLDPOINT_HEALTH),
      .healthPerHour = object.getInteger(GUILD_ZONE_HOLDPOINT_HEALTH_PER_HOUR),
      .lasthit = object.getNumber(GUILD_ZONE_HOLDPOINT_LAST_HIT),
      .lasthourly = object.getNumber(GUILD_ZONE_HOLDPOINT_LAST_HOURLY),
      .canLoot = object.getBoolean(GUILD_ZONE_HOLDPOINT_CAN_LOOT)};
}

// The catalogue gives the full health. With 1000 there and 750 left, the corruption is 250, or 25
// percent.
double RevampedGuildHoldpointData::corruption() const { return raidRef->health() - health; }

int RevampedGuildHoldpointData::corruptionPercent() const {
  return percent(corruption(), raidRef->health());
}

// Converted to a whole number separately from corruptionPercent(), so the two need not add up to
// exactly 100.
int RevampedGuildHoldpointData::healthPercent() const { return percent(health, raidRef->health()); }

RevampedGuildHoldpointCharData RevampedGuildHoldpointCharData::fromEsObject(
    const ServerObject& object) {
  return {.id = object.getInteger(GUILD_ZONE_CHAR_HOLDPOINT_ID),
          .guildHoldpointID = object.getInteger(GUILD_ZONE_CHAR_HOLDPOINT_HOLDPOINTID),
          .charID = object.getInteger(GUILD_ZONE_CHAR_HOLDPOINT_CHAR_ID),
          .lastCollect = object.getNumber(GUILD_ZONE_CHAR_HOLDPOINT_COLLECT_DATE)};
}

RevampedGuildRaidUpgradeData RevampedGuildRaidUpgradeData::fromEsObject(
    const ServerObject& object) {
  return {.raidID = object.getInteger(GUILD_ZONE_RAID_ID),
          .guildID = object.getInteger(GUILD_ID),
          .tier = object.getInteger(GUILD_ZONE_RAID_TIER),
          .currentStones = object.getNumber(GUILD_ZONE_RAID_UPGRADE_CONTRIBUTION)};
}

RevampedGuildleaderBoardData RevampedGuildleaderBoardData::fromEsob(const ServerObject& object) {
  return {.charID = object.getInteger(CHARACTER_ID),
          .playerName = object.getString(CHARACTER_NAME),
          .damageContributed = object.getInteger(GUILD_ZONE_RAID_CHAR_DAMAGE_CONTRIBUTED),
          .guildRaidID = object.getInteger(GUILD_ZONE_RAID_GUILDRAIDID)};
}
