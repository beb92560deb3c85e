#pragma once

#include "model/event/EventInfoBook.h"
#include "model/event/EventInfoData.h"
#include "ui/game/GameSprite.h"

class BattleEvent;
class DailyDungeonEventRef;

// The card of one run of an event, around its origin. It fades and closes when the run is over.
class EventTile : public GameSprite {
 public:
  static constexpr double WIDTH = 270;

  // The books have to know the event of the run.
  EventTile(Record<EventInfoRef> occurrence, const EventInfoData& standing);

  const Record<EventInfoRef>& eventInfoRef() const { return occurrence_; }
  // Shows the goal that follows these points, and what it earns.
  void setNextRewards(int points);
  // Once a second.
  void onTick();
  // Comes to its place from so far to the right.
  void slideFrom(double distance);

 private:
  const DailyDungeonEventRef* dungeon() const;  // none for other events
  int challenge() const;
  std::string description() const;
  std::string rankText() const;
  void showTimes();
  void showEnter();
  void showChallenge();
  void setReward(const Ref<ItemData>& item);

  void askStats(bool loading, std::function<void(const ServerObject&)> then);
  void showRewards();
  void enter();
  void chooseChallenge();
  void onBattleClosed(BattleEvent& event);

  const Record<EventInfoRef> occurrence_;
  const Record<EventRef> event_;
  EventInfoData standing_;
  ItemList nextItems_;  // take turns
  int ticks_ = 0;       // since the first of them was shown
  Ref<ItemData> shownItem_;
  bool ended_ = false;
};
