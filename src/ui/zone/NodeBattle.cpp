#include "ui/zone/NodeBattle.h"

#include "dalcs/GameDALC.h"
#include "model/character/PlayerSession.h"
#include "model/character/Reward.h"
#include "ui/menu/MenuScreen.h"

namespace {

// Owns the pending request. Reset as soon as the battle starts.
Ref<Object> waiting;
const bool registered = PlayerSession::onEnd([] { waiting = nullptr; });

}  // namespace

void enterNodeBattle(const ZoneNodeRef& node) {
  if (!MenuScreen::current() || waiting) return;
  waiting = make<Object>();
  GameDALC::once(GameDALCEvent::ENTER_BATTLE, waiting, [] { waiting = nullptr; });
  ask(GameDALC::doNodeBattle(node), waiting, [] {},
      {.keepLoading = true,
       .apply = [](DALCEvent& reply) { creditRefills(reply.esob); },
       .failed =
           [](DALCEvent& reply) {
             waiting = nullptr;
             creditRefills(reply.esob);
           }});
}
