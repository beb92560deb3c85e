#pragma once

#include <vector>

#include "ui/basicwindow/BasicWindow.h"
#include "ui/basicwindow/Tabs.h"

struct TabContent {
  Ref<RevampedTab> tab;
  Ref<Sprite> content;  // several tabs may share one
};

struct BasicTabbedWindowOptions : BasicWindowOptions {
  std::vector<TabContent> allTabs = {};
  int defaultTabToDisplay = 0;
};

// A framed window with a row of tabs on its upper edge that choose its content. It is as large as
// the largest of them: 740 x 330 fits the screen. Contents that are not shown stay alive.
class BasicTabbedWindow : public BasicWindow {
 public:
  explicit BasicTabbedWindow(const BasicTabbedWindowOptions& options);

  // Replaces the whole row.
  void setAllTabs(std::vector<TabContent> tabs, int selected = 0);
  void selectTab(int index);
  int selectedTabIndex() const { return selected_; }
  RevampedTab* tab(int index) const;
  // Marks a tab without showing its content.
  void highlightTab(int index);

  void resize() override;
  void remove() override;

 protected:
  // A tab has been chosen, perhaps the one that was shown already.
  virtual void onTabSelected() {}

 private:
  void show(int index);

  std::vector<TabContent> tabs_;
  int selected_ = -1;
};
