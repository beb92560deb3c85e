#pragma once

#include "ui/shop/RevampedBundlePopupBase.h"

class RowList;

// Shows the contents of an offer and a button to buy it.
class RevampedBundlePopup : public RevampedBundlePopupBase {
 public:
  explicit RevampedBundlePopup(const Ref<RevampedShopTile>& tile);

  void createTiles();

 protected:
  void updateContent() final;
  virtual void onClick();  // called when the buy button is clicked

  StateButton& buyButton_;

 private:
  void showTimeLeft();
  void describe();

  RowList& items_;
};
