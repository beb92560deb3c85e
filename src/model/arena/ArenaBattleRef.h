#pragma once

#include "model/arena/ArenaPlayerInfo.h"
#include "model/battle/BattleRef.h"

class EventInfoRef;

// A battle without enemies, used for selecting a team for an arena event.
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
