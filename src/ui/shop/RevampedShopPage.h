#pragma once

#include <array>

#include "runtime/display/Clip.h"
#include "ui/game/Page.h"

class RevampedShopPopupPanel;

// The shop as a page of the main screen: one sale, the four sections, and the offers of one of
// them. It raises `complete` when those are there.
class RevampedShopPage : public Page {
 public:
  RevampedShopPage();

  // After a purchase: the page, if there is one, chooses its sale anew.
  static void dispatchShopSalesChangeEvent();

  bool ready() const { return panel_ != nullptr; }
  RevampedShopPopupPanel* shopPanel() const { return panel_; }  // none until it is ready
  Clip& summonsBtn() const;
  void showSection(int shopType);

 private:
  void chooseSale();
  void checkBadge();

  std::array<Clip*, 4> buttons_;  // by their ShopType
  int section_ = 0;
  int saleBundleID_ = -1;
  RevampedShopPopupPanel* panel_ = nullptr;
};
