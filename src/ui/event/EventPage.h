#pragma once

#include "model/book/BaseBook.h"
#include "ui/game/Page.h"

class DALCEvent;
class EventInfoRef;
class EventTile;
class ServerContent;
class RowList;

// A strip of cards, one for each event that the server names, the one that ends first in front.
class EventPage : public Page {
 public:
  EventPage();
  ~EventPage() override;

  void refreshTiles();
  void update() override { refreshTiles(); }
  // The card of a run, or none. Ids are unique only within a type.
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
  Record<EventInfoRef> next_;  // to start: the server is asked again until it names that
  int reloadCount_;
};
