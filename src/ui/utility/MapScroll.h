#pragma once

#include "runtime/core/Dispatcher.h"

class Panel;
class ScrollBar;

// Lets the player move a map sideways that is wider than the panel it lies in, by wheel and swipe.
// It raises `change` with every move.
class MapScroll : public Dispatcher {
 public:
  explicit MapScroll(Panel& panel);
  ~MapScroll() override;

  // After a change of its width or of the panel's. The view keeps its share of the way.
  void setWidth(double width);
  // Brings a place of the map as near as can be to one of the panel.
  void moveTo(double x, double place, double seconds = 0);

 private:
  void place();

  const Ref<Panel> panel_;
  const Ref<ScrollBar> bar_;  // not shown; it keeps the position
  double unit_ = 1;           // of the position, in those of the panel
};
