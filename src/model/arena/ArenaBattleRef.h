#pragma once

#include "model/arena/ArenaPlayerInfo.h"
#include "model/battle/BattleRef.h"

class EventInfoRef;

// Represents an arena event in the window where the player selects a team. It has no enemies.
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
