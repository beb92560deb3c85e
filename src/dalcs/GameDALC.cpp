#include "dalcs/GameDALC.h"

#include "model/zone/ZoneBook.h"

Request GameDALC::doNodeBattle(const ZoneNodeRef& node) {
  return send(NODE_BATTLE, ServerObject()
                               .setInteger(EsConstants::ZONE_ID, node.zoneID())
                               .setInteger(EsConstants::ZONE_DIFFICULTY, node.difficulty())
                               .setInteger(EsConstants::ZONE_NODE_ID, node.id()));
}
