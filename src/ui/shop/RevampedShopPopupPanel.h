#pragma once

#include <functional>
#include <vector>

#include "ui/game/GameSprite.h"

class RevampedShopTile;
class RowList;

// A strip of shop tiles that is scrolled sideways: a section of the shop, or a store's own tiles.
class RevampedShopPopupPanel : public GameSprite {
 public:
  using Tiles = std::vector<Ref<RevampedShopTile>>;
  static constexpr int NO_SALE = -1;

  // The bundle on sale has a banner of its own, and no tile.
  RevampedShopPopupPanel(double width, double height, int saleBundleID);
  ~RevampedShopPopupPanel() override;
  // A strip that fills a placeholder.
  static RevampedShopPopupPanel& in(DisplayObject& placeholder, int saleBundleID = NO_SALE);

  // What tiles need before they are made: the player's purchase counters, then the prices of the
  // platform's store. `counted` runs between the two, `done` is told whether there are prices.
  static void prepare(const Object* owner, std::function<void()> counted,
                      std::function<void(bool priced)> done);

  // For a strip in the middle of the screen: its tiles scroll from edge to edge, in every size.
  void spanScreen();
  void setTab(int shopType);
  // Takes the place of the tiles that were there, without scrolling.
  void updateTiles(Tiles tiles, bool sort = true);
  void updateVIP();
  const Tiles& shopTiles() const { return tiles_; }

  void remove() override;

 private:
  Tiles buildTiles();
  void showTiles();

  const int saleBundleID_;
  RowList& list_;
  int tab_ = -1;
  Tiles tiles_;
};
