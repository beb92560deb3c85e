#pragma once

#include <vector>

#include "ui/basicwindow/BasicWindow.h"
#include "ui/basicwindow/Tabs.h"

struct TabContent {
  Ref<RevampedTab> tab;
  Ref<Sprite> content;  // several tabs may share the same content
};

struct BasicTabbedWindowOptions : BasicWindowOptions {
  std::vector<TabContent> allTabs = {};
  int defaultTabToDisplay = 0;
};

// A window with a row of tabs that select its content. It is as large as its largest content, which
// may be up to 740 x 330.
class BasicTabbedWindow : public BasicWindow {
 public:
  explicit BasicTabbedWindow(const BasicTabbedWindowOptions& options);

  void setAllTabs(std::vector<TabContent> tabs, int selected = 0);
  void selectTab(int index);
  int selectedTabIndex() const { return selected_; }
  RevampedTab* tab(int index) const;
  // Highlights a tab without showing its content.
  void highlightTab(int index);

  void resize() override;
  void remove() override;

 protected:
  // Called when a tab is selected, even if it was already selected.
  virtual void onTabSelected() {}

 private:
  void show(int index);

  std::vector<TabContent> tabs_;
  int selected_ = -1;
};
