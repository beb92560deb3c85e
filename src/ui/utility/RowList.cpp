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

// Returns the centre of a tile. If the artwork is roughly centred on its origin, returns the
// origin, so that ornaments don't shift the tile.
Point middleOf(const DisplayObject& tile) {
  const Rect box = tile.bounds();
  const Point middle = box.center();
  const bool drawnAround =
      std::fabs(middle.x) <= box.width / 6 && std::fabs(middle.y) <= box.height / 6;
  if (drawnAround || box.empty()) return {};
  return {middle.x * tile.scaleX(), middle.y * tile.scaleY()};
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
  panel_->setSize(box_.width - (shown ? ScrollBar::WIDTH + 4 : 0), box_.height);
  panel_->addBG();
  panel_->revalidate();
  if (!shown) return scrollBar_->detach();
  scrollBar_->setPosition(box_.width - ScrollBar::WIDTH, 0);
  scrollBar_->setHeight(box_.height);
  add(scrollBar_);
}

double RowList::visibleLength() const {
  return layout_.horizontal ? panel_->width() : panel_->height();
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
  jumpTo(scrolled());
}

void RowList::renew(int count, Create create) {
  refill(count, std::move(create));
  panel_->contents().letClicksThrough();
}

void RowList::layOut(int count, const OwnRow& ownRow) {
  if (layout_.autoHideBar) {
    double length = 0;
    for (int i = 0; i < count; ++i) length += ownRow ? ownRow(i) : layout_.pitch;
    showBar(length > box_.height);
  }
  const double breadth = layout_.horizontal ? panel_->height() : panel_->width();
  const double step = layout_.columnPitch > 0 ? layout_.columnPitch : breadth / layout_.columns;
  const double margin = std::max(0.0, (breadth - step * layout_.columns) / 2);
  cells_.clear();
  double end = layout_.padding;
  for (int i = 0, column = 0; i < count; ++i) {
    if (const double length = ownRow ? ownRow(i) : 0; length > 0) {
      cells_.push_back({end, length, breadth / 2});
      end += length;
      column = 0;
      continue;
    }
    const double start = column == 0 ? end : cells_.back().start;
    cells_.push_back({start, layout_.pitch, margin + (column + 0.5) * step});
    end = start + layout_.pitch;
    column = (column + 1) % layout_.columns;
  }
  if (const double spare = visibleLength() - end - layout_.padding; layout_.centered && spare > 0)
    for (Cell& cell : cells_) cell.start += spare / 2;
  scrollBar_->setThumbSize(visibleLength() / layout_.pitch);
  scrollBar_->setTrackSize((end + layout_.padding) / layout_.pitch);
}

void RowList::setEmptyText(std::string_view text, std::string_view picture) {
  if (empty_) empty_->detach();
  empty_ = &add(Art::create("RowList"));
  empty_->mouseEnabled = empty_->mouseChildren = false;
  if (!picture.empty()) {
    DisplayObject& sack = empty_->child("emptyMC");
    const Ref<Sprite> other = Art::create(picture);
    other->name = sack.name;
    other->setPosition(sack.position());
    empty_->replace(&sack, other);
  }
  auto& field = empty_->child<TextField>("emptyTxt");
  field.setWidth(std::min(field.width(), panel_->width()));
  field.setX(-field.width() / 2);
  Util::verticalAlignTextfield(field, text);
  if (empty_->height() > box_.height) empty_->child("emptyMC").detach();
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
  jumpTo(std::min(cell.start, std::max(scrolled(), cell.start + cell.length - visibleLength())));
  return row(index);
}

bool RowList::atStart() const { return scrollBar_->targetPosition() <= epsilon; }

bool RowList::atEnd() const {
  return scrollBar_->targetPosition() >=
         scrollBar_->trackSize() - scrollBar_->thumbSize() - epsilon;
}

void RowList::useArrows(DisplayObject& back, DisplayObject& forth, int rows) {
  const double page = std::max(1.0, std::floor(visibleLength() / layout_.pitch + epsilon));
  for (const auto& [button, direction] : {std::pair{&back, -1}, {&forth, 1}}) {
    Util::onClick(*button, this, [this, by = direction * (rows > 0 ? rows : page)] {
      scrollBar_->tweenTo(scrollBar_->targetPosition() + by);
    });
    const auto update = [this, arrow = button, onwards = direction > 0] {
      arrow->setVisible(!atStart() || !atEnd());
      Util::enableButton(arrow, onwards ? !atEnd() : !atStart());
    };
    on(event::scroll, button, update);
    update();
  }
}

void RowList::place() {
  const double from = scrolled(), to = from + visibleLength();
  panel_->contents().setPosition(layout_.horizontal ? -from : 0, layout_.horizontal ? 0 : -from);
  const auto countWhile = [this](const auto& holds) {
    return static_cast<int>(std::ranges::partition_point(cells_, holds) - cells_.begin());
  };
  const int first = countWhile([=](const Cell& c) { return c.start + c.length <= from + epsilon; });
  const int last = countWhile([=](const Cell& c) { return c.start < to - epsilon; });
  const int firstBefore = std::exchange(first_, first), lastBefore = std::exchange(last_, last);
  for (int i = firstBefore; i < lastBefore; ++i)
    if ((i < first || i >= last) && row(i)) row(i)->setVisible(false);
  for (int i = first; i < last; ++i)
    if (i < firstBefore || i >= lastBefore) show(i);
  dispatch(event::scroll);
}

void RowList::show(int index) {
  if (!row(index)) {
    const Ref<DisplayObject> tile = create_(index);
    if (!tile) return;
    Cell& cell = cells_[index];
    cell.tile = tile;
    if (layout_.autoHideBar) tile->setScale(panel_->width() / box_.width);
    const double along = cell.start + cell.length / 2;
    const Point middle = middleOf(*tile);
    tile->setPosition((layout_.horizontal ? along : cell.across) - middle.x,
                      (layout_.horizontal ? cell.across : along) - middle.y);
    panel_->add(tile);
  }
  row(index)->setVisible(true);
}
