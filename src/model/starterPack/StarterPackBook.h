#pragma once

#include <optional>

#include "model/item/ItemRef.h"

// An item shown in the window of a starter pack.
struct StarterPackItemRef {
  explicit StarterPackItemRef(const pugi::xml_node& item);

  int type, id, qty;
  std::string icon;  // icon and caption are only used if the item isn't in a catalogue
  Point iconOffset;
  double iconScale;
  std::string caption;
};

// The price and contents of a starter pack.
struct StarterPackPoolRef {
  StarterPackPoolRef() = default;
  explicit StarterPackPoolRef(const pugi::xml_node& pool);

  std::string productID, price, kongPrice;
  int vipExp = 0;
  std::vector<StarterPackItemRef> items;
  double scratchPrice = 99.99;  // previous price, for comparison
  double valueMultiplier = 6;
  std::string specialBannerSrc, specialBannerSrcKong;
};

// A set of items that is offered to players for real money for a limited time.
class StarterPackRef : public ItemRef {
 public:
  explicit StarterPackRef(const pugi::xml_node& pack);

  // Returns the contents for this player, or nullopt if the pack isn't available to them.
  const std::optional<StarterPackPoolRef>& starterPack() const;

 private:
  // Contents for players with even and with odd ids.
  std::optional<StarterPackPoolRef> even_, odd_;
};

class StarterPackBook : public Catalogue<StarterPackRef> {
 public:
  static void init();
};
