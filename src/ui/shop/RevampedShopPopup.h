#pragma once

#include "ui/basicwindow/BasicTabbedWindow.h"

class RevampedShopPopupPanel;

// The shop as a window, with a tab for each section. Opened by DialogManager::openShopPage.
class RevampedShopPopup : public BasicTabbedWindow {
 public:
  explicit RevampedShopPopup(int startTab = 0);

  void setTab(int tab) { selectTab(tab); }
  RevampedShopPopupPanel& shopPanel() const { return *panel_; }
  // True once the platform's store has answered, even if it sent no prices.
  bool ready() const { return ready_; }

 protected:
  void onTabSelected() override;

 private:
  void loadOffers(int tab);
  void addButtons();
  void setUpOfferWall(StateButton& button);

  RevampedShopPopupPanel* panel_;
  DisplayObject* offerWallBtn_ = nullptr;  // null except on mobile devices
  bool ready_ = false;
};
