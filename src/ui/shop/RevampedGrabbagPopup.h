#pragma once

#include "ui/shop/RevampedBundlePopupBase.h"

class RowList;

// Sells randomly drawn prizes, and lists the chance of winning each of them.
class RevampedGrabbagPopup : public RevampedBundlePopupBase {
 public:
  explicit RevampedGrabbagPopup(const Ref<RevampedShopTile>& tile);

  StateButton& oneSummon() const { return content().child<StateButton>("oneSummon"); }
  StateButton& tenSummon() const { return content().child<StateButton>("tenSummon"); }
  // Disables buying, so that the tutorial can handle the clicks instead.
  void removeEventListeners();

 protected:
  void updateContent() final;

 private:
  void addAllFreeButton();
  int tenSummonQty() const;
  void showTenSummon();
  std::string tenSummonLabel() const;
  void showPrizes();
  void updateAllFreeButton();

  RowList& prizes_;
  StateButton* allFreeBtn_ = nullptr;  // null if fewer than two summons were free
};
