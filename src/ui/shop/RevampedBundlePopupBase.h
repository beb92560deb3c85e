#pragma once

#include <optional>

#include "model/bundles/BundleBook.h"
#include "ui/basicwindow/BasicWindow.h"

class RevampedShopTile;

// Base class of the windows that sell a shop tile's offer. Closes when the offer is sold out.
class RevampedBundlePopupBase : public BasicWindow {
 public:
  // `symbol` is the artwork of the content. Its "placeholderTile" shows the offer's picture.
  RevampedBundlePopupBase(const Ref<RevampedShopTile>& tile, const char* symbol, const char* frame);
  ~RevampedBundlePopupBase() override;

  const Record<BundleRef>& bundleRef() const { return bundle_; }
  int buysRemaining() const { return bundle_->calculateBuysRemaining(); }

 protected:
  virtual void buyItem(int qty);
  // Updates the popup. Called after each attempt to buy, and when the purchase counters or the VIP
  // level change.
  virtual void updateContent() {}

  // Returns the offer's items for the player's VIP level, except those that the shop must not show.
  std::vector<ItemLoot> shownContents() const;
  // Adds a button to watch a video instead of paying. Returns false if the offer has no video.
  bool addWatchButton();
  // Returns the tile's text about the purchase limit.
  const std::string& specialText() const;

  const Ref<RevampedShopTile> tile_;  // might not be visible

 private:
  void showPicture();
  void confirmPurchase(int qty, double total);
  void buyOneForMoney();
  void payInStore();
  void buyForCurrency(int qty);
  // `bought` is nullopt if the reply doesn't contain a list of items.
  void processBundle(const std::optional<ItemList>& bought, int qty);
  void closeAtOnce();
  void showBought(const ItemList& items, int qty);
  void reveal(const ItemList& items, int qty);

  const Record<BundleRef> bundle_;
  const Ref<RevampedShopTile> picture_;
  std::optional<ItemList> bought_;  // result of the latest purchase for a currency
};
