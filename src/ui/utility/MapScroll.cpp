#include "ui/utility/MapScroll.h"

#include <algorithm>
#include <cmath>

#include "ui/utility/Panel.h"
#include "ui/utility/ScrollBar.h"

MapScroll::MapScroll(Panel& panel) : panel_(&panel), bar_(make<ScrollBar>()) {
  bar_->listenForWheel(&panel);
  bar_->listenForSwipe(&panel, ScrollBar::HORIZONTAL);
  bar_->on(event::change, this, &MapScroll::placeMap);
}

MapScroll::~MapScroll() = default;

void MapScroll::setWidth(double width) {
  const double scrolledShare = bar_->scrollPosition() / bar_->trackSize();

  // Divide the map into equal units for the scroll bar. One notch of the mouse wheel scrolls by one
  // unit, so a unit is at most a fifth of the panel.
  const double largestUnit = panel_->width() / 5;
  const double unitsInMap = std::max(std::ceil(width / largestUnit), 1.0);
  unit_ = width / unitsInMap;
  const double unitsInPanel = panel_->width() / unit_;

  bar_->setTrackSize(unitsInMap);
  bar_->setThumbSize(unitsInPanel);
  bar_->setScrollPosition(scrolledShare * unitsInMap);
  placeMap();
}

void MapScroll::moveTo(double mapX, double panelX, double seconds) {
  const double position = (mapX - panelX) / unit_;
  if (seconds > 0) {
    bar_->tweenTo(position, seconds);
  } else {
    bar_->setScrollPosition(position);
    placeMap();  // unlike tweenTo(), setScrollPosition() doesn't dispatch `change`
  }
}

void MapScroll::placeMap() {
  panel_->contents().setX(-bar_->scrollPosition() * unit_);
  dispatch(event::change);
}
