/*
 * Keeps the starter packs offered to a player and moves them from open to redeemed or closed.
 * Offers are read from server objects and stored once per id, and the other methods search that
 * list. End times are held in seconds, so the server clock is divided by 1000 before it is
 * compared with them. Returned data pointers lead into the list and can dangle once another pack
 * is added.
 */
#include "model/starterPack/StarterPacks.h"

#include "es/EsConstants.h"
#include "model/starterPack/StarterPackBook.h"
#include "plugins/ServerPlugin.h"
#include "runtime/core/Numbers.h"

using namespace EsConstants;

// Leaves isNew false, so getNewPack() only reports a pack whose flag was set elsewhere.
StarterPackData StarterPackData::fromEsObject(const ServerObject& object) {
  return {.id = object.getInteger(STARTER_PACK_ID),
          .status = object.getInteger(STARTER_PACK_STATUS),
          .endTime = roundHalfUp(object.getNumber(STARTER_PACK_ENDTIME))};
}

StarterPacks StarterPacks::fromEsObject(const ServerObject& answer) {
  StarterPacks packs;
  if (answer.has(STARTER_PACK_OBJ))
    for (const ServerObject& pack : answer.getObjects(STARTER_PACK_OBJ))
      packs.addPack(StarterPackData::fromEsObject(pack));
  return packs;
}

void StarterPacks::addPack(const StarterPackData& pack) {
  // The existing entry keeps its status, so a repeated offer doesn't reopen a redeemed pack.
  if (!getPack(pack.id)) packs_.push_back(pack);
}

StarterPackData* StarterPacks::getPack(int id) {
  for (StarterPackData& pack : packs_)
    if (pack.id == id) return &pack;
  return nullptr;
}

const StarterPackData* StarterPacks::getNewestData() const {
  const StarterPackData* newest = nullptr;
  for (const StarterPackData& pack : packs_) {
    if (pack.status != StarterPackData::PACK_OPEN) continue;
    // If two offers end at the same time, the one added first wins.
    if (!newest || pack.endTime > newest->endTime) newest = &pack;
  }
  return newest;
}

Record<StarterPackRef> StarterPacks::getNewestStarterPackRef() const {
  const StarterPackData* newest = getNewestData();
  const Record<StarterPackRef> pack = newest ? StarterPackBook::lookup(newest->id) : nullptr;
  // Older open offers aren't tried if the newest has no contents for this player.
  return pack && pack->starterPack() ? pack : nullptr;
}

std::optional<double> StarterPacks::newestEndDate() const {
  const StarterPackData* newest = getNewestData();
  if (!newest) return std::nullopt;

  const double secondsLeft = newest->endTime - ServerPlugin::getDate() / 1000;
  // With an end time of 1000 and the clock at 999 seconds, the result is 1000000 milliseconds; at
  // 1000 seconds there is none.
  if (secondsLeft < 1) return std::nullopt;
  return newest->endTime * 1000;
}

const StarterPackData* StarterPacks::getNewPack() {
  for (StarterPackData& pack : packs_) {
    if (!pack.isNew) continue;
    pack.isNew = false;
    return &pack;
  }
  return nullptr;
}

void StarterPacks::updatePacks() {
  const double now = ServerPlugin::getDate() / 1000;
  for (StarterPackData& pack : packs_) {
    // Only open packs can expire, so a redeemed one keeps its status.
    const bool hasExpired = pack.status == StarterPackData::PACK_OPEN && pack.endTime <= now;
    if (hasExpired) pack.status = StarterPackData::PACK_CLOSED;
  }
}

void StarterPacks::updateFromEsob(const ServerObject& answer) {
  const int id = answer.getInteger(STARTER_PACK_ID, 0);
  if (id == 0) return;  // something else was bought

  StarterPackData* bought = getPack(id);
  if (bought) bought->status = StarterPackData::PACK_REDEEMED;
}
