#pragma once

#include "ui/basicwindow/BasicTabbedWindow.h"

class RevampedShopPopupPanel;

// The shop as a window over any screen, with a tab for each section. DialogManager::openShopPage
// opens it.
class RevampedShopPopup : public BasicTabbedWindow {
 public:
  explicit RevampedShopPopup(int startTab = 0);

  void setTab(int tab) { selectTab(tab); }
  RevampedShopPopupPanel& shopPanel() const { return *panel_; }
  // Whether the platform's store has answered, with or without prices.
  bool ready() const { return ready_; }

 protected:
  void onTabSelected() override;

 private:
  void addButtons();

  RevampedShopPopupPanel* panel_;
  DisplayObject* offerWallBtn_ = nullptr;  // on devices
  bool ready_ = false;
};
