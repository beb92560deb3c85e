#pragma once

#include "runtime/core/Dispatcher.h"

class Panel;
class ScrollBar;

// Lets the player scroll a map with the wheel or by swiping. Dispatches `change` whenever the map
// moves.
class MapScroll : public Dispatcher {
 public:
  explicit MapScroll(Panel& panel);
  ~MapScroll() override;

  // Sets the width of the map and keeps the relative scroll position. Call it again when the
  // panel's width changes.
  void setWidth(double width);
  // Scrolls the map so that its x coordinate `mapX` appears at the panel's x coordinate `panelX`,
  // or as close to it as possible.
  void moveTo(double mapX, double panelX, double seconds = 0);

 private:
  void placeMap();

  const Ref<Panel> panel_;
  const Ref<ScrollBar> bar_;  // never shown, only keeps the scroll position
  double unit_ = 1;           // width of one scroll bar unit in the panel
};
