#pragma once

#include <functional>
#include <vector>

#include "model/book/BaseBook.h"
#include "ui/game/GameSprite.h"

class RevampedShopTile;
class RowList;
class ShopTabRef;
struct BundleRef;
struct ShopItemRef;

// A row of shop tiles that scrolls sideways. Shows a section of the shop, or tiles provided by
// another store.
class RevampedShopPopupPanel : public GameSprite {
 public:
  using Tiles = std::vector<Ref<RevampedShopTile>>;
  static constexpr int NO_SALE = -1;

  // The bundle `saleBundleID` doesn't get a tile, because it already has a banner.
  RevampedShopPopupPanel(double width, double height, int saleBundleID);
  ~RevampedShopPopupPanel() override;
  // Creates a panel that fills a placeholder.
  static RevampedShopPopupPanel& in(DisplayObject& placeholder, int saleBundleID = NO_SALE);

  struct Preparation {
    std::function<void()> onCounters = [] {};   // called when the purchase counters are known
    std::function<void(bool priced)> onPrices;  // `priced` is false if the store sent no prices
  };
  // Loads the player's purchase counters, and then the prices from the platform's store.
  static void prepare(const Object* owner, const Preparation& steps);

  // Lets the tiles scroll across the whole width of the screen. The panel must be centred.
  void spanScreen();
  void setTab(int shopType);
  // Replaces the tiles without scrolling.
  void updateTiles(Tiles tiles);
  void updateVIP();
  const Tiles& shopTiles() const { return tiles_; }

  void remove() override;

 private:
  void fitToScreen(const Rect& original);
  void showSection();
  Tiles buildTiles();
  void addTilesOf(const ShopTabRef& tab, Tiles& tiles);
  Ref<RevampedShopTile> createTile(const Record<BundleRef>& bundle, const ShopItemRef& entry,
                                   int position);
  void showTiles();

  const int saleBundleID_;
  RowList& list_;
  int tab_ = -1;  // the ShopType on display
  Tiles tiles_;
};
