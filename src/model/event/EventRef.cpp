/*
 * Describes events and their types. A static table translates between the type constants, the
 * names in the data files and the texts for players. The public constructor reads the texts, lets
 * the protected one choose the backgrounds, and then adds the rewards for ranks, points and
 * percentiles.
 */
#include "model/event/EventRef.h"

#include <iterator>

#include "model/variable/VariableBook.h"
#include "runtime/core/Numbers.h"
#include "utility/Random.h"

using namespace XMLReader;

namespace {

struct EventType {
  const char *link, *name, *desc;
};
// The position of an entry is its EVENT_TYPE constant, so both lists must have the same order.
// "arena" is at index 8, which is EVENT_TYPE_ARENA. A new type belongs at the end of both, because
// inserting one would renumber those after it.
constexpr EventType types[] = {
    {"none", "News", "See newest updates to the game!"},
    {"pvp", "Gauntlet", "Fight other players for special prizes!"},
    {"gvg", "Guild Arena", "Battle other guilds for special prizes!"},
    {"pve", "The Gauntlet", "Battle your way through waves of enemies for special prizes!"},
    {"fvf", "Faction Wars", "Battle other factions for special prizes!"},
    {"gve", "Guild Wars", "Battle against other guilds for special prizes!"},
    {"raid", "Guild Raid", "Battle angry socks for special prizes!"},
    {"holdpoint", "Guild Holdpoint", "Go on a journey around the world for special prizes!"},
    {"arena", "Arena", "???"},
    {"arenaguild", "Guild Arena", "???"},
    {"dailydungeon", "Daily Dungeon", "???"},
    {"bosspvp", "Titan Gauntlet",
     "Fight other players for special prizes... but with special Bosses on your teams!"},
    {"battlefield", "Battlefield", "Battle other guilds for special prizes!"}};

// Returns null for an unknown type.
const EventType* find(int type) {
  const bool isKnown = type >= 0 && type < std::ssize(types);
  return isKnown ? &types[type] : nullptr;
}

}  // namespace

EventRef::EventRef(int type, BaseRef base, const pugi::xml_node& event)
    : BaseRef(std::move(base)), type_(type) {
  // An event's own backgrounds replace the general pool instead of extending it.
  if (has(event, "battleBG"))
    battleBG_ = texts(event, "battleBG");
  else
    battleBG_ = VariableBook::arenaBackgroundPool();
  // Must come after the list is filled, because the index depends on its size.
  pickNewRandom();
}

EventRef::EventRef(int type, const pugi::xml_node& event, const EventRewardBounds& defaults)
    : EventRef(type, readTexts(event), event) {
  // Without a table, the rewards for ranks and points are present but have no tiers, whereas those
  // for percentiles are nullopt.
  rankRewards_ = EventRewards::lastOf(event, "ranks", defaults).value_or(EventRewards());
  pointRewards_ = EventRewards::lastOf(event, "points", defaults).value_or(EventRewards());
  percentRewards_ = EventRewards::lastOf(event, "percents", defaults);
}

BaseRef EventRef::readTexts(const pugi::xml_node& event) {
  constexpr bool loadLocal = true;
  return BaseRef(integer(event, "id"), text(event, "name", BLANK), text(event, "desc", BLANK), "",
                 "", loadLocal);
}

// This is const because only the mutable index changes. Everyone who shares this event sees the
// new background.
void EventRef::pickNewRandom() const {
  // For an empty list, the unsigned size() - 1 would wrap around to a huge number.
  if (battleBG_.empty()) return;
  const double last = battleBG_.size() - 1;
  // With three backgrounds, `last` is 2, and a random number of 0.6 gives 1.2, which is rounded to
  // index 1.
  battleBGIndex_ = toInt(roundHalfUp(Util::randomNumber(0, 1) * last));
}

std::string EventRef::battleBGAssetName() const {
  return battleBG_.empty() ? "" : battleBG_[battleBGIndex_];
}

int EventRef::getEventType(std::string_view name) {
  // The loop variable must remain a reference, because its address minus the start of the table
  // gives the type.
  for (const EventType& type : types)
    if (name == type.link) return static_cast<int>(&type - types);
  return EVENT_TYPE_NONE;
}

std::string EventRef::getEventName(int type) {
  const EventType* known = find(type);
  return known ? known->name : "";
}
std::string EventRef::getEventDesc(int type) {
  const EventType* known = find(type);
  return known ? known->desc : "";
}

bool EventRef::shouldDisplayDescription(int type) {
  return type == EVENT_TYPE_DAILY_DUNGEON || type == EVENT_TYPE_BATTLEFIELD;
}

bool EventRef::isPvP(int type) { return type == EVENT_TYPE_PVP || type == EVENT_TYPE_BOSS_PVP; }

Record<ItemRef> EventRef::createItemRef(int eventType, int id, int costCredits) {
  // An item of the daily dungeon, which is type 10, gets the item type 10010.
  return std::make_shared<const ItemRef>(ITEM_REF_OFFSET + eventType,
                                         BaseRef(id, getEventName(eventType) + " Purchase"),
                                         nullptr, ItemPrices{.costCredits = costCredits});
}
