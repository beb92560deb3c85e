#include "ui/basicwindow/BasicTabbedWindow.h"

#include <algorithm>

#include "ui/utility/Layout.h"

namespace {
constexpr double tabHeight = 32;                     // visible height of a tab above the frame
constexpr double tabGap = 2;                         // space between two tabs
constexpr double leftCorner = 42, rightCorner = 30;  // ends of the frame's upper edge without tabs

// Returns the width of each tab. The tabs get narrower if there isn't enough room for all.
double tabWidth(double frameWidth, std::size_t count) {
  constexpr double widest = 128;
  const double room = frameWidth - leftCorner - rightCorner;
  return std::min(widest, room / count - tabGap);
}

}  // namespace

BasicTabbedWindow::BasicTabbedWindow(const BasicTabbedWindowOptions& options)
    : BasicWindow(options) {
  setY(y() + tabHeight / 2);
  setAllTabs(options.allTabs, options.defaultTabToDisplay);
}

void BasicTabbedWindow::setAllTabs(std::vector<TabContent> tabs, int selected) {
  for (const TabContent& old : tabs_) {
    old.tab->off(event::click, this);
    old.tab->detach();
  }

  tabs_ = std::move(tabs);
  selected_ = -1;
  for (const TabContent& each : tabs_) {
    minWidth = std::max(minWidth, each.content->width());
    minHeight = std::max(minHeight, each.content->height());
  }

  const int lowest = indexOf(&background());
  for (int i = 0; i < static_cast<int>(tabs_.size()); ++i) {
    tabs_[i].tab->on(event::click, this, [this, i] { selectTab(i); });
    insert(tabs_[i].tab, lowest);  // behind the previous tab, whose badge overlaps this tab
  }
  show(selected);
}

void BasicTabbedWindow::remove() {
  const KeepAlive keep;
  for (const TabContent& each : tabs_) {
    const bool isHidden = !each.content->parent();
    if (isHidden) Util::destroyObjects(each.content);
  }
  BasicWindow::remove();
}

RevampedTab* BasicTabbedWindow::tab(int index) const {
  return index >= 0 && index < static_cast<int>(tabs_.size()) ? tabs_[index].tab.get() : nullptr;
}

void BasicTabbedWindow::resize() {
  BasicWindow::resize();
  if (tabs_.empty()) return;

  // The window's origin is the centre of the frame, and a tab's origin is the centre of the tab.
  const double frameLeft = -background().width() / 2;
  const double frameTop = -background().height() / 2;
  const double width = tabWidth(background().width(), tabs_.size());
  constexpr double distanceFromFrame = 5;
  const double y = frameTop - tabHeight / 2 - distanceFromFrame;

  double tabLeft = frameLeft + leftCorner;
  for (const TabContent& each : tabs_) {
    each.tab->setWidth(width);
    each.tab->setPosition(tabLeft + width / 2, y);
    tabLeft += width + tabGap;
  }
}

void BasicTabbedWindow::show(int index) {
  if (!tab(index)) return;
  highlightTab(index);
  selected_ = index;
  setContent(tabs_[index].content);
}

void BasicTabbedWindow::selectTab(int index) {
  if (!tab(index)) return;
  show(index);
  onTabSelected();
}

void BasicTabbedWindow::highlightTab(int index) {
  if (!tab(index)) return;
  for (int i = 0; i < static_cast<int>(tabs_.size()); ++i) tabs_[i].tab->setSelected(i == index);
}
