#pragma once

#include "ui/shop/RevampedBundlePopupBase.h"

class RowList;

// An offer of prizes drawn by chance: what can be won how often, and the buttons that summon.
class RevampedGrabbagPopup : public RevampedBundlePopupBase {
 public:
  explicit RevampedGrabbagPopup(const Ref<RevampedShopTile>& tile);

  StateButton& oneSummon() const { return content().child<StateButton>("oneSummon"); }
  StateButton& tenSummon() const { return content().child<StateButton>("tenSummon"); }
  // From now on the buttons buy nothing.
  void removeEventListeners();

 protected:
  void updateContent() override;

 private:
  int many() const;  // what the second button buys
  void showTenSummon();
  void showPrizes();

  RowList& prizes_;
  StateButton* allFreeBtn_;  // none unless it opened with several free summons
};
