#pragma once

#include <array>

#include "runtime/display/Clip.h"
#include "ui/game/Page.h"

class RevampedShopPopupPanel;

// The shop as a page of the main screen, with a sale, buttons for the four sections, and the offers
// of one section. Dispatches `event::complete` when the offers have loaded.
class RevampedShopPage : public Page {
 public:
  RevampedShopPage();

  // Updates the sale on the shop page, if the page is open. Call this after a purchase.
  static void dispatchShopSalesChangeEvent();

  bool ready() const { return panel_ != nullptr; }
  RevampedShopPopupPanel* shopPanel() const { return panel_; }  // null until ready() is true
  Clip& summonsBtn() const;
  void showSection(int shopType);

 private:
  void connectButtons();
  void showState(int type);
  void createPanel();
  void chooseSale();
  void checkBadge();

  std::array<Clip*, 4> buttons_;  // indexed by ShopType
  int section_ = 0;               // the ShopType on display
  int saleBundleID_ = -1;
  RevampedShopPopupPanel* panel_ = nullptr;
};
