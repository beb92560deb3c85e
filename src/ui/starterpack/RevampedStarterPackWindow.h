#pragma once

#include "model/item/ItemData.h"
#include "model/starterPack/StarterPackBook.h"
#include "ui/basicwindow/DrawnWindow.h"

class PurchaseEvent;
struct BundleRef;

// Offers a starter pack. Closes when the player's newest offer expires.
class RevampedStarterPackWindow : public DrawnWindow {
 public:
  // Opens the window and returns it. Returns null if all offers have expired.
  static Ref<RevampedStarterPackWindow> open(const Record<StarterPackRef>& pack);

  RevampedStarterPackWindow(const Record<StarterPackRef>& pack, double endDate);

 private:
  void showPrice(const StarterPackPoolRef& pool);
  void requestPrice();
  void onPrice(PurchaseEvent& answer);
  void showItem(int slot, const StarterPackItemRef& item);
  void buy();
  void payInStore();
  static void reveal(const ItemList& items, const Weak<RevampedStarterPackWindow>& window);
  void close() override;

  const Record<BundleRef> bundle_;
};
