#include "dalcs/GameDALC.h"

#include "model/zone/ZoneBook.h"

// Passes a message to the class that it belongs to. Ignores messages for unknown classes.
static void handle(const ServerObject& message) {
  DataAccess* access = DataAccess::find(message.getInteger(EsConstants::DALC_ID));
  if (access) access->parse(message);
}

// Registers the callbacks when the program starts.
[[maybe_unused]] static const auto receiver = ServerPlugin::receiver = {
    .handle = handle, .forgetRequests = forgetRequests, .sendDisconnect = [] {
      GameDALC::doDisconnect();
    }};

Request GameDALC::doNodeBattle(const ZoneNodeRef& node) {
  return send(NODE_BATTLE, ServerObject()
                               .setInteger(EsConstants::ZONE_ID, node.zoneID())
                               .setInteger(EsConstants::ZONE_DIFFICULTY, node.difficulty())
                               .setInteger(EsConstants::ZONE_NODE_ID, node.id()));
}
