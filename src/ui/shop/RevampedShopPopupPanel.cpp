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

// Requests the prices from the platform's store. Shows an error if it doesn't send them. `done` is
// only called if `owner` still exists.
void fetchPrices(const Object* owner, const std::function<void(bool)>& done) {
  const auto takePrices = [done](PurchaseEvent& answer) {
    if (!answer.success)
      DialogManager::showError(LangBook::lookupString("error", "details_error"));
    else if (const auto counters = player().bundles())
      counters->setIapData(answer.items);
    done(answer.success);
  };

  // This closes the loading window, and then calls takePrices if `owner` still exists.
  const auto onAnswer = behindLoading<PurchaseEvent>(owner, takePrices);
  // The request itself has no owner, because the loading window must close in any case.
  constexpr const Object* nobody = nullptr;
  Purchase::instance().getItemDetails(BundleBook::getProductIDs(), nobody, onAnswer);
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

void RevampedShopPopupPanel::prepare(const Object* owner, const Preparation& steps) {
  const auto proceed = [owner, steps] {
    steps.onCounters();
    fetchPrices(owner, steps.onPrices);
  };
  if (player().bundles()) {
    proceed();
  } else {
    // Go on after an error, too. The main screen shows it.
    ask(BundleDALC::doUpdateBundles(), owner, proceed, {.showError = false, .failed = proceed});
  }
}

void RevampedShopPopupPanel::spanScreen() {
  const Rect original = list_.bounds();
  Util::followScreen(this, [this, original] { fitToScreen(original); });
}

// Widens the list to the screen. `original` is its size in the design area, where it is centred.
void RevampedShopPopupPanel::fitToScreen(const Rect& original) {
  const double width = Droskans::BOUNDS().width;
  const double margin = (width - original.width) / 2;
  // The margin keeps the first tile in its place until the player scrolls.
  list_.resize(width, original.height, margin);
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

// Returns the tiles of the section. They are sorted by their position on their tab, and then by the
// time that they have left.
RevampedShopPopupPanel::Tiles RevampedShopPopupPanel::buildTiles() {
  Tiles tiles;
  for (int i = 0; i < ShopBook::size(); ++i) {
    const Record<ShopTabRef> tab = ShopBook::lookup(i);
    if (tab->tabType() == tab_) addTilesOf(*tab, tiles);
  }

  const auto order = [](const Ref<RevampedShopTile>& tile) {
    const int position = tile->id;  // set by createTile()
    return std::pair(position, tile->timeRemaining());
  };
  std::ranges::stable_sort(tiles, {}, order);
  return tiles;
}

// Adds a tile for each offer of the tab that the player can see now.
void RevampedShopPopupPanel::addTilesOf(const ShopTabRef& tab, Tiles& tiles) {
  int position = 0;
  for (const ShopItemRef& entry : tab.items()) {
    const Record<BundleRef> bundle = BundleBook::lookup(entry.bundleID);
    const bool isOnTab = bundle && bundle->id != saleBundleID_;
    if (!isOnTab) continue;

    const bool isVisible = BundleRef::bundleCanBeShownInShop(bundle, entry);
    if (isVisible) tiles.push_back(createTile(bundle, entry, position));
    ++position;  // offers that are hidden now keep their position
  }
}

Ref<RevampedShopTile> RevampedShopPopupPanel::createTile(const Record<BundleRef>& bundle,
                                                         const ShopItemRef& entry, int position) {
  const auto tile = make<RevampedShopTile>(bundle);
  tile->id = position;  // buildTiles() sorts by it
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

// Shows what the offers contain at the player's new VIP level.
void RevampedShopPopupPanel::updateVIP() {
  for (const auto& tile : tiles_) tile->vip();
}

void RevampedShopPopupPanel::remove() {
  const Tiles old = std::exchange(tiles_, {});
  for (const Ref<RevampedShopTile>& tile : old) tile->remove();
  GameSprite::remove();
}
