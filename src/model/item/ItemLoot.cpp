/*
 * Reads lists of possible contents and adds up their weights. Each entry wraps an item built by
 * ItemData, and one VIP level is applied to the whole list.
 */
#include "model/item/ItemLoot.h"

#include "model/rarity/RarityBook.h"

int ItemLoot::rarity() const {
  const Record<RarityRef>& grade = itemData->itemRef()->rarityRef();
  return grade ? grade->id() : 0;
}

std::vector<ItemLoot> ItemLoot::listFromXml(const XMLReader::Elements& elements, int vipLevel) {
  std::vector<ItemLoot> list;
  for (const pugi::xml_node& element : elements) {
    const Ref<ItemData> item = ItemData::fromXml(element);
    // rarity(), itemID() and itemType() use the item without a test, so an entry without one must
    // not get in.
    if (!item) continue;
    list.push_back({.itemData = item,
                    .perc = XMLReader::real(element, "perc"),
                    .showInShop = XMLReader::flag(element, "showInShop", true),
                    .topPrize = XMLReader::flag(element, "topPrize"),
                    .vipLevel = vipLevel,
                    .offsetPoint = XMLReader::point(element, "offset"),
                    .scale = XMLReader::real(element, "scale", 1)});
  }
  return list;
}

// Weights needn't add up to 100. With 30, 50 and 120 the total is 200, so the first entry has a
// chance of 15%. An empty list gives 0, so check before dividing.
double ItemLoot::getListPercTotal(const std::vector<ItemLoot>& list) {
  double total = 0;
  for (const ItemLoot& entry : list) total += entry.perc;
  return total;
}
