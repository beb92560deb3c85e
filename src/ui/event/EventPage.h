#pragma once

#include "model/book/BaseBook.h"
#include "ui/game/Page.h"

class DALCEvent;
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
  // Returns the card of an event, or null. Ids are only unique within an event type.
  EventTile* getTileByID(int eventType, int id) const;

 private:
  void showBackground();
  void layOut();
  void removeTiles();
  void onAllStats(DALCEvent& reply);
  void showTiles();
  void onTileEnded(EventTile* tile);
  void trackNext();
  void onTick();

  std::vector<Ref<EventTile>> tiles_;
  RowList* strip_ = nullptr;
  ServerContent* serverContent_;
  // The next event to start. Once it has started, the page asks the server repeatedly until the
  // event is listed.
  Record<EventInfoRef> next_;
  int reloadCount_;
};
