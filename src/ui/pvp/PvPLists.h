#pragma once

#include "model/event/EventInfoBook.h"
#include "ui/game/GameSprite.h"

// The player's fights in a run of a gauntlet.
class PvPEventHistoryContent : public GameSprite {
 public:
  explicit PvPEventHistoryContent(const EventInfoRef& occurrence);
};

// The leaderboards of the present run and of the last one. Each is fetched when it is first shown.
class PvPLeaderboardContent : public GameSprite {
 public:
  enum { TAB_PREVIOUS, TAB_CURRENT };

  explicit PvPLeaderboardContent(int eventType);
  void setTab(int tab);

 private:
  const Record<EventInfoRef> occurrences_[2];  // may be none
  Ref<Sprite> panels_[2];
};
