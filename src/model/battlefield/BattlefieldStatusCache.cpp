/*
 * Holds the two status lists and decides when to ask the server for new ones. The getters return
 * at once with whatever is stored, and a reply fills the list later and dispatches an event, so
 * callers have to listen for that event to see fresh data. A message that already contains both
 * lists goes through updateStatusesFromEsObject() and needs no request.
 */
#include "model/battlefield/BattlefieldStatusCache.h"

#include "es/Lists.h"
#include "model/event/EventInfoBook.h"

template <class T>
bool BattlefieldStatusCache::Cached<T>::isOld() const {
  // A list filled at 1,000,000 is still fresh at 1,120,000 and old at 1,120,001. `updated` starts
  // at 0, so a list that was never filled counts as old.
  constexpr double lifetime = 120'000;  // milliseconds
  return ServerPlugin::getDate() - updated > lifetime;
}

template <class T>
void BattlefieldStatusCache::Cached<T>::fill(const ServerObject& message) {
  list = readList(message, key, T::fromEsObject);
  updated = ServerPlugin::getDate();
}

// Requests a new list in the background. If that fails, keeps the old list and shows no error.
template <class T>
void BattlefieldStatusCache::refresh(Cached<T>& cached, const Request& request, Name event) {
  ask(request, this,
      [this, &cached, event](DALCEvent& reply) {
        // Without the key there is nothing to read, so the list and its time stay as they are and
        // the next getter asks again.
        if (!reply.esob.has(cached.key)) return;
        cached.fill(reply.esob);
        dispatch(event);
      },
      {.loading = false, .showError = false});
}

BattlefieldStatusCache& BattlefieldStatusCache::instance() {
  // Never deleted, so the cache remains usable while other static objects are destroyed at exit.
  static auto* cache = new Ref<BattlefieldStatusCache>(make<BattlefieldStatusCache>());
  return **cache;
}

void BattlefieldStatusCache::init() {
  // If just one list is empty, both getters run, but each requests only a list that is old.
  if (!nodes_.list.empty() && !areas_.list.empty()) return;
  const auto current = EventInfoBook::getCurrentEventInfoRef(EventRef::EVENT_TYPE_BATTLEFIELD);
  if (!current) return;
  getNodeStatus(current->id());
  getAreaStatus(current->id());
}

const std::vector<BattlefieldNodeStatusData>& BattlefieldStatusCache::getNodeStatus(
    int battlefieldID) {
  if (nodes_.isOld())
    refresh(nodes_, BattlefieldDALC::getBattlefieldNodeStatus(battlefieldID),
            Name(BattlefieldDALCEvent::GET_BATTLEFIELD_NODE_STATUS));
  return nodes_.list;
}

const std::vector<BattlefieldAreaStatusData>& BattlefieldStatusCache::getAreaStatus(
    int battlefieldID) {
  if (areas_.isOld())
    refresh(areas_, BattlefieldDALC::getBattlefieldAreaStatus(battlefieldID),
            Name(BattlefieldDALCEvent::GET_BATTLEFIELD_AREA_STATUS));
  return areas_.list;
}

void BattlefieldStatusCache::updateStatusesFromEsObject(const ServerObject& message) {
  nodes_.fill(message);
  areas_.fill(message);
  dispatch(Name(BattlefieldDALCEvent::GET_BATTLEFIELD_NODE_STATUS));
}
