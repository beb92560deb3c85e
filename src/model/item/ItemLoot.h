#pragma once

#include <optional>

#include "model/item/ItemData.h"
#include "runtime/core/Geometry.h"

// An entry in a list of possible contents. The chance of getting it is its weight divided by the
// total weight of the list.
struct ItemLoot {
  Ref<ItemData> itemData;
  double perc = 100;       // weight of this entry
  bool showInShop = true;  // whether the shop lists this item
  bool topPrize = false;   // whether the shop tile features this item
  // The only VIP level that can get this item, or 0 if all players can get it.
  int vipLevel = 0;
  std::optional<Point> offsetPoint;  // position and scale of the featured picture
  double scale = 1;

  int rarity() const;  // rarity id; 0 if there is none
  int itemID() const { return itemData->itemID(); }
  int itemType() const { return itemData->itemType(); }

  // Skips items that aren't in any catalogue.
  static std::vector<ItemLoot> listFromXml(const XMLReader::Elements& elements, int vipLevel = 0);
  static double getListPercTotal(const std::vector<ItemLoot>& list);
};
