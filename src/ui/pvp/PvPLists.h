#pragma once

#include "model/event/EventInfoBook.h"
#include "ui/game/GameSprite.h"

// Lists the player's fights in a gauntlet.
class PvPEventHistoryContent : public GameSprite {
 public:
  explicit PvPEventHistoryContent(const EventInfoRef& occurrence);
};

// Shows the leaderboards of the current and the previous gauntlet. Each is requested when it is
// first shown.
class PvPLeaderboardContent : public GameSprite {
 public:
  enum { TAB_PREVIOUS, TAB_CURRENT };

  explicit PvPLeaderboardContent(int eventType);
  void setTab(int tab);

 private:
  const Record<EventInfoRef> occurrences_[2];  // may be null
  Ref<Sprite> panels_[2];
};
