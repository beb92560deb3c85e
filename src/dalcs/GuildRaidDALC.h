/*
 * Sends the requests about guild raids, their holdpoints and loot, and raid upgrades. Nearly all
 * are plain senders that identify a raid or holdpoint by one integer, but the key for that integer
 * changes from action to action. The class keeps no raid data. RAID_JOIN and RAID_CONTRIBUTE have
 * codes but no sender here.
 */
#pragma once

#include "dalcs/DataAccess.h"
#include "es/EsConstants.h"

class GuildRaidDALC : public DALC<GuildRaidDALC, ServerPlugin::GUILDRAID_DALC> {
 public:
  // The codes skip 2, so they must be written out and can't be worked out from the position in the
  // list. The strings carry a GUILD_ prefix that the constants lack, and RAID_JOIN has no string.
  static constexpr Action RAID_SUMMON{0, "GUILD_RAID_SUMMON"}, RAID_JOIN{1},
      RAID_CONTRIBUTE{3, "GUILD_RAID_CONTRIBUTE"}, GET_RAID_DATA{4, "GUILD_GET_RAID_DATA"},
      GET_RAID_CHAR_DATA{5, "GUILD_GET_RAID_CHAR_DATA"},
      GET_UNIQUE_COMPLETED_GUILD_RAIDS{6, "GUILD_GET_UNIQUE_COMPLETED_RAIDS"},
      GET_HOLDPOINT_DATA{7, "GUILD_GET_HOLDPOINT_DATA"},
      GET_CHAR_HOLDPOINT_DATA{8, "GUILD_GET_CHAR_HOLDPOINT_DATA"},
      GET_HOLDPOINT_LOOT_DATA{9, "GUILD_GET_HOLDPOINT_LOOT_DATA"},
      GIVE_HOLDPOINT_LOOT{10, "GUILD_GIVE_HOLDPOINT_LOOT"},
      GET_CAN_LOOT_HOLDPOINT{11, "GUILD_CAN_LOOT_HOLDPOINT"},
      GET_ALL_GUILD_ZONE_DATA{12, "GUILD_GET_ALL_GUILD_ZONE_DATA"},
      GET_RAID_LEADERBOARD{13, "GUILD_GET_RAID_LEADERBOARD"},
      GET_ALL_HOLDPOINT_LOOT{14, "GUILD_GET_ALL_HOLDPOINT_LOOT"},
      GET_RAID_UPGRADE_DATA{15, "GUILD_GET_RAID_UPGRADE_DATA"},
      RAID_UPGRADE_CONTRIBUTE{16, "GUILD_RAID_UPGRADE_CONTRIBUTE"},
      RAID_UPGRADE_SUMMON{17, "GUILD_RAID_UPGRADE_SUMMON"};
  // Dispatched by this class when a raid battle has ended.
  static constexpr Name GUILD_RAID_BATTLE_COMPLETE{"GUILD_RAID_BATTLE_COMPLETE"};
  static inline DataAccess access{CLASS_ID};

  static constexpr Sender<int> doSummonRaid{RAID_SUMMON, EsConstants::GUILD_ZONE_RAID_ID};
  static constexpr Sender<int> doGetRaidData{GET_RAID_DATA, EsConstants::GUILD_ZONE_RAID_ID};
  // Uses a different key from doGetRaidData, although both take one integer. The compiler can't
  // catch an id of the wrong kind.
  static constexpr Sender<int> doGetRaidCharData{GET_RAID_CHAR_DATA,
                                                 EsConstants::GUILD_ZONE_RAID_GUILDRAIDID};
  static constexpr Sender<> doGetUniqueCompletedGuildRaids{GET_UNIQUE_COMPLETED_GUILD_RAIDS};
  static constexpr Sender<int> doGetHoldpointData{GET_HOLDPOINT_DATA,
                                                  EsConstants::GUILD_ZONE_HOLDPOINT_ID};
  // Holdpoint requests use three different keys: one for the holdpoint's data, this one for the
  // character's data and a third for loot.
  static constexpr Sender<int> doGetCharHoldpointData{
      GET_CHAR_HOLDPOINT_DATA, EsConstants::GUILD_ZONE_CHAR_HOLDPOINT_HOLDPOINTID};
  static constexpr Sender<int> doGetHoldpointLootData{
      GET_HOLDPOINT_LOOT_DATA, EsConstants::GUILD_ZONE_HOLDPOINT_LOOT_HOLDPOINT_ID};
  // Needs two ids, the loot key's first and the character key's second. Both are integers, so
  // swapped arguments would compile.
  static constexpr Sender<int, int> doGiveHoldpointLoot{
      GIVE_HOLDPOINT_LOOT, EsConstants::GUILD_ZONE_HOLDPOINT_LOOT_HOLDPOINT_ID,
      EsConstants::GUILD_ZONE_CHAR_HOLDPOINT_HOLDPOINTID};
  static constexpr Sender<int> doGetCanLootHoldpoint{
      GET_CAN_LOOT_HOLDPOINT, EsConstants::GUILD_ZONE_HOLDPOINT_LOOT_HOLDPOINT_ID};
  static constexpr Sender<> doGetAllGuildZoneData{GET_ALL_GUILD_ZONE_DATA};
  static constexpr Sender<int> doGetRaidLeaderboard{GET_RAID_LEADERBOARD,
                                                    EsConstants::GUILD_ZONE_RAID_ID};
  static constexpr Sender<> doGetAllHoldpointLoot{GET_ALL_HOLDPOINT_LOOT};
  static constexpr Sender<int> doGetRaidUpgradeData{GET_RAID_UPGRADE_DATA,
                                                    EsConstants::GUILD_ZONE_RAID_ID};
  // The raid's id comes first, then the amount as a double. Contributing and summoning are
  // separate actions for upgrades, 16 and 17.
  static constexpr Sender<int, double> doContributeToUpgradeRaid{
      RAID_UPGRADE_CONTRIBUTE, EsConstants::GUILD_ZONE_RAID_ID,
      EsConstants::GUILD_ZONE_RAID_UPGRADE_CONTRIBUTION};
  static constexpr Sender<int> doSummonUpgradeRaid{RAID_UPGRADE_SUMMON,
                                                   EsConstants::GUILD_ZONE_RAID_ID};
};

using GuildRaidDALCEvent = GuildRaidDALC;
