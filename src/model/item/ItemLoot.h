#pragma once

#include <optional>

#include "model/item/ItemData.h"
#include "runtime/core/Geometry.h"

// One entry of a list of possible contents. Its chance is its weight over that of the whole list.
struct ItemLoot {
  Ref<ItemData> itemData;
  double perc = 100;                 // the weight
  bool showInShop = true;            // listed among the contents in the shop
  bool topPrize = false;             // featured on the shop tile
  int vipLevel = 0;                  // the only one that gets the entry; 0 for everybody
  std::optional<Point> offsetPoint;  // moves and scales the featured picture
  double scale = 1;

  int rarity() const;  // the number of the grade; 0 without one
  int itemID() const { return itemData->itemID(); }
  int itemType() const { return itemData->itemType(); }

  // Entries whose item no catalogue has are left out.
  static std::vector<ItemLoot> listFromXml(const XMLReader::Elements& elements, int vipLevel = 0);
  static double getListPercTotal(const std::vector<ItemLoot>& list);
};
