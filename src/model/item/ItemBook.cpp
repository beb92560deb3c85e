/*
 * Sends a lookup by type and id to the catalogue that holds that type. One table connects each
 * type number to its catalogue through function pointers, and all three public functions walk that
 * table. To support another type, add a row to it.
 */
#include "model/item/ItemBook.h"

#include "model/battlefield/BattlefieldUnitBook.h"
#include "model/equipment/EquipmentBook.h"
#include "model/gem/GemBook.h"
#include "model/item/ConsumableBook.h"
#include "model/item/CurrencyBook.h"
#include "model/item/ElementalBoostBook.h"
#include "model/item/GrabBagBook.h"
#include "model/item/MaterialBook.h"
#include "model/item/ShardBook.h"
#include "model/item/SkinBook.h"
#include "model/item/TimedModifierBook.h"
#include "model/pet/PetBook.h"
#include "model/starterPack/StarterPackBook.h"

namespace {

// Which functions return the items of a type, besides lookup().
enum class Listed { byBoth, byGetAllItems, byNone };

// One row of the table. The pointers hide the catalogue's own record type, so that catalogues of
// different classes fit in one array.
struct Source {
  int type;
  Listed listed;
  Record<ItemRef> (*lookup)(int id);
  void (*addAll)(std::vector<Record<ItemRef>>& items);
};

// Appends to `items` without clearing it, which lets getAllItems() collect several catalogues in
// one vector. Null entries are left out, so callers can use each record directly.
template <class Book>
void addRecords(std::vector<Record<ItemRef>>& items) {
  for (const auto& item : Book::records())
    if (item) items.push_back(item);
}

// The lambda converts the catalogue's own record type to Record<ItemRef>. It captures nothing,
// which is what allows it to become a plain function pointer.
template <class Book>
constexpr Source source(int type, Listed listed = Listed::byBoth) {
  return {.type = type,
          .listed = listed,
          .lookup = [](int id) -> Record<ItemRef> { return Book::lookup(id); },
          .addAll = addRecords<Book>};
}

// getAllItems() returns the items in this order. Items of other types can't be looked up.
constexpr Source sources[] = {
    source<PetBook>(ItemRef::ITEM_TYPE_PET),
    source<MaterialBook>(ItemRef::ITEM_TYPE_MATERIAL),
    source<CurrencyBook>(ItemRef::ITEM_TYPE_CURRENCY),
    source<ConsumableBook>(ItemRef::ITEM_TYPE_CONSUMABLE, Listed::byGetAllItems),
    source<GrabBagBook>(ItemRef::ITEM_TYPE_GRABBAG),
    source<SkinBook>(ItemRef::ITEM_TYPE_SKIN),
    source<StarterPackBook>(ItemRef::ITEM_TYPE_STARTERPACK, Listed::byGetAllItems),
    source<TimedModifierBook>(ItemRef::ITEM_TYPE_TIMED_MODIFIER, Listed::byGetAllItems),
    source<EquipmentBook>(ItemRef::ITEM_TYPE_EQUIPMENT),
    source<GemBook>(ItemRef::ITEM_TYPE_GEM),
    source<ShardBook>(ItemRef::ITEM_TYPE_SHARD),
    source<ElementalBoostBook>(ItemRef::ITEM_TYPE_ELEMENTAL_BOOST, Listed::byNone),
    source<BattlefieldUnitBook>(ItemRef::ITEM_TYPE_BATTLEFIELD_UNIT, Listed::byNone)};

}  // namespace

Record<ItemRef> ItemBook::lookup(int id, int itemType) {
  // A type without a row, such as ITEM_TYPE_SERVICE, gives null, just like an unknown id.
  for (const Source& source : sources)
    if (source.type == itemType) return source.lookup(id);
  return nullptr;
}

std::vector<Record<ItemRef>> ItemBook::getItems(int itemType) {
  std::vector<Record<ItemRef>> items;
  // Consumables are marked byGetAllItems, so asking for them here gives an empty list although
  // lookup() finds them.
  for (const Source& source : sources)
    if (source.type == itemType && source.listed == Listed::byBoth) source.addAll(items);
  return items;
}

std::vector<Record<ItemRef>> ItemBook::getAllItems() {
  std::vector<Record<ItemRef>> items;
  for (const Source& source : sources)
    if (source.listed != Listed::byNone) source.addAll(items);
  return items;
}
