#pragma once

#include "model/book/BaseBook.h"
#include "ui/game/Page.h"

class DALCEvent;
struct EventInfoData;
class EventInfoRef;
class EventTile;
class ServerContent;
class RowList;

// A horizontal list with a card for each event, sorted by end date.
class EventPage : public Page {
 public:
  EventPage();
  ~EventPage() override;

  void refreshTiles();
  void update() override { refreshTiles(); }
  // Returns an event's card, or null if there is none. Event ids are only unique within their type.
  EventTile* getTileByID(int eventType, int id) const;

 private:
  void createStrip();
  void requestCards();
  void showBackground();
  void layOut();
  void removeTiles();
  void onAllStats(DALCEvent& reply);
  void addTile(const Record<EventInfoRef>& occurrence, const EventInfoData& standing);
  void showTiles();
  void onTileEnded(EventTile* ended);
  void slideTilesFrom(const std::vector<double>& oldPositions);
  std::vector<double> tilePositions() const;
  void trackNext();
  void onTick();
  void waitForNext();

  std::vector<Ref<EventTile>> tiles_;
  RowList* strip_ = nullptr;
  ServerContent* serverContent_;
  // The next event to start. Once it has started, the page asks the server repeatedly until the
  // event is listed.
  Record<EventInfoRef> next_;
  int secondsToReload_;  // counts only after `next_` has started
};
