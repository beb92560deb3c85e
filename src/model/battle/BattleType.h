#pragma once

// The types of battles. The server uses the same numbers.
struct BattleType {
  enum {
    TYPE_NODE = 1,
    TYPE_PVP_EVENT,
    TYPE_PVP_LIVE,
    TYPE_GVG_EVENT,
    TYPE_PVE_EVENT,
    TYPE_FVF_EVENT,
    TYPE_GVE_EVENT,
    TYPE_GUILD_RAID,
    TYPE_ARENA,
    TYPE_ARENA_GUILD,
    TYPE_DAILY_DUNGEON,
    TYPE_BOSS_PVP,
    TYPE_BATTLEFIELD
  };
};
