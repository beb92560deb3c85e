/*
 * Loads the pet ranks and, from the same XML document, a table from a pet type's link to its
 * rank-up item. Both lookups read that table, so init() has to run before them.
 */
#include "model/pet/PetRankBook.h"

#include <algorithm>
#include <map>

#include "model/item/ItemBook.h"
#include "model/pet/PetData.h"
#include "model/pet/PetTypeBook.h"

using namespace XMLReader;

namespace {
std::map<std::string, Record<ItemRef>, std::less<>> rankItems;  // keyed by the element's link
}

PetRankRef::PetRankRef(const pugi::xml_node& rank)
    : PetBonusStats(rank),
      id_(integer(rank, "id")),
      name_(text(rank, "name")),
      upgradeRank_(integer(rank, "upgradeRank", -1)),
      itemQty_(integer(rank, "itemQty", 1)) {}

void PetRankBook::init() {
  const pugi::xml_node root = XMLBook::needXML("PetRankBook.xml");
  build(elements(root, "ranks", "rank"));
  // Without this, a repeated init() would keep old entries that the new data no longer has.
  rankItems.clear();
  for (const pugi::xml_node& item : elements(root, "items", "item")) {
    const int type = ItemRef::getItemType(text(item, "itemType"));
    // Items that ItemBook doesn't know are left out, so the table holds no null records and
    // isRankItem() is false for null.
    if (Record<ItemRef> record = ItemBook::lookup(integer(item, "itemID"), type))
      rankItems[text(item, "type")] = std::move(record);
  }
}

Record<ItemRef> PetRankBook::getRankItem(const PetData& pet) {
  const Record<PetTypeRef>& type = pet.petRef()->petTypeRef();
  if (!type) return nullptr;

  const auto item = rankItems.find(type->link());
  return item == rankItems.end() ? nullptr : item->second;
}

bool PetRankBook::isRankItem(const Record<ItemRef>& item) {
  return std::ranges::any_of(rankItems, [&](const auto& entry) { return entry.second == item; });
}
