#include "model/item/ItemSortKey.h"

#include "model/item/ConsumableBook.h"
#include "model/pet/PetData.h"

namespace {

static_assert(int(ItemSortKey::attack) == PetStats::STAT_ATTACK &&
              int(ItemSortKey::luck) == PetStats::STAT_LUCK);

int statTotal(const ItemData& item, int stat, const EquipmentData* holder) {
  if (auto* piece = dynamic_cast<const EquipmentData*>(&item)) return piece->getStatTotal(stat);
  if (auto* pet = dynamic_cast<const PetData*>(&item)) return pet->characterStat(stat);
  if (auto* gem = dynamic_cast<const GemRef*>(item.itemRef().get())) {
    const int type = holder ? holder->equipmentRef()->equipmentType() : -1;
    return gem->getStatsForEquipType(type).getStatGain(stat);
  }
  auto* consumable = dynamic_cast<const ConsumableRef*>(item.itemRef().get());
  return consumable ? consumable->stats().getStatBase(stat) : 0;
}

}  // namespace

double itemSortValue(const ItemData& item, ItemSortKey key, const EquipmentData* holder) {
  auto* piece = dynamic_cast<const EquipmentData*>(&item);
  switch (key) {
    case ItemSortKey::uid: {
      auto* pet = dynamic_cast<const PetData*>(&item);
      return piece ? piece->uid() : pet ? pet->uid() : 0;
    }
    case ItemSortKey::id:
      return item.itemID();
    case ItemSortKey::rarity:
      return item.itemRef()->rarityID();
    case ItemSortKey::quality:
      return piece ? piece->qualityPerc() : 0;
    default:
      return statTotal(item, int(key), holder);
  }
}
