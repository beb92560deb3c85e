/*
 * Reduces an item to one number, so that lists of mixed items can be sorted by one criterion.
 * itemSortValue() handles the general keys itself and passes the stat keys to statTotal(), which
 * finds out the kind of item by casting.
 */
#include "model/item/ItemSortKey.h"

#include "model/item/ConsumableBook.h"
#include "model/pet/PetData.h"

namespace {

// The key's number is passed on as a stat number, so both enums must agree. This compares the two
// ends, 1 and 6; the order in between has to be kept by hand.
static_assert(int(ItemSortKey::attack) == PetStats::STAT_ATTACK &&
              int(ItemSortKey::luck) == PetStats::STAT_LUCK);

int uidOf(const ItemData& item) {
  if (auto* piece = dynamic_cast<const EquipmentData*>(&item)) return piece->uid();
  if (auto* pet = dynamic_cast<const PetData*>(&item)) return pet->uid();
  return 0;
}

// If the item is a gem, its stats depend on the equipment that holds it.
int statTotal(const ItemData& item, int stat, const EquipmentData* holder) {
  if (auto* piece = dynamic_cast<const EquipmentData*>(&item)) return piece->getStatTotal(stat);
  if (auto* pet = dynamic_cast<const PetData*>(&item)) return pet->characterStat(stat);
  // Gems and consumables are recognised by their record, not by the class of the item.
  if (auto* gem = dynamic_cast<const GemRef*>(item.itemRef().get())) {
    constexpr int anyType = -1;
    const int type = holder ? holder->equipmentRef()->equipmentType() : anyType;
    return gem->getStatsForEquipType(type).getStatGain(stat);
  }
  if (auto* consumable = dynamic_cast<const ConsumableRef*>(item.itemRef().get()))
    return consumable->stats().getStatBase(stat);
  return 0;
}

}  // namespace

double itemSortValue(const ItemData& item, ItemSortKey key, const EquipmentData* holder) {
  switch (key) {
    case ItemSortKey::uid:
      return uidOf(item);
    case ItemSortKey::id:
      return item.itemID();
    case ItemSortKey::rarity:
      return item.itemRef()->rarityID();
    case ItemSortKey::quality: {
      auto* piece = dynamic_cast<const EquipmentData*>(&item);
      return piece ? piece->qualityPerc() : 0;
    }
    default:
      return statTotal(item, int(key), holder);  // the other keys have the numbers of their stats
  }
}
