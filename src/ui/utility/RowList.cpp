#include "ui/utility/RowList.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "runtime/art/Art.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Slot.h"

namespace {

constexpr double epsilon = 1e-6;

// Returns the centre of a tile relative to its position, in the units of its parent.
Point middleOf(const DisplayObject& tile) {
  const Rect box = tile.bounds();
  if (box.empty()) return {};

  // If the origin is near the centre, the tile was drawn around it. Then use the origin, so that
  // ornaments on one side don't shift the tile.
  const Point center = box.center();
  const bool isNearX = std::fabs(center.x) <= box.width / 6;
  const bool isNearY = std::fabs(center.y) <= box.height / 6;
  if (isNearX && isNearY) return {};
  return {center.x * tile.scaleX(), center.y * tile.scaleY()};
}

constexpr const char* EMPTY_PICTURE = "emptyMC";  // shown in an empty list, above its text

void replaceEmptyPicture(Sprite& emptyList, std::string_view symbol) {
  DisplayObject& old = emptyList.child(EMPTY_PICTURE);
  const Ref<Sprite> picture = Art::create(symbol);
  picture->name = EMPTY_PICTURE;
  picture->setPosition(old.position());
  emptyList.replace(&old, picture);
}

void setEmptyListText(Sprite& emptyList, std::string_view text, double maxWidth) {
  auto& field = emptyList.child<TextField>("emptyTxt");
  field.setWidth(std::min(field.width(), maxWidth));
  field.setX(-field.width() / 2);
  Util::verticalAlignTextfield(field, text);
}

}  // namespace

RowList::RowList(double width, double height, const Layout& layout)
    : layout_(layout), panel_(make<Panel>()), scrollBar_(make<ScrollBar>()) {
  add(panel_);
  resize(width, height, layout.padding);
  scrollBar_->listenForWheel(this);
  scrollBar_->listenForSwipe(panel_,
                             layout.horizontal ? ScrollBar::HORIZONTAL : ScrollBar::VERTICAL);
  scrollBar_->on(event::change, this, &RowList::place);
}

RowList& RowList::in(DisplayObject& placeholder, const Layout& layout) {
  const Rect box = Util::vacate(placeholder);
  const auto list = make<RowList>(box.width, box.height, layout);
  Util::showIn(placeholder, list, Fit::none);
  return *list;
}

void RowList::resize(double width, double height, double padding) {
  box_ = {0, 0, width, height};
  layout_.padding = padding;
  scrollBar_->setScrollPosition(scrollBar_->targetPosition());
  showBar(layout_.scrollBar && !layout_.horizontal);
}

void RowList::showBar(bool shown) {
  constexpr double gap = 4;
  const double barWidth = shown ? ScrollBar::WIDTH + gap : 0;
  panel_->setSize(box_.width - barWidth, box_.height);
  panel_->addBG();  // resizes the area that receives swipes
  panel_->revalidate();
  if (!shown) return scrollBar_->detach();

  scrollBar_->setPosition(box_.width - ScrollBar::WIDTH, 0);
  scrollBar_->setHeight(box_.height);
  add(scrollBar_);
}

double RowList::visibleLength() const {
  return layout_.horizontal ? panel_->width() : panel_->height();
}

double RowList::breadth() const { return layout_.horizontal ? panel_->height() : panel_->width(); }

double RowList::columnCenter(int column) const {
  const double step = layout_.columnPitch > 0 ? layout_.columnPitch : breadth() / layout_.columns;
  const double margin = std::max(0.0, (breadth() - step * layout_.columns) / 2);
  return margin + (column + 0.5) * step;
}

void RowList::setRows(int count, Create create, const OwnRow& ownRow) {
  scrollBar_->setScrollPosition(0);
  refill(count, std::move(create), ownRow);
}

void RowList::setRows(std::vector<Ref<DisplayObject>> rows) {
  const int count = static_cast<int>(rows.size());
  setRows(count, [rows = std::move(rows)](int index) { return rows[index]; });
}

void RowList::refill(int count, Create create, const OwnRow& ownRow) {
  const KeepAlive keep;  // the caller may be one of the removed tiles
  panel_->clear();
  create_ = std::move(create);
  first_ = last_ = 0;
  layOut(count, ownRow);
  if (empty_) empty_->setVisible(cells_.empty());
  scrollBar_->setVisible(!cells_.empty());
  jumpTo(scrolled());  // the same position, unless the list has become shorter
}

void RowList::renew(int count, Create create) {
  refill(count, std::move(create));
  panel_->contents().letClicksThrough();
}

void RowList::layOut(int count, const OwnRow& ownRow) {
  double end = createCells(count, ownRow);
  if (layout_.autoHideBar) {
    const bool mustScroll = end + layout_.padding > box_.height;
    showBar(mustScroll);
    end = createCells(count, ownRow);  // again, because the bar changes the width of the panel
  }

  const double spare = visibleLength() - end - layout_.padding;
  if (layout_.centered && spare > 0) {
    for (Cell& cell : cells_) cell.start += spare / 2;
  }

  scrollBar_->setThumbSize(visibleLength() / layout_.pitch);
  scrollBar_->setTrackSize((end + layout_.padding) / layout_.pitch);
}

// Chooses the places of all tiles, and returns where the last row ends.
double RowList::createCells(int count, const OwnRow& ownRow) {
  cells_.clear();
  double rowStart = 0, end = layout_.padding;
  int column = 0;
  for (int i = 0; i < count; ++i) {
    const double ownLength = ownRow ? ownRow(i) : 0;
    if (ownLength > 0) {
      cells_.push_back({.start = end, .length = ownLength, .across = breadth() / 2});
      end += ownLength;
      column = 0;
      continue;
    }

    if (column == 0) {  // begin a new row
      rowStart = end;
      end += layout_.pitch;
    }
    cells_.push_back({.start = rowStart, .length = layout_.pitch, .across = columnCenter(column)});
    column = (column + 1) % layout_.columns;
  }
  return end;
}

void RowList::setEmptyText(std::string_view text, std::string_view picture) {
  if (empty_) empty_->detach();
  empty_ = &add(Art::create("RowList"));
  empty_->mouseEnabled = empty_->mouseChildren = false;
  if (!picture.empty()) replaceEmptyPicture(*empty_, picture);
  setEmptyListText(*empty_, text, panel_->width());

  // A low list has room only for the text.
  if (empty_->height() > box_.height) empty_->child(EMPTY_PICTURE).detach();
  Util::fitInto(*empty_, box_, Fit::none);
  empty_->setVisible(cells_.empty());
}

DisplayObject* RowList::row(int index) const {
  return index >= 0 && index < count() ? cells_[index].tile.get() : nullptr;
}

void RowList::jumpTo(double offset) {
  scrollBar_->setScrollPosition(offset / layout_.pitch);
  place();
}

void RowList::scrollTo(int index, bool smoothly) {
  if (cells_.empty()) return;
  const double offset = cells_[std::clamp(index, 0, count() - 1)].start - layout_.padding;
  if (smoothly)
    scrollBar_->tweenTo(offset / layout_.pitch);
  else
    jumpTo(offset);
}

DisplayObject* RowList::reveal(int index) {
  const Cell& cell = cells_[index];
  // The smallest and largest offsets at which the whole tile is visible.
  const double smallest = cell.start + cell.length - visibleLength();
  const double largest = cell.start;
  jumpTo(std::min(largest, std::max(scrolled(), smallest)));
  return row(index);
}

bool RowList::atStart() const { return scrollBar_->targetPosition() <= epsilon; }

bool RowList::atEnd() const {
  return scrollBar_->targetPosition() >=
         scrollBar_->trackSize() - scrollBar_->thumbSize() - epsilon;
}

void RowList::useArrows(DisplayObject& back, DisplayObject& forth, int rows) {
  const double page = std::max(1.0, std::floor(visibleLength() / layout_.pitch + epsilon));
  const double step = rows > 0 ? rows : page;
  useArrow(back, -step);
  useArrow(forth, step);
}

void RowList::useArrow(DisplayObject& arrow, double rows) {
  Util::onClick(arrow, this,
                [=, this] { scrollBar_->tweenTo(scrollBar_->targetPosition() + rows); });

  const auto update = [this, &arrow, rows] {
    const bool everythingFits = atStart() && atEnd();
    const bool isAtEdge = rows > 0 ? atEnd() : atStart();
    arrow.setVisible(!everythingFits);
    Util::enableButton(&arrow, !isAtEdge);
  };
  on(event::scroll, &arrow, update);
  update();
}

void RowList::place() {
  const double from = scrolled(), to = from + visibleLength();
  if (layout_.horizontal)
    panel_->contents().setPosition(-from, 0);
  else
    panel_->contents().setPosition(0, -from);

  // The cells are sorted, so the visible ones are next to each other.
  const auto endsBefore = [=](const Cell& cell) {
    return cell.start + cell.length <= from + epsilon;
  };
  const auto startsBefore = [=](const Cell& cell) { return cell.start < to - epsilon; };
  const auto first = std::ranges::partition_point(cells_, endsBefore) - cells_.begin();
  const auto last = std::ranges::partition_point(cells_, startsBefore) - cells_.begin();
  showCells(static_cast<int>(first), static_cast<int>(last));
  dispatch(event::scroll);
}

// Shows the tiles from `first` to the one before `last`, and hides all others.
void RowList::showCells(int first, int last) {
  const int firstBefore = first_, lastBefore = last_;
  first_ = first;
  last_ = last;
  for (int i = firstBefore; i < lastBefore; ++i) {
    const bool isVisible = i >= first && i < last;
    if (!isVisible && row(i)) row(i)->setVisible(false);
  }
  for (int i = first; i < last; ++i) {
    const bool wasVisible = i >= firstBefore && i < lastBefore;
    if (!wasVisible) show(i);
  }
}

void RowList::show(int index) {
  if (!row(index)) createTile(index);
  if (row(index)) row(index)->setVisible(true);
}

void RowList::createTile(int index) {
  const Ref<DisplayObject> tile = create_(index);
  if (!tile) return;

  cells_[index].tile = tile;
  // If the scroll bar is hidden when it isn't needed, tiles are as wide as the whole list. Shrink
  // them if the bar takes up some of this width.
  if (layout_.autoHideBar) tile->setScale(panel_->width() / box_.width);
  centerTile(cells_[index]);
  panel_->add(tile);
}

// Moves a tile to the centre of its cell.
void RowList::centerTile(const Cell& cell) {
  const double along = cell.start + cell.length / 2;  // in the direction in which the list scrolls
  const Point cellCenter =
      layout_.horizontal ? Point{along, cell.across} : Point{cell.across, along};
  const Point tileCenter = middleOf(*cell.tile);
  cell.tile->setPosition(cellCenter.x - tileCenter.x, cellCenter.y - tileCenter.y);
}
