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

void fetchPrices(const Object* owner, const std::function<void(bool)>& done) {
  const auto takePrices = [done](PurchaseEvent& answer) {
    if (!answer.success)
      DialogManager::showError(LangBook::lookupString("error", "details_error"));
    else if (const auto counters = player().bundles())
      counters->setIapData(answer.items);
    done(answer.success);
  };
  Purchase::instance().getItemDetails(BundleBook::getProductIDs(), nullptr,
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
    if (counted) counted();
    fetchPrices(owner, done);
  };
  if (player().bundles())
    proceed();
  else  // the main screen shows any error
    ask(BundleDALC::doUpdateBundles(), owner, proceed, {.showError = false, .failed = proceed});
}

void RevampedShopPopupPanel::spanScreen() {
  Util::followScreen(this, [this, box = list_.bounds()] {
    const double width = Droskans::BOUNDS().width, margin = (width - box.width) / 2;
    // The margin keeps the first tile in its place until the player scrolls.
    list_.resize(width, box.height, margin);
    list_.setX(-margin);
    showTiles();
  });
}

void RevampedShopPopupPanel::setTab(int shopType) {
  if (std::exchange(tab_, shopType) == shopType) return;
  list_.scrollTo(0);
  updateTiles(buildTiles());
}

RevampedShopPopupPanel::Tiles RevampedShopPopupPanel::buildTiles() {
  Tiles tiles;
  for (int i = 0; i < ShopBook::size(); ++i) {
    const Record<ShopTabRef> tab = ShopBook::lookup(i);
    if (tab->tabType() != tab_) continue;
    int place = 0;
    for (const ShopItemRef& entry : tab->items()) {
      const Record<BundleRef> bundle = BundleBook::lookup(entry.bundleID);
      if (!bundle || bundle->id == saleBundleID_) continue;
      const int id = place++;
      if (!BundleRef::bundleCanBeShownInShop(bundle, entry)) continue;
      const auto tile = make<RevampedShopTile>(bundle);
      tile->id = id;
      if (entry.isDated()) tile->setLimitedOfferTime(entry.getMillisecondsUntilEnd() / 1000);
      tile->on(event::complete, this, [this] { updateTiles(buildTiles()); });
      tiles.push_back(tile);
    }
  }
  return tiles;
}

void RevampedShopPopupPanel::updateTiles(Tiles tiles, Order order) {
  if (order == SORTED)
    std::ranges::stable_sort(
        tiles, {}, [](const auto& tile) { return std::pair(tile->id, tile->timeRemaining()); });
  for (const auto& old : std::exchange(tiles_, std::move(tiles))) old->remove();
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
  for (const auto& tile : std::exchange(tiles_, {})) tile->remove();
  GameSprite::remove();
}
