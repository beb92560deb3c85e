/*
 * Keeps the player's victories and stars and works out from them what is completed or unlocked.
 * ZoneData holds the numbers for one zone and difficulty, while Zones searches its list for the
 * matching ZoneData and compares the numbers with the rules in ZoneBook. Two kinds of progress
 * must be kept apart: the victories per node, which clearNodes erases, and the completions of the
 * whole difficulty, which it leaves alone. Nodes depend on the first kind, access to zones and
 * difficulties on the second.
 */
#include "model/zone/Zones.h"

#include <algorithm>

#include "es/EsConstants.h"
#include "model/zone/ZoneBook.h"
#include "runtime/core/Lists.h"
#include "runtime/display/Events.h"

using namespace EsConstants;

ZoneData::ZoneData(const ZoneDifficultyRef& difficulty)
    : zoneID_(difficulty.zoneID()), difficulty_(difficulty.type()) {}

ZoneData::ZoneData(const ServerObject& object)
    : zoneID_(object.getInteger(ZONE_ID)),
      difficulty_(object.getInteger(ZONE_DIFFICULTY)),
      completes_(object.getInteger(ZONE_COMPLETES)),
      resetStamp_(object.getNumber(ZONE_RESET_STAMP)),
      nodeCompletes_(object.getIntegers(ZONE_NODE_COMPLETES)),
      stars_(object.getIntegers(ZONE_STARS)) {}

Record<ZoneDifficultyRef> ZoneData::zoneDifficultyRef() const {
  return ZoneBook::lookupDifficulty(zoneID_, difficulty_);
}

void ZoneData::setCompletes(int completes) {
  // The value is set before the event, so listeners already read the new number.
  completes_ = completes;
  dispatch(event::change);
}

int ZoneData::getNodeCompleteCount(int node) const { return valueAt(nodeCompletes_, node); }

void ZoneData::setNodeCompleteCount(int node, int count) {
  setValueAt(nodeCompletes_, node, count);
  dispatch(event::change);
}

bool ZoneData::getIfOneNodeIsComplete() const {
  return std::ranges::any_of(nodeCompletes_, [](int count) { return count > 0; });
}

// Leaves the stars, the completions and the reset stamp as they are.
void ZoneData::clearNodes() {
  nodeCompletes_.clear();
  dispatch(event::change);
}

int ZoneData::getStarsForNode(int node) const { return valueAt(stars_, node, noDataExists); }

void ZoneData::setStarsForNode(int node, int stars) {
  setValueAt(stars_, node, stars, noDataExists);
  // Calling an empty std::function throws, so the callback is checked first. Unlike the other
  // setters that notify, this one doesn't dispatch event::change.
  if (starsChanged) starsChanged();
}

int ZoneData::getStarCount() const {
  int count = 0;
  // The clamp makes noDataExists, which is -1, count as 0: stars of 3, -1 and 5 add up to 3 + 0 +
  // 3 = 6.
  for (int stars : stars_) count += std::clamp(stars, 0, maxStarsAllowedOnLevel);
  return count;
}

Ref<ZoneData> Zones::getZoneData(int zoneID, int difficulty) const {
  for (const Ref<ZoneData>& zone : zones_)
    if (zone->zoneID() == zoneID && zone->difficulty() == difficulty) return zone;
  return nullptr;
}

void Zones::addZoneData(const Ref<ZoneData>& zone) {
  if (!getZoneData(zone->zoneID(), zone->difficulty())) zones_.push_back(zone);
}

int Zones::getStarCount() const {
  int count = 0;
  for (const Ref<ZoneData>& zone : zones_) count += zone->getStarCount();
  return count;
}

int Zones::getStarCountByZoneAndDifficulty(int zoneID, int difficulty) const {
  const Ref<ZoneData> zone = getZoneData(zoneID, difficulty);
  // No data means that the player has no progress there yet, so it counts as 0.
  return zone ? zone->getStarCount() : 0;
}

bool Zones::wasCompleted(int zoneID, int difficulty) const {
  const Ref<ZoneData> zone = getZoneData(zoneID, difficulty);
  return zone && zone->completes() > 0;
}

bool Zones::zoneIsUnlocked(const Record<ZoneDifficultyRef>& difficulty) const {
  const Record<ZoneRef> zone = difficulty ? difficulty->zoneRef() : nullptr;
  if (!zone || zone->locked()) return false;

  // The other zones need their story completed, whichever difficulty is asked about. The
  // requirements below concern this zone only.
  for (int id : zone->requiredZones())
    if (!wasCompleted(id, ZoneDifficultyRef::TYPE_STORY)) return false;
  for (int type : difficulty->requiredDifficulties())
    if (!wasCompleted(zone->id(), type)) return false;
  return true;
}

int Zones::wins(const ZoneNodeRef& node) const {
  const Ref<ZoneData> zone = getZoneData(node.zoneID(), node.difficulty());
  return zone ? zone->getNodeCompleteCount(node.id()) : 0;
}

int Zones::storyWins(int zoneID, int node) const {
  const Ref<ZoneData> zone = getZoneData(zoneID, ZoneDifficultyRef::TYPE_STORY);
  return zone ? zone->getNodeCompleteCount(node) : 0;
}

// Without a node that completes the zone, the result is false. It also becomes false again after a
// reset, unlike wasCompleted.
bool Zones::zoneIsCompleted(const Record<ZoneDifficultyRef>& difficulty) const {
  return difficulty && nodeIsCompleted(difficulty->getCompleteNode());
}

bool Zones::nodeIsCompleted(const Record<ZoneNodeRef>& node) const {
  // A node needs at least one victory, so a node without any data is never completed.
  return node && wins(*node) >= node->totalHealth();
}

namespace {

// True if the player has completed all nodes that this one requires. Ignores ids that don't exist.
bool hasRequiredNodes(const Zones& progress, const ZoneDifficultyRef& difficulty,
                      const ZoneNodeRef& node) {
  for (int id : node.requiredNodes()) {
    const Record<ZoneNodeRef> required = difficulty.getNode(id);
    // An unknown id must be skipped here, because nodeIsCompleted returns false for null and would
    // keep the node locked forever.
    if (required && !progress.nodeIsCompleted(required)) return false;
  }
  return true;
}

// True if a victory in another node has locked this one.
bool isLockedOut(const Zones& progress, const ZoneDifficultyRef& difficulty,
                 const ZoneNodeRef& node) {
  // A single victory in the other node is enough, even if that node isn't completed yet.
  for (const Record<ZoneNodeRef>& other : difficulty.nodes())
    if (other && other->hasLockNode(node.id()) && progress.wins(*other) > 0) return true;
  return false;
}

// True if the player has completed one of the nodes that unlock this one, or if there are none.
bool hasUnlockNode(const Zones& progress, const ZoneDifficultyRef& difficulty,
                   const ZoneNodeRef& node) {
  if (node.unlockNodes().empty()) return true;
  // Unknown ids count as not completed, so a node whose unlock ids are all unknown stays locked.
  for (int id : node.unlockNodes())
    if (progress.nodeIsCompleted(difficulty.getNode(id))) return true;
  return false;
}

}  // namespace

bool Zones::nodeIsUnlocked(const Record<ZoneNodeRef>& node) const {
  const Record<ZoneDifficultyRef> difficulty = node ? node->zoneDifficultyRef() : nullptr;
  // The difficulty was found through its zone, so zoneRef() isn't null once `difficulty` is set.
  if (!difficulty || difficulty->zoneRef()->locked()) return false;

  return hasRequiredNodes(*this, *difficulty, *node) && !isLockedOut(*this, *difficulty, *node) &&
         hasUnlockNode(*this, *difficulty, *node);
}
