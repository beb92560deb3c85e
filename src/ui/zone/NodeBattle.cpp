#include "ui/zone/NodeBattle.h"

#include "dalcs/GameDALC.h"
#include "model/character/PlayerSession.h"
#include "model/character/Reward.h"
#include "ui/menu/MenuScreen.h"

namespace {

bool waiting = false;
const bool forgets = PlayerSession::onEnd([] { waiting = false; });

}  // namespace

void enterNodeBattle(const ZoneNodeRef& node) {
  MenuScreen* menu = MenuScreen::current();
  if (!menu || std::exchange(waiting, true)) return;
  GameDALC::once(GameDALCEvent::ENTER_BATTLE, menu, [] { waiting = false; });
  ask(GameDALC::doNodeBattle(node), menu, [](DALCEvent& reply) { creditRefills(reply.esob); },
      {.keepLoading = true, .failed = [](DALCEvent& reply) {
         waiting = false;
         creditRefills(reply.esob);
       }});
}
