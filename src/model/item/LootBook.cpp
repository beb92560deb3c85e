#include "model/item/LootBook.h"

#include <algorithm>

using namespace XMLReader;

LootRef::LootRef(int id, const pugi::xml_node& table)
    : BaseRef(id, text(table, "link")),
      loot_(ItemData::fromXMLList(elements(table, "loot", "item"))) {}

// Items with the same name count as equal, because players would see the name twice in a list.
bool LootRef::isItemInVector(const ItemRef& item, const ItemList& items) {
  return std::ranges::any_of(items, [&](const Ref<ItemData>& other) {
    return other->is(item) || other->itemRef()->name() == item.name();
  });
}

// This file is optional. Without it, the game doesn't show what battles can drop.
void LootBook::init() { tables_.buildByPlace(elements(XMLBook::getXML("LootBook.xml"), "table")); }

Record<LootRef> LootBook::getLootByName(std::string_view name) {
  for (const Record<LootRef>& table : tables_)
    if (table->name() == name) return table;
  return nullptr;
}

std::vector<Record<LootRef>> LootBook::parseString(std::string_view names) {
  std::vector<Record<LootRef>> found;
  for (const std::string& name : split(names))
    if (Record<LootRef> table = getLootByName(name)) found.push_back(std::move(table));
  return found;
}
