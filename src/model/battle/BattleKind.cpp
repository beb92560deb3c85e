#include "model/battle/BattleKind.h"

#include "es/EsConstants.h"
#include "model/battlefield/BattlefieldAreaBook.h"
#include "model/dailydungeon/DailyDungeonEventBook.h"
#include "model/event/EventInfoBook.h"
#include "model/pet/PetTeam.h"
#include "model/raid/GuildZoneBook.h"
#include "model/zone/ZoneBook.h"
#include "runtime/core/Lists.h"

namespace {

using namespace EsConstants;

// Used for unknown types of battles.
BattleDefinition findNothing(const ServerObject&) { return {}; }

// Returns only a background, because live battles have no catalogue entry.
BattleDefinition findLiveBattle(const ServerObject&) {
  struct Arena : IBattleAsset {
    std::string battleBGAssetName() const override { return "arena.svg"; }
  };
  return {.scenery = std::make_shared<Arena>()};
}

BattleDefinition findNodeBattle(const ServerObject& message) {
  const auto zone =
      ZoneBook::lookupDifficulty(message.getInteger(ZONE_ID), message.getInteger(ZONE_DIFFICULTY));
  if (!zone) return {};
  const auto node = zone->getNode(message.getInteger(ZONE_NODE_ID));
  if (!node) return {};
  const auto battle = node->getBattleRef(message.getInteger(ZONE_NODE_BATTLE_INDEX));
  if (!battle) return {};
  return {.battle = battle, .scenery = node};
}

template <int eventType>
BattleDefinition findEvent(const ServerObject& message) {
  const auto event = EventInfoBook::lookupEventByType(eventType, message.getInteger(EVENT_ID));
  return {.event = event, .scenery = event};
}

BattleDefinition findRaid(const ServerObject& message) {
  const auto upgrade = GuildZoneBook::lookupUpgradeRef(message.getInteger(GUILD_ZONE_RAID_ID),
                                                       message.getInteger(GUILD_ZONE_RAID_TIER, 0));
  if (!upgrade) return {};
  const auto battle =
      valueAt(upgrade->raidRef->battles(), message.getInteger(GUILD_RAID_BATTLE_NODEID));
  return {.battle = battle, .scenery = battle};
}

BattleDefinition findDungeon(const ServerObject& message) {
  BattleDefinition found = findEvent<EventRef::EVENT_TYPE_DAILY_DUNGEON>(message);
  const auto* dungeon = dynamic_cast<const DailyDungeonEventRef*>(found.event.get());
  if (!dungeon) return {};

  found.battle = dungeon->getBattleRef(message.getInteger(DAILY_DUNGEON_CHALLENGE_ID));
  if (!found.battle) return {};
  return found;
}

BattleDefinition findBattlefield(const ServerObject& message) {
  const auto area = BattlefieldAreaBook::lookup(message.getInteger(BATTLEFIELD_BATTLE_AREA_ID));
  if (!area) return {};
  return {
      .battle = area->getDifficultyRefByID(message.getInteger(BATTLEFIELD_BATTLE_DIFFICULTY_ID)),
      .scenery = area};
}

}  // namespace

const ZoneNodeBattleRef* BattleDefinition::nodeBattle() const {
  return dynamic_cast<const ZoneNodeBattleRef*>(battle.get());
}

const BattleKind& BattleKind::of(int type) {
  using enum Waves;
  using enum Victory;
  // clang-format off
  static constexpr BattleKind kinds[] = {
      // type of battle                function that finds it                       waves    victory   team                           traits            analytics event
      {BattleType::TYPE_NODE,          findNodeBattle,                              counted, node,     PetTeam::TYPE_ATTACK,          BANNER | PRELOAD},
      {BattleType::TYPE_PVP_EVENT,     findEvent<EventRef::EVENT_TYPE_PVP>,         one,     window,   PetTeam::TYPE_PVP,             0,                "gauntlet_participation"},
      {BattleType::TYPE_PVP_LIVE,      findLiveBattle,                              one,     window,   PetTeam::TYPE_PVP},
      {BattleType::TYPE_GVG_EVENT,     findEvent<EventRef::EVENT_TYPE_GVG>,         one,     window,   PetTeam::TYPE_ATTACK},
      {BattleType::TYPE_PVE_EVENT,     findEvent<EventRef::EVENT_TYPE_PVE>,         endless, noWindow, PetTeam::TYPE_ATTACK,          POINTS | BANNER},
      {BattleType::TYPE_FVF_EVENT,     findEvent<EventRef::EVENT_TYPE_FVF>,         one,     noWindow, PetTeam::TYPE_ATTACK,          POINTS},
      {BattleType::TYPE_GVE_EVENT,     findEvent<EventRef::EVENT_TYPE_GVE>,         one,     noWindow, PetTeam::TYPE_ATTACK,          POINTS},
      {BattleType::TYPE_GUILD_RAID,    findRaid,                                    counted, raid,     PetTeam::TYPE_ATTACK,          PRELOAD},
      {BattleType::TYPE_ARENA,         findEvent<EventRef::EVENT_TYPE_ARENA>,       one,     arena,    PetTeam::TYPE_ARENA,           0,                "arena_participation"},
      {BattleType::TYPE_ARENA_GUILD,   findEvent<EventRef::EVENT_TYPE_ARENA_GUILD>, one,     arena,    PetTeam::TYPE_ARENA_GUILD,     0,                "arena_guild_participation"},
      {BattleType::TYPE_DAILY_DUNGEON, findDungeon,                                 counted, window,   PetTeam::TYPE_DAILY_DUNGEON,   TEAMS | PRELOAD,  "daily_dungeon_participation"},
      {BattleType::TYPE_BOSS_PVP,      findEvent<EventRef::EVENT_TYPE_BOSS_PVP>,    one,     window,   PetTeam::TYPE_BOSS_PVP_ATTACK},
      {BattleType::TYPE_BATTLEFIELD,   findBattlefield,                             counted, noWindow, PetTeam::TYPE_ATTACK},
  };
  // clang-format on
  static constexpr BattleKind unknown{0, findNothing, one, noWindow, PetTeam::TYPE_ATTACK};

  const auto found = std::ranges::find(kinds, type, &BattleKind::type);
  return found == std::end(kinds) ? unknown : *found;
}

int BattleKind::maxWave(const BattleDefinition& definition) const {
  if (waves == Waves::endless) return NO_WAVE_NUMBER;
  if (definition.battle) return definition.battle->maxWaveNumber();
  if (type == BattleType::TYPE_BATTLEFIELD) return 0;  // its waves are unknown
  return 1;
}
