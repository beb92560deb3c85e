/*
 * Reads the recipes and checks whether the current player can carry one out.
 */
#include "model/item/CraftBook.h"

#include <algorithm>

#include "model/character/Character.h"

using namespace XMLReader;

CraftRef::CraftRef(const pugi::xml_node& craft)
    : id_(integer(craft, "id")),
      items_(ItemData::fromXMLList(elements(craft, "items", "item"))),
      result_(ItemData::fromXml(craft.child("result"))) {}

bool CraftRef::isCraftable() const {
  const Character* player = Character::current();
  if (!player || !result_ || !player->canAddItem(result_->itemRef())) return false;

  // Owning exactly the needed quantity is enough: for an ingredient with qty 3, a player with 3
  // passes and one with 2 fails.
  return std::ranges::all_of(items_, [&](const Ref<ItemData>& item) {
    return player->getItemQty(item->itemRef()) >= item->qty();
  });
}

void CraftBook::init() { build(elements(XMLBook::needXML("CraftBook.xml"), "craft")); }
