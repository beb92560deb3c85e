#include "ui/zone/NodeBattle.h"

#include "dalcs/GameDALC.h"
#include "model/character/Character.h"
#include "ui/menu/MenuScreen.h"

namespace {

void takeEnergy(DALCEvent& reply) {
  Character* player = Character::current();
  if (!player || !reply.esob.has(EsConstants::CHARACTER_ENERGY)) return;
  player->setEnergy(reply.esob.getInteger(EsConstants::CHARACTER_ENERGY));
  player->setEnergyMilliseconds(reply.esob.getNumber(EsConstants::CHARACTER_ENERGY_MILLISECONDS));
}

}  // namespace

void enterNodeBattle(const ZoneNodeRef& node) {
  static auto* waiting = new Weak<MenuScreen>;  // so that the wait ends with the session
  MenuScreen* menu = MenuScreen::current();
  if (!menu || *waiting == menu) return;
  *waiting = menu;
  GameDALC::once(GameDALCEvent::ENTER_BATTLE, menu, [] { *waiting = {}; });
  ask(GameDALC::doNodeBattle(node), menu, [](DALCEvent& reply) { takeEnergy(reply); },
      {.keepLoading = true, .failed = [](DALCEvent& reply) {
         *waiting = {};
         takeEnergy(reply);
       }});
}
