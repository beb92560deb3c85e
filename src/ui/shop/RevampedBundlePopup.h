#pragma once

#include "ui/shop/RevampedBundlePopupBase.h"

class RowList;

// An offer with fixed contents: what it holds, and the button that buys it.
class RevampedBundlePopup : public RevampedBundlePopupBase {
 public:
  explicit RevampedBundlePopup(const Ref<RevampedShopTile>& tile);

  void createTiles();

 protected:
  void updateContent() override;
  virtual void onClick();  // on the buy button

  StateButton& buyButton_;

 private:
  void describe();

  RowList& items_;
};
