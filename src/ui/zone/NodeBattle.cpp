#include "ui/zone/NodeBattle.h"

#include "dalcs/GameDALC.h"
#include "model/character/Character.h"
#include "model/character/PlayerSession.h"
#include "ui/menu/MenuScreen.h"

namespace {

bool waiting = false;
const bool forgets = PlayerSession::onEnd([] { waiting = false; });

void takeEnergy(DALCEvent& reply) {
  Character* player = Character::current();
  if (!player || !reply.esob.has(EsConstants::CHARACTER_ENERGY)) return;
  player->setEnergy(reply.esob.getInteger(EsConstants::CHARACTER_ENERGY));
  player->setEnergyMilliseconds(reply.esob.getNumber(EsConstants::CHARACTER_ENERGY_MILLISECONDS));
}

}  // namespace

void enterNodeBattle(const ZoneNodeRef& node) {
  MenuScreen* menu = MenuScreen::current();
  if (!menu || std::exchange(waiting, true)) return;
  GameDALC::once(GameDALCEvent::ENTER_BATTLE, menu, [] { waiting = false; });
  ask(GameDALC::doNodeBattle(node), menu, [](DALCEvent& reply) { takeEnergy(reply); },
      {.keepLoading = true, .failed = [](DALCEvent& reply) {
         waiting = false;
         takeEnergy(reply);
       }});
}
