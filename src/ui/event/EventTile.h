#pragma once

#include "model/event/EventInfoBook.h"
#include "model/event/EventInfoData.h"
#include "ui/game/GameSprite.h"

class BattleEvent;
class DALCEvent;
class DailyDungeonEventRef;

// A card for an event, centred on its origin. It fades out and closes when the event ends.
class EventTile : public GameSprite {
 public:
  static constexpr double WIDTH = 270;

  // EventInfoBook::lookupEvent(occurrence) must not return null.
  EventTile(Record<EventInfoRef> occurrence, const EventInfoData& standing);

  const Record<EventInfoRef>& eventInfoRef() const { return occurrence_; }
  // Shows the next goal after `points`, and its rewards.
  void setNextRewards(int points);
  // Called once a second.
  void onTick();
  // Slides the card to its current position, starting `distance` units further right.
  void slideFrom(double distance);

 private:
  const DailyDungeonEventRef* dungeon() const;  // null for other events
  int challenge() const;
  void showBanner();
  void connectButtons();
  std::string description() const;
  std::string rankText() const;
  void showTimes();
  void showEnter();
  int attemptsLeft(int points) const;  // only for dungeons
  void showChallenge();
  void showProgress(const char* label, int value, int goal);
  void setReward(const Ref<ItemData>& item);
  void showNextItem();
  void fadeTo(const Ref<ItemData>& item);
  void inspectReward();
  void leave();

  enum class Waiting { HIDDEN, VISIBLE };  // whether a request shows the loading window

  void askStats(Waiting waiting, std::function<void(const ServerObject&)> then);
  void showRewards();
  void enter();
  void onEntered(DALCEvent& reply);
  void chooseChallenge();
  void onBattleClosed(BattleEvent& event);

  const Record<EventInfoRef> occurrence_;
  const Record<EventRef> event_;
  EventInfoData standing_;
  ItemList nextItems_;  // rewards for the next goal, shown one after another
  int ticks_ = 0;       // seconds since the first reward was shown
  Ref<ItemData> shownItem_;
  bool ended_ = false;
};
