#include "ui/utility/MapScroll.h"

#include <algorithm>
#include <cmath>

#include "ui/utility/Panel.h"
#include "ui/utility/ScrollBar.h"

MapScroll::MapScroll(Panel& panel) : panel_(&panel), bar_(make<ScrollBar>()) {
  bar_->listenForWheel(&panel);
  bar_->listenForSwipe(&panel, ScrollBar::HORIZONTAL);
  bar_->on(event::change, this, &MapScroll::place);
}

MapScroll::~MapScroll() = default;

void MapScroll::setWidth(double width) {
  // Minimum number of scroll bar units in view. One notch of the mouse wheel scrolls by one unit.
  constexpr double unitsInView = 5;
  const double share = bar_->scrollPosition() / bar_->trackSize();
  const double units = std::max(std::ceil(width / (panel_->width() / unitsInView)), 1.0);
  unit_ = width / units;
  bar_->setTrackSize(units);
  bar_->setThumbSize(panel_->width() / unit_);
  bar_->setScrollPosition(share * units);
  place();
}

void MapScroll::moveTo(double x, double place, double seconds) {
  const double position = (x - place) / unit_;
  if (seconds > 0) return bar_->tweenTo(position, seconds);
  bar_->setScrollPosition(position);
  this->place();
}

void MapScroll::place() {
  panel_->contents().setX(-bar_->scrollPosition() * unit_);
  dispatch(event::change);
}
