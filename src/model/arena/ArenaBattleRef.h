#pragma once

#include "model/arena/ArenaPlayerInfo.h"
#include "model/battle/BattleRef.h"

class EventInfoRef;

// The battle for which the player selects an arena team. The opponents are added later.
class ArenaBattleRef : public BattleRef {
 public:
  ArenaBattleRef(std::shared_ptr<ArenaPlayerInfo> playerInfo, Record<EventInfoRef> eventInfoRef)
      : BattleRef("Arena", {}, 1),
        playerInfo_(std::move(playerInfo)),
        eventInfoRef_(std::move(eventInfoRef)) {}

  const std::shared_ptr<ArenaPlayerInfo>& playerInfo() const { return playerInfo_; }  // may be null
  const Record<EventInfoRef>& eventInfoRef() const { return eventInfoRef_; }

 private:
  std::shared_ptr<ArenaPlayerInfo> playerInfo_;
  Record<EventInfoRef> eventInfoRef_;
};
