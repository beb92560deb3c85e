/*
 * Sends the requests that belong to the game as a whole: node and raid battles, idling,
 * disconnecting and reports of requests that couldn't be sent.
 */
#pragma once

#include "dalcs/DataAccess.h"
#include "es/EsConstants.h"

class RevampedGuildRaidRef;
class ZoneNodeRef;

class GameDALC : public DALC<GameDALC, ServerPlugin::GAME_DALC> {
 public:
  static constexpr Action ENTER_BATTLE{0, "ENTER_BATTLE"}, NODE_BATTLE{1, "NODE_BATTLE"},
      NOTIFICATION{2, "NOTIFICATION"}, XML_UPDATE{3, "XML_UPDATE"}, IDLE{4}, DISCONNECT{5},
      RAID_BATTLE{6, "RAID_BATTLE"}, ORPHAN_REQUEST{7},
      SILENT_NOTIFICATION{8, "SILENT_NOTIFICATION"};
  static inline DataAccess access{CLASS_ID};

  static Request doNodeBattle(const ZoneNodeRef& node);
  static constexpr Sender<> doIdle{IDLE};
  static constexpr Sender<> doDisconnect{DISCONNECT};
  static constexpr Sender<RevampedGuildRaidRef, int> doRaidBattle{
      RAID_BATTLE, EsConstants::GUILD_ZONE_RAID_ID, EsConstants::GUILD_RAID_BATTLE_NODEID};
  static void logOrphanBattleRequest(const ServerObject& request) {
    orphanRequest(ServerPlugin::BATTLE_PLUGIN, request);
  }
  // Reports a request that couldn't be sent. `origin` is the id of its data-access class.
  static void orphanRequest(int origin, const ServerObject& request) {
    // A report that couldn't be sent must not be reported in turn, or each failure would cause
    // another. Origin GAME_DALC with action 7 stops here, while origin GAME_DALC with action 1, a
    // node battle, is reported. A request without an action type reads as -1, which matches no
    // code, so it is reported too.
    const bool orphan = origin == ServerPlugin::GAME_DALC &&
                        request.getInteger(EsConstants::ACTION_TYPE, -1) == ORPHAN_REQUEST.code;
    if (orphan) return;
    send(ORPHAN_REQUEST, ServerObject()
                             .setInteger(EsConstants::ORPHAN_DALC, origin)
                             .setObject(EsConstants::ORPHAN_ESOB, request));
  }
};

using GameDALCEvent = GameDALC;
