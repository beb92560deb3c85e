#include "ui/starterpack/RevampedStarterPackBanner.h"

#include "model/character/CurrentPlayer.h"
#include "model/starterPack/StarterPacks.h"
#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "runtime/core/Loop.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/menu/MenuScreen.h"
#include "ui/shop/RevampedShopPage.h"
#include "ui/starterpack/RevampedStarterPackWindow.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/CountDownTimer.h"

const AtStartup registration([] {
  MenuOpeners::get().starterPackBanner = [](const Record<StarterPackRef>& pack) {
    return make<RevampedStarterPackBanner>(pack);
  };
});

RevampedStarterPackBanner::RevampedStarterPackBanner(Record<StarterPackRef> pack)
    : pack_(std::move(pack)) {
  add(Art::create("RevampedStarterPackBanner")).name = "gift";
  Util::makeClickable(*this, {.over = 40});
  Util::onClick(*this, this, [this] { openWindow(); });
  on(MenuScreen::SHOW_OFFER, this, &RevampedStarterPackBanner::openWindow);
  // Check the offers again whenever the main screen reappears, for example after a purchase.
  on(event::toStage, this, [this] { Loop::nextFrame(this, [this] { showTimeLeft(); }); });
}

// Shows how long the newest offer is still available, or removes the gift if there is none.
void RevampedStarterPackBanner::showTimeLeft() {
  StarterPacks& packs = *player().starterPacks();
  if (const std::optional<double> endDate = packs.newestEndDate()) {
    countDownTo(*endDate);
  } else {
    packs.updatePacks();
    RevampedShopPage::dispatchShopSalesChangeEvent();
    remove();
  }
}

void RevampedStarterPackBanner::countDownTo(double endDate) {
  const auto countdown = make<CountDownTimer>(&child<Sprite>("gift").child<TextField>("timeTxt"));
  countdown->on(event::complete, this, &RevampedStarterPackBanner::showTimeLeft);
  countdown->setCountDownTo(endDate);
}

void RevampedStarterPackBanner::openWindow() {
  // If this pack has been bought or has expired, open the newest remaining pack instead.
  StarterPacks& packs = *player().starterPacks();
  const StarterPackData* own = packs.getPack(pack_->id());
  const bool isOpen = own && own->status == StarterPackData::PACK_OPEN;
  const Record<StarterPackRef> pack = isOpen ? pack_ : packs.getNewestStarterPackRef();
  if (!pack) return;

  const Ref<RevampedStarterPackWindow> window = RevampedStarterPackWindow::open(pack);
  if (window) window->on(event::close, this, &RevampedStarterPackBanner::showTimeLeft);
}
