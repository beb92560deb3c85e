/*
 * Builds the requests for four kinds of event, one class for each kind. A class pairs its action
 * codes with senders; calling a sender stores the arguments under the listed EsConstants keys, in
 * the order of the template types, and sends them with its action. The classes share no state:
 * each has its own access object, made with its own CLASS_ID. Codes are numbered separately in
 * each class, so a code has a meaning only together with the class id.
 */
#pragma once

#include "dalcs/DataAccess.h"
#include "es/EsConstants.h"

// Types of events that the server supports but the game doesn't offer.

class GvGDALC : public DALC<GvGDALC, ServerPlugin::GVG_DALC> {
 public:
  // These codes hold only within this class. The loot check is 9 here, but 2 in PvEDALC and
  // FvFDALC and 6 in GvEDALC, so a code can't be carried over from one class to another.
  static constexpr Action EVENT_ENTER{0, "EVENT_ENTER"}, EVENT_FLEE{1, "EVENT_FLEE"},
      EVENT_REPICK{2, "EVENT_REPICK"}, EVENT_BATTLE{3, "EVENT_BATTLE"},
      EVENT_BRACKET{4, "EVENT_BRACKET"}, EVENT_LOOT{5, "EVENT_LOOT"},
      EVENT_GUILD_RANK{6, "EVENT_GUILD_RANK"}, EVENT_GUILD_POINTS{7, "EVENT_GUILD_POINTS"},
      EVENT_PLAYER_RANK{8, "EVENT_PLAYER_RANK"}, EVENT_LOOT_CHECK{9, "EVENT_LOOT_CHECK"};
  static inline DataAccess access{CLASS_ID};

  // Entering takes no arguments here, unlike in the other three classes, which send a list of
  // pets.
  static constexpr Sender<> doEventEnter{EVENT_ENTER};
  static constexpr Sender<> doEventFlee{EVENT_FLEE};
  static constexpr Sender<> doEventRepick{EVENT_REPICK};
  // The only request in this class that carries a character's id. The loot, rank and points
  // requests carry the event's id instead.
  static constexpr Sender<int> doEventBattle{EVENT_BATTLE, EsConstants::CHARACTER_ID};
  static constexpr Sender<> doEventBracket{EVENT_BRACKET};
  static constexpr Sender<int> doEventLoot{EVENT_LOOT, EsConstants::GVG_EVENT_ID};
  static constexpr Sender<int> doEventGuildRank{EVENT_GUILD_RANK, EsConstants::GVG_EVENT_ID};
  static constexpr Sender<int> doEventGuildPoints{EVENT_GUILD_POINTS, EsConstants::GVG_EVENT_ID};
  static constexpr Sender<int> doEventPlayerRank{EVENT_PLAYER_RANK, EsConstants::GVG_EVENT_ID};
  static constexpr Sender<> doEventLootCheck{EVENT_LOOT_CHECK};
};

using GvGDALCEvent = GvGDALC;

class PvEDALC : public DALC<PvEDALC, ServerPlugin::PVE_DALC> {
 public:
  static constexpr Action EVENT_ENTER{0, "EVENT_ENTER"}, EVENT_STATS{1, "EVENT_STATS"},
      EVENT_LOOT_CHECK{2, "EVENT_LOOT_CHECK"}, EVENT_LOOT_ITEMS{3, "EVENT_LOOT_ITEMS"},
      EVENT_HIGHEST{4, "EVENT_HIGHEST"};
  static inline DataAccess access{CLASS_ID};

  // The pets go as a plain list of integers. PetDALC::doUseExpPets stores a list of objects under
  // the same key, so the type of the value depends on the action.
  static constexpr Sender<std::vector<int>> doEventEnter{EVENT_ENTER, EsConstants::CHARACTER_PETS};
  static constexpr Sender<int> doEventStats{EVENT_STATS, EsConstants::PVE_EVENT_ID};
  static constexpr Sender<> doEventLootCheck{EVENT_LOOT_CHECK};
  static constexpr Sender<int> doEventLootItems{EVENT_LOOT_ITEMS, EsConstants::PVE_EVENT_ID};
  static constexpr Sender<> doEventHighest{EVENT_HIGHEST};
};

using PvEDALCEvent = PvEDALC;

class FvFDALC : public DALC<FvFDALC, ServerPlugin::FVF_DALC> {
 public:
  // Entering has code 4 here and 0 in the other three classes.
  static constexpr Action EVENT_DATA{0, "EVENT_DATA"}, EVENT_ASSIGN{1, "EVENT_ASSIGN"},
      EVENT_LOOT_CHECK{2, "EVENT_LOOT_CHECK"}, EVENT_LOOT_ITEMS{3, "EVENT_LOOT_ITEMS"},
      EVENT_ENTER{4, "EVENT_ENTER"};
  static inline DataAccess access{CLASS_ID};

  static constexpr Sender<> doEventData{EVENT_DATA};
  static constexpr Sender<int> doEventAssign{EVENT_ASSIGN, EsConstants::FVF_EVENT_ID};
  static constexpr Sender<> doEventLootCheck{EVENT_LOOT_CHECK};
  static constexpr Sender<int> doEventLootItems{EVENT_LOOT_ITEMS, EsConstants::FVF_EVENT_ID};
  // The argument order is that of the keys: the pets first, then the difficulty's id, which has a
  // key of its own and isn't the event's id.
  static constexpr Sender<std::vector<int>, int> doEventEnter{
      EVENT_ENTER, EsConstants::CHARACTER_PETS, EsConstants::FVF_EVENT_DIFFICULTY_ID};
};

using FvFDALCEvent = FvFDALC;

class GvEDALC : public DALC<GvEDALC, ServerPlugin::GVE_DALC> {
 public:
  // The names repeat those of GvGDALC but the numbers don't: EVENT_LOOT is 2 here and 5 there.
  static constexpr Action EVENT_ENTER{0, "EVENT_ENTER"}, EVENT_BRACKET{1, "EVENT_BRACKET"},
      EVENT_LOOT{2, "EVENT_LOOT"}, EVENT_GUILD_RANK{3, "EVENT_GUILD_RANK"},
      EVENT_GUILD_POINTS{4, "EVENT_GUILD_POINTS"}, EVENT_PLAYER_RANK{5, "EVENT_PLAYER_RANK"},
      EVENT_LOOT_CHECK{6, "EVENT_LOOT_CHECK"};
  static inline DataAccess access{CLASS_ID};

  static constexpr Sender<std::vector<int>, int> doEventEnter{
      EVENT_ENTER, EsConstants::CHARACTER_PETS, EsConstants::GVE_EVENT_DIFFICULTY_ID};
  static constexpr Sender<> doEventBracket{EVENT_BRACKET};
  static constexpr Sender<int> doEventLoot{EVENT_LOOT, EsConstants::GVE_EVENT_ID};
  static constexpr Sender<int> doEventGuildRank{EVENT_GUILD_RANK, EsConstants::GVE_EVENT_ID};
  static constexpr Sender<int> doEventGuildPoints{EVENT_GUILD_POINTS, EsConstants::GVE_EVENT_ID};
  static constexpr Sender<int> doEventPlayerRank{EVENT_PLAYER_RANK, EsConstants::GVE_EVENT_ID};
  static constexpr Sender<> doEventLootCheck{EVENT_LOOT_CHECK};
};

using GvEDALCEvent = GvEDALC;
