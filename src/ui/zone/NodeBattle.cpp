#include "ui/zone/NodeBattle.h"

#include "dalcs/GameDALC.h"
#include "model/character/PlayerSession.h"
#include "model/character/Reward.h"
#include "ui/menu/MenuScreen.h"

namespace {

// Owns the pending request. Null unless the game is waiting for a battle to start.
Ref<Object> pending;
const bool registered = PlayerSession::onEnd([] { pending = nullptr; });

}  // namespace

void enterNodeBattle(const ZoneNodeRef& node) {
  if (!MenuScreen::current() || pending) return;

  pending = make<Object>();
  // The battle may start before the answer to this request arrives.
  GameDALC::once(GameDALCEvent::ENTER_BATTLE, pending, [] { pending = nullptr; });

  // The loading window stays open after the answer, until the battle starts.
  const auto onFailed = [](DALCEvent& reply) {
    pending = nullptr;
    creditRefills(reply.esob);
  };
  ask(GameDALC::doNodeBattle(node), pending, [] {},
      {.keepLoading = true,
       .apply = [](DALCEvent& reply) { creditRefills(reply.esob); },
       .failed = onFailed});
}
