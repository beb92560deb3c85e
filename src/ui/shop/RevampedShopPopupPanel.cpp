#include "ui/shop/RevampedShopPopupPanel.h"

#include <algorithm>

#include "Droskans.h"
#include "dalcs/BundleDALC.h"
#include "model/bundles/Bundles.h"
#include "model/character/CurrentPlayer.h"
#include "model/lang/LangBook.h"
#include "model/shop/ShopBook.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/Waiting.h"
#include "ui/payment/Purchase.h"
#include "ui/shop/RevampedShopTile.h"
#include "ui/utility/Layout.h"
#include "ui/utility/RowList.h"
#include "ui/utility/Slot.h"

namespace {

constexpr double PITCH = RevampedShopTile::TILE_WIDTH + RevampedShopTile::TILE_SPACING;

// Requests the prices from the platform's store. Shows an error if it doesn't send them.
void fetchPrices(const Object* owner, const std::function<void(bool)>& done) {
  const auto takePrices = [done](PurchaseEvent& answer) {
    if (!answer.success)
      DialogManager::showError(LangBook::lookupString("error", "details_error"));
    else if (const auto counters = player().bundles())
      counters->setIapData(answer.items);
    done(answer.success);
  };

  // The request has no owner, because its answer must close the loading window even if `owner` no
  // longer exists.
  constexpr const Object* nobody = nullptr;
  Purchase::instance().getItemDetails(BundleBook::getProductIDs(), nobody,
                                      behindLoading<PurchaseEvent>(owner, takePrices));
}

}  // namespace

RevampedShopPopupPanel::RevampedShopPopupPanel(double width, double height, int saleBundleID)
    : saleBundleID_(saleBundleID),
      list_(add(make<RowList>(
          width, height, RowList::Layout{.pitch = PITCH, .horizontal = true, .centered = true}))) {
  player().on(CharacterEvent::VIP_LEVEL, this, &RevampedShopPopupPanel::updateVIP);
}

RevampedShopPopupPanel::~RevampedShopPopupPanel() = default;

RevampedShopPopupPanel& RevampedShopPopupPanel::in(DisplayObject& placeholder, int saleBundleID) {
  const Rect box = placeholder.bounds();
  const auto panel = make<RevampedShopPopupPanel>(box.width, box.height, saleBundleID);
  Util::showIn(placeholder, panel, Fit::none);
  return *panel;
}

void RevampedShopPopupPanel::prepare(const Object* owner, std::function<void()> counted,
                                     std::function<void(bool)> done) {
  const auto proceed = [=] {
    counted();
    fetchPrices(owner, done);
  };
  if (player().bundles()) {
    proceed();
  } else {
    // Go on after an error, too. The main screen shows it.
    ask(BundleDALC::doUpdateBundles(), owner, proceed, {.showError = false, .failed = proceed});
  }
}

void RevampedShopPopupPanel::spanScreen() {
  const Rect box = list_.bounds();
  Util::followScreen(this, [this, box] { fitToScreen(box); });
}

// Widens the list to the screen. `box` is its size and position in the design area.
void RevampedShopPopupPanel::fitToScreen(const Rect& box) {
  const double width = Droskans::BOUNDS().width;
  const double margin = (width - box.width) / 2;
  // The margin keeps the first tile in its place until the player scrolls.
  list_.resize(width, box.height, margin);
  list_.setX(-margin);
  showTiles();
}

void RevampedShopPopupPanel::setTab(int shopType) {
  if (shopType == tab_) return;

  tab_ = shopType;
  list_.scrollTo(0);
  showSection();
}

void RevampedShopPopupPanel::showSection() { updateTiles(buildTiles()); }

// Returns the tiles of the section, in the order of the catalogue. Offers with the same index are
// sorted by the time that they have left.
RevampedShopPopupPanel::Tiles RevampedShopPopupPanel::buildTiles() {
  Tiles tiles;
  for (int i = 0; i < ShopBook::size(); ++i) {
    const Record<ShopTabRef> tab = ShopBook::lookup(i);
    if (tab->tabType() == tab_) addTilesOf(*tab, tiles);
  }

  const auto order = [](const Ref<RevampedShopTile>& tile) {
    return std::pair(tile->id, tile->timeRemaining());
  };
  std::ranges::stable_sort(tiles, {}, order);
  return tiles;
}

void RevampedShopPopupPanel::addTilesOf(const ShopTabRef& tab, Tiles& tiles) {
  int index = 0;  // also counts bundles that can't be shown now
  for (const ShopItemRef& entry : tab.items()) {
    const Record<BundleRef> bundle = BundleBook::lookup(entry.bundleID);
    if (!bundle || bundle->id == saleBundleID_) continue;

    if (BundleRef::bundleCanBeShownInShop(bundle, entry)) {
      tiles.push_back(createTile(bundle, entry));
      tiles.back()->id = index;
    }
    ++index;
  }
}

Ref<RevampedShopTile> RevampedShopPopupPanel::createTile(const Record<BundleRef>& bundle,
                                                         const ShopItemRef& entry) {
  const auto tile = make<RevampedShopTile>(bundle);
  if (entry.isDated()) tile->setLimitedOfferTime(entry.getMillisecondsUntilEnd() / 1000);
  // Dispatched when the offer is sold out.
  tile->on(event::complete, this, &RevampedShopPopupPanel::showSection);
  return tile;
}

void RevampedShopPopupPanel::updateTiles(Tiles tiles) {
  const Tiles old = std::exchange(tiles_, std::move(tiles));
  for (const Ref<RevampedShopTile>& tile : old) tile->remove();
  showTiles();
}

void RevampedShopPopupPanel::showTiles() {
  const int count = static_cast<int>(tiles_.size());
  list_.setEmptyText("Nothing is on offer here right now.");
  list_.refill(count, [this](int index) {
    tiles_[index]->loadAssets();
    return tiles_[index];
  });
}

void RevampedShopPopupPanel::updateVIP() {
  for (const auto& tile : tiles_) tile->vip();
}

void RevampedShopPopupPanel::remove() {
  const Tiles old = std::exchange(tiles_, {});
  for (const Ref<RevampedShopTile>& tile : old) tile->remove();
  GameSprite::remove();
}
