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

struct Source {
  int type;
  bool listed, given;  // whether getItems() and getAllItems() include these items
  Record<ItemRef> (*lookup)(int id);
  void (*addAll)(std::vector<Record<ItemRef>>& items);
};

template <class Book>
constexpr Source source(int type, bool listed, bool given) {
  return {type, listed, given, [](int id) -> Record<ItemRef> { return Book::lookup(id); },
          [](std::vector<Record<ItemRef>>& items) {
            for (const auto& item : Book::records())
              if (item) items.push_back(item);
          }};
}

// getAllItems() returns the items in this order. Items of other types can't be looked up.
constexpr Source sources[] = {
    source<PetBook>(ItemRef::ITEM_TYPE_PET, true, true),
    source<MaterialBook>(ItemRef::ITEM_TYPE_MATERIAL, true, true),
    source<CurrencyBook>(ItemRef::ITEM_TYPE_CURRENCY, true, true),
    source<ConsumableBook>(ItemRef::ITEM_TYPE_CONSUMABLE, false, true),
    source<GrabBagBook>(ItemRef::ITEM_TYPE_GRABBAG, true, true),
    source<SkinBook>(ItemRef::ITEM_TYPE_SKIN, true, true),
    source<StarterPackBook>(ItemRef::ITEM_TYPE_STARTERPACK, false, true),
    source<TimedModifierBook>(ItemRef::ITEM_TYPE_TIMED_MODIFIER, false, true),
    source<EquipmentBook>(ItemRef::ITEM_TYPE_EQUIPMENT, true, true),
    source<GemBook>(ItemRef::ITEM_TYPE_GEM, true, true),
    source<ShardBook>(ItemRef::ITEM_TYPE_SHARD, true, true),
    source<ElementalBoostBook>(ItemRef::ITEM_TYPE_ELEMENTAL_BOOST, false, false),
    source<BattlefieldUnitBook>(ItemRef::ITEM_TYPE_BATTLEFIELD_UNIT, false, false)};

}  // namespace

Record<ItemRef> ItemBook::lookup(int id, int itemType) {
  for (const Source& source : sources)
    if (source.type == itemType) return source.lookup(id);
  return nullptr;
}

std::vector<Record<ItemRef>> ItemBook::getItems(int itemType) {
  std::vector<Record<ItemRef>> items;
  for (const Source& source : sources)
    if (source.type == itemType && source.listed) source.addAll(items);
  return items;
}

std::vector<Record<ItemRef>> ItemBook::getAllItems() {
  std::vector<Record<ItemRef>> items;
  for (const Source& source : sources)
    if (source.given) source.addAll(items);
  return items;
}
