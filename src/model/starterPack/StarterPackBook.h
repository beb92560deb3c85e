#pragma once

#include <optional>

#include "model/item/ItemRef.h"

// One of the items that the window of a pack shows.
struct StarterPackItemRef {
  explicit StarterPackItemRef(const pugi::xml_node& item);

  int type, id, qty;
  std::string icon;  // this and the text are for what no catalogue has
  Point iconOffset;
  double iconScale;
  std::string text;
};

// What a pack costs and holds.
struct StarterPackPoolRef {
  StarterPackPoolRef() = default;
  explicit StarterPackPoolRef(const pugi::xml_node& pool);

  std::string productID, price, kongPrice;
  int vipExp = 0;
  std::vector<StarterPackItemRef> items;
  double scratchPrice = 99.99;  // what it is said to have cost before
  double valueMultiplier = 6;
  std::string specialBannerSrc, specialBannerSrcKong;
};

// A set of items for money that players are offered for a while.
class StarterPackRef : public ItemRef {
 public:
  explicit StarterPackRef(const pugi::xml_node& pack);

  // The pool for the player's variant of the shop. A pack without one is not for them.
  const std::optional<StarterPackPoolRef>& starterPack() const;

 private:
  std::optional<StarterPackPoolRef> even_, odd_;
};

class StarterPackBook : public Catalogue<StarterPackRef> {
 public:
  static void init();
};
