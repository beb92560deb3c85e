#include "ui/basicwindow/BasicTabbedWindow.h"

#include <algorithm>

#include "ui/utility/Layout.h"

namespace {
constexpr double tabHeight = 32;  // visible height of a tab above the frame
}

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
  constexpr double left = 42, right = 30;  // distances from the frame's corners
  constexpr double widest = 128, gap = 2;
  constexpr double raised = 5;  // lifts the tabs above the frame
  const double count = std::max<double>(tabs_.size(), 1);
  const double room = background().width() - left - right;
  const double width = std::min(widest, room / count - gap);

  // The origin is the centre of the frame, and that of a tab is its own centre.
  const double frameTop = -background().height() / 2;
  const double y = frameTop - tabHeight / 2 - raised;
  double tabLeft = left - background().width() / 2;
  for (const TabContent& each : tabs_) {
    each.tab->setWidth(width);
    each.tab->setPosition(tabLeft + width / 2, y);
    tabLeft += width + gap;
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
