#include "dalcs/GameDALC.h"

#include "model/zone/ZoneBook.h"

[[maybe_unused]] static const auto receiver = ServerPlugin::receiver = {
    .handle =
        [](const ServerObject& message) {
          if (DataAccess* access = DataAccess::find(message.getInteger(EsConstants::DALC_ID)))
            access->parse(message);
        },
    .forgetRequests = forgetRequests,
    .sendDisconnect = [] { GameDALC::doDisconnect(); }};

Request GameDALC::doNodeBattle(const ZoneNodeRef& node) {
  return send(NODE_BATTLE, ServerObject()
                               .setInteger(EsConstants::ZONE_ID, node.zoneID())
                               .setInteger(EsConstants::ZONE_DIFFICULTY, node.difficulty())
                               .setInteger(EsConstants::ZONE_NODE_ID, node.id()));
}
