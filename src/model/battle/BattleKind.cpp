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

BattleDefinition nothing(const ServerObject&) { return {}; }

// Returns only a background, because live battles have no catalogue entry.
BattleDefinition liveBattle(const ServerObject&) {
  struct Arena : IBattleAsset {
    std::string battleBGAssetName() const override { return "arena.svg"; }
  };
  return {.scenery = std::make_shared<Arena>()};
}

BattleDefinition node(const ServerObject& message) {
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
BattleDefinition eventOf(const ServerObject& message) {
  const auto event = EventInfoBook::lookupEventByType(eventType, message.getInteger(EVENT_ID));
  return {.event = event, .scenery = event};
}

BattleDefinition raid(const ServerObject& message) {
  const auto upgrade = GuildZoneBook::lookupUpgradeRef(message.getInteger(GUILD_ZONE_RAID_ID),
                                                       message.getInteger(GUILD_ZONE_RAID_TIER, 0));
  if (!upgrade) return {};
  const auto battle =
      valueAt(upgrade->raidRef->battles(), message.getInteger(GUILD_RAID_BATTLE_NODEID));
  return {.battle = battle, .scenery = battle};
}

BattleDefinition dungeon(const ServerObject& message) {
  BattleDefinition found = eventOf<EventRef::EVENT_TYPE_DAILY_DUNGEON>(message);
  if (const auto* event = dynamic_cast<const DailyDungeonEventRef*>(found.event.get()))
    found.battle = event->getBattleRef(message.getInteger(DAILY_DUNGEON_CHALLENGE_ID));
  return found.battle ? found : BattleDefinition{};
}

BattleDefinition battlefield(const ServerObject& message) {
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
  using T = BattleType;
  using E = EventRef;
  using enum Waves;
  using V = Victory;
  using P = PetTeam;
  // clang-format off
  static constexpr BattleKind kinds[] = {
      {T::TYPE_NODE,          node,                               counted, V::node,     P::TYPE_ATTACK,          BANNER | PRELOAD},
      {T::TYPE_PVP_EVENT,     eventOf<E::EVENT_TYPE_PVP>,         one,     V::window,   P::TYPE_PVP,             0, "gauntlet_participation"},
      {T::TYPE_PVP_LIVE,      liveBattle,                         one,     V::window,   P::TYPE_PVP},
      {T::TYPE_GVG_EVENT,     eventOf<E::EVENT_TYPE_GVG>,         one,     V::window,   P::TYPE_ATTACK},
      {T::TYPE_PVE_EVENT,     eventOf<E::EVENT_TYPE_PVE>,         endless, V::noWindow, P::TYPE_ATTACK,          POINTS | BANNER},
      {T::TYPE_FVF_EVENT,     eventOf<E::EVENT_TYPE_FVF>,         one,     V::noWindow, P::TYPE_ATTACK,          POINTS},
      {T::TYPE_GVE_EVENT,     eventOf<E::EVENT_TYPE_GVE>,         one,     V::noWindow, P::TYPE_ATTACK,          POINTS},
      {T::TYPE_GUILD_RAID,    raid,                               counted, V::raid,     P::TYPE_ATTACK,          PRELOAD},
      {T::TYPE_ARENA,         eventOf<E::EVENT_TYPE_ARENA>,       one,     V::arena,    P::TYPE_ARENA,           0, "arena_participation"},
      {T::TYPE_ARENA_GUILD,   eventOf<E::EVENT_TYPE_ARENA_GUILD>, one,     V::arena,    P::TYPE_ARENA_GUILD,     0, "arena_guild_participation"},
      {T::TYPE_DAILY_DUNGEON, dungeon,                            counted, V::window,   P::TYPE_DAILY_DUNGEON,   TEAMS | PRELOAD, "daily_dungeon_participation"},
      {T::TYPE_BOSS_PVP,      eventOf<E::EVENT_TYPE_BOSS_PVP>,    one,     V::window,   P::TYPE_BOSS_PVP_ATTACK},
      {T::TYPE_BATTLEFIELD,   battlefield,                        counted, V::noWindow, P::TYPE_ATTACK},
  };
  // clang-format on
  static constexpr BattleKind unknown{0, nothing, one, V::noWindow, P::TYPE_ATTACK};
  const auto found = std::ranges::find(kinds, type, &BattleKind::type);
  return found == std::end(kinds) ? unknown : *found;
}

int BattleKind::maxWave(const BattleDefinition& definition) const {
  if (waves == Waves::endless) return NO_WAVE_NUMBER;
  if (definition.battle) return definition.battle->maxWaveNumber();
  if (type == BattleType::TYPE_BATTLEFIELD) return 0;  // its waves are unknown
  return 1;
}
