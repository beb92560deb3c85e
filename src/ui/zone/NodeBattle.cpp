#include "ui/zone/NodeBattle.h"

#include "dalcs/GameDALC.h"
#include "model/character/PlayerSession.h"
#include "model/character/Reward.h"
#include "ui/menu/MenuScreen.h"

namespace {

// Exists while the game is waiting for a battle to start. Owns the request and its listeners, which
// end with it.
Ref<Object> pendingEntry;

void stopWaiting() { pendingEntry = nullptr; }

const bool registered = PlayerSession::onEnd(stopWaiting);

}  // namespace

void enterNodeBattle(const ZoneNodeRef& node) {
  const bool isWaiting = pendingEntry != nullptr;
  if (!MenuScreen::current() || isWaiting) return;

  pendingEntry = make<Object>();
  // The battle may start before or after the answer to this request arrives.
  GameDALC::once(GameDALCEvent::ENTER_BATTLE, pendingEntry, stopWaiting);

  const auto onAccepted = [](DALCEvent& reply) { creditRefills(reply.esob); };
  const auto onFailed = [](DALCEvent& reply) {
    stopWaiting();
    creditRefills(reply.esob);
  };
  const auto keepWaiting = [] {};  // the loading window stays open until the battle starts
  ask(GameDALC::doNodeBattle(node), pendingEntry, keepWaiting,
      {.keepLoading = true, .apply = onAccepted, .failed = onFailed});
}
