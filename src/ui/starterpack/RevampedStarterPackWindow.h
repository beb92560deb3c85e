#pragma once

#include "model/starterPack/StarterPackBook.h"
#include "ui/basicwindow/DrawnWindow.h"

struct BundleRef;

// Presents a starter pack and sells it, for as long as the player's newest offer lasts.
class RevampedStarterPackWindow : public DrawnWindow {
 public:
  // Shows the window and gives it; none when the player has no offer with time left.
  static Ref<RevampedStarterPackWindow> open(const Record<StarterPackRef>& pack);

  RevampedStarterPackWindow(const Record<StarterPackRef>& pack, double endDate);

 private:
  void showPrice(const StarterPackPoolRef& pool);
  void showItem(int slot, const StarterPackItemRef& item);
  void buy();
  void close() override;

  const Record<BundleRef> bundle_;
};
