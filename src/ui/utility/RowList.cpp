#include "ui/utility/RowList.h"

#include <algorithm>
#include <cmath>

RowList::RowList(double width, double height, const Layout& layout)
    : layout_(layout), panel_(make<Panel>()), scrollBar_(make<ScrollBar>()) {
  const double barRoom = layout.scrollBar ? ScrollBar::WIDTH + 4 : 0;
  panel_->setSize(width - barRoom, height);
  panel_->addBG();
  add(panel_);
  if (layout.scrollBar) {
    scrollBar_->setPosition(width - ScrollBar::WIDTH, 0);
    scrollBar_->setHeight(height);
    add(scrollBar_);
  }
  scrollBar_->listenForWheel(panel_);
  scrollBar_->listenForSwipe(panel_, layout.horizontal);
  scrollBar_->on(event::change, this, &RowList::place);
}

double RowList::visibleLength() const {
  return layout_.horizontal ? panel_->width() : panel_->height();
}

void RowList::setRows(int count, Create create) {
  panel_->clear();
  create_ = std::move(create);
  tiles_.assign(std::max(count, 0), nullptr);
  const int rows = (count + layout_.columns - 1) / layout_.columns;
  const double length = rows * layout_.pitch + 2 * layout_.padding;
  scrollBar_->setThumbSize(visibleLength() / layout_.pitch);
  scrollBar_->setTrackSize(length / layout_.pitch);
  scrollBar_->stopTween();
  scrollBar_->setScrollPosition(0);
  place();
}

void RowList::setRows(std::vector<Ref<DisplayObject>> rows) {
  const int count = static_cast<int>(rows.size());
  setRows(count, [rows = std::move(rows)](int index) { return rows[index]; });
}

DisplayObject* RowList::row(int index) const {
  return index >= 0 && index < count() ? tiles_[index].get() : nullptr;
}

void RowList::scrollTo(int index, bool smoothly) {
  const double row = index / layout_.columns;
  if (smoothly) {
    scrollBar_->tweenTo(row);
  } else {
    scrollBar_->setScrollPosition(row);
    place();
  }
}

void RowList::place() {
  const double scrolled = scrollBar_->scrollPosition() * layout_.pitch;
  panel_->contents().setPosition(layout_.horizontal ? -scrolled : 0,
                                 layout_.horizontal ? 0 : -scrolled);
  const int first = static_cast<int>(std::floor((scrolled - layout_.padding) / layout_.pitch));
  const int last =
      static_cast<int>(std::ceil((scrolled + visibleLength() - layout_.padding) / layout_.pitch));
  for (int i = 0; i < count(); ++i) {
    const int row = i / layout_.columns;
    const bool inView = row >= first && row < last;
    if (inView && !tiles_[i]) {
      const Ref<DisplayObject> tile = create_(i);
      if (!tile) continue;
      tiles_[i] = tile;
      const double along = layout_.padding + row * layout_.pitch;
      const double across = i % layout_.columns * layout_.columnPitch;
      tile->setPosition(tile->x() + (layout_.horizontal ? along : across),
                        tile->y() + (layout_.horizontal ? across : along));
      panel_->add(tile);
    }
    if (tiles_[i]) tiles_[i]->setVisible(inView);
  }
}
