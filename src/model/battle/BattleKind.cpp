/*
 * Describes the types of battles as rows of a constant table and reads the catalogues for them.
 * BattleKind::of() picks a row by its type, the row's find function turns the starting message
 * into a BattleDefinition, and maxWave() combines the two into a number of waves. The functions
 * share no changing state, but find reads the catalogues, so these must be loaded first.
 */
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
  // A local class is enough here, because the definition exposes it only as an IBattleAsset.
  struct Arena : IBattleAsset {
    std::string battleBGAssetName() const override { return "arena.svg"; }
  };
  return {.scenery = std::make_shared<Arena>()};
}

// Walks from the zone with the requested difficulty to the node, and from there to the battle.
// Each step uses the entry before it, so each null check must stay ahead of the next call. The
// background comes from the node, not from the battle.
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

// The event type is a template parameter because `find` is a plain function pointer, which can't
// carry a captured value. An event that isn't found leaves both fields null, so no separate check
// is needed.
template <int eventType>
BattleDefinition findEvent(const ServerObject& message) {
  const auto event = EventInfoBook::lookupEventByType(eventType, message.getInteger(EVENT_ID));
  return {.event = event, .scenery = event};
}

// The same entry serves as battle and scenery, so the two are either both set or both null.
BattleDefinition findRaid(const ServerObject& message) {
  const auto upgrade = GuildZoneBook::lookupUpgradeRef(message.getInteger(GUILD_ZONE_RAID_ID),
                                                       message.getInteger(GUILD_ZONE_RAID_TIER, 0));
  if (!upgrade) return {};
  const auto battle =
      valueAt(upgrade->raidRef->battles(), message.getInteger(GUILD_RAID_BATTLE_NODEID));
  return {.battle = battle, .scenery = battle};
}

// Starts with the general event lookup and then adds the battle of the chosen challenge.
BattleDefinition findDungeon(const ServerObject& message) {
  BattleDefinition found = findEvent<EventRef::EVENT_TYPE_DAILY_DUNGEON>(message);
  // The cast gives null both for a missing event and for an event of another class, so one check
  // covers both cases.
  const auto* dungeon = dynamic_cast<const DailyDungeonEventRef*>(found.event.get());
  if (!dungeon) return {};

  // Without a battle, the event and the scenery that were already found are dropped too, so
  // callers never get a half-filled dungeon.
  found.battle = dungeon->getBattleRef(message.getInteger(DAILY_DUNGEON_CHALLENGE_ID));
  if (!found.battle) return {};
  return found;
}

// Unlike a dungeon, an area keeps its scenery when the difficulty gives no battle. maxWave() then
// returns 0 for it.
BattleDefinition findBattlefield(const ServerObject& message) {
  const auto area = BattlefieldAreaBook::lookup(message.getInteger(BATTLEFIELD_BATTLE_AREA_ID));
  if (!area) return {};
  return {
      .battle = area->getDifficultyRefByID(message.getInteger(BATTLEFIELD_BATTLE_DIFFICULTY_ID)),
      .scenery = area};
}

using enum BattleKind::Waves;
using enum BattleKind::Victory;

// The order of the rows is free because of() searches by type, but each type may appear only once,
// since the first match wins. Fields that a row leaves out get the defaults of the struct: no
// traits and no analytics event.
constexpr BattleKind kinds[] = {
    {.type = BattleType::TYPE_NODE,
     .find = findNodeBattle,
     .waves = counted,
     .victory = node,
     .team = PetTeam::TYPE_ATTACK,
     .traits = BattleKind::BANNER | BattleKind::PRELOAD},
    {.type = BattleType::TYPE_PVP_EVENT,
     .find = findEvent<EventRef::EVENT_TYPE_PVP>,
     .waves = one,
     .victory = window,
     .team = PetTeam::TYPE_PVP,
     .participation = "gauntlet_participation"},
    {.type = BattleType::TYPE_PVP_LIVE,
     .find = findLiveBattle,
     .waves = one,
     .victory = window,
     .team = PetTeam::TYPE_PVP},
    {.type = BattleType::TYPE_GVG_EVENT,
     .find = findEvent<EventRef::EVENT_TYPE_GVG>,
     .waves = one,
     .victory = window,
     .team = PetTeam::TYPE_ATTACK},
    {.type = BattleType::TYPE_PVE_EVENT,
     .find = findEvent<EventRef::EVENT_TYPE_PVE>,
     .waves = endless,
     .victory = noWindow,
     .team = PetTeam::TYPE_ATTACK,
     .traits = BattleKind::POINTS | BattleKind::BANNER},
    {.type = BattleType::TYPE_FVF_EVENT,
     .find = findEvent<EventRef::EVENT_TYPE_FVF>,
     .waves = one,
     .victory = noWindow,
     .team = PetTeam::TYPE_ATTACK,
     .traits = BattleKind::POINTS},
    {.type = BattleType::TYPE_GVE_EVENT,
     .find = findEvent<EventRef::EVENT_TYPE_GVE>,
     .waves = one,
     .victory = noWindow,
     .team = PetTeam::TYPE_ATTACK,
     .traits = BattleKind::POINTS},
    {.type = BattleType::TYPE_GUILD_RAID,
     .find = findRaid,
     .waves = counted,
     .victory = raid,
     .team = PetTeam::TYPE_ATTACK,
     .traits = BattleKind::PRELOAD},
    {.type = BattleType::TYPE_ARENA,
     .find = findEvent<EventRef::EVENT_TYPE_ARENA>,
     .waves = one,
     .victory = arena,
     .team = PetTeam::TYPE_ARENA,
     .participation = "arena_participation"},
    {.type = BattleType::TYPE_ARENA_GUILD,
     .find = findEvent<EventRef::EVENT_TYPE_ARENA_GUILD>,
     .waves = one,
     .victory = arena,
     .team = PetTeam::TYPE_ARENA_GUILD,
     .participation = "arena_guild_participation"},
    {.type = BattleType::TYPE_DAILY_DUNGEON,
     .find = findDungeon,
     .waves = counted,
     .victory = window,
     .team = PetTeam::TYPE_DAILY_DUNGEON,
     .traits = BattleKind::TEAMS | BattleKind::PRELOAD,
     .participation = "daily_dungeon_participation"},
    {.type = BattleType::TYPE_BOSS_PVP,
     .find = findEvent<EventRef::EVENT_TYPE_BOSS_PVP>,
     .waves = one,
     .victory = window,
     .team = PetTeam::TYPE_BOSS_PVP_ATTACK},
    {.type = BattleType::TYPE_BATTLEFIELD,
     .find = findBattlefield,
     .waves = counted,
     .victory = noWindow,
     .team = PetTeam::TYPE_ATTACK},
};

}  // namespace

// The cast accepts a null battle and returns null for it, so callers need to check only the
// result. The pointer doesn't own the entry, so use it only while something else keeps the entry
// alive.
const ZoneNodeBattleRef* BattleDefinition::nodeBattle() const {
  return dynamic_cast<const ZoneNodeBattleRef*>(battle.get());
}

const BattleKind& BattleKind::of(int type) {
  // This is static because of() returns a reference to it. Its `find` never supplies a battle, so
  // maxWave() gives 1 for the definition that it returns.
  static constexpr BattleKind unknown{.type = 0,
                                      .find = findNothing,
                                      .waves = Waves::one,
                                      .victory = Victory::noWindow,
                                      .team = PetTeam::TYPE_ATTACK};

  // Compares the `type` member of each row. For example, 13 finds the row for TYPE_BATTLEFIELD,
  // while 99 reaches the end and gives `unknown`.
  const auto found = std::ranges::find(kinds, type, &BattleKind::type);
  return found == std::end(kinds) ? unknown : *found;
}

// The order of the checks matters. Endless battles come first, so a battle entry can't give them a
// last wave. Next, the number from the entry is preferred to any guess based on the type. A
// TYPE_NODE battle without an entry passes all three checks and counts as 1 wave.
int BattleKind::maxWave(const BattleDefinition& definition) const {
  if (waves == Waves::endless) return NO_WAVE_NUMBER;
  if (definition.battle) return definition.battle->maxWaveNumber();
  if (type == BattleType::TYPE_BATTLEFIELD) return 0;  // its waves are unknown
  return 1;
}
