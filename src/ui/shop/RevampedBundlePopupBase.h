#pragma once

#include <optional>

#include "model/bundles/BundleBook.h"
#include "ui/basicwindow/BasicWindow.h"

class RevampedShopTile;

// A window in which the offer of a shop tile is bought. It runs the purchase from the question to
// the reveal, and closes when the offer is used up. Balances and limits are the server's to check.
class RevampedBundlePopupBase : public BasicWindow {
 public:
  // The symbol is the content; the offer's picture goes into its "placeholderTile".
  RevampedBundlePopupBase(const Ref<RevampedShopTile>& tile, const char* symbol, const char* frame);
  ~RevampedBundlePopupBase() override;

  const Record<BundleRef>& bundleRef() const { return bundle_; }
  int buysRemaining() const { return bundle_->calculateBuysRemaining(); }

 protected:
  virtual void buyItem(int qty);
  // After each result of a purchase, for as long as the popup is open.
  virtual void updateContent() {}

  // What the contents list: the entries for the player's VIP level that the shop may show.
  std::vector<ItemLoot> shownContents() const;
  // Fills "placeholderWatch" where the offer can be had for a video as well, and says whether.
  bool addWatchButton();
  // The limit, as the tile tells it.
  const std::string& specialText() const;

  const Ref<RevampedShopTile> tile_;  // it need not be on the screen

 private:
  void buyForMoney();
  void buyForCurrency(int qty);
  // `bought` is none when the reply has no list of items.
  void processBundle(const std::optional<ItemList>& bought, int qty);
  void reveal(const ItemList& items, int qty);

  const Record<BundleRef> bundle_;
  const Ref<RevampedShopTile> picture_;
};
