/*
 * Chooses what a tile shows for an item. Items that already carry their own data pass through, and
 * plain stacks are judged by their catalogue record.
 */
#include "model/item/DisplayData.h"

#include "model/pet/PetData.h"

namespace Util {

Ref<ItemData> getDisplayData(const Ref<ItemData>& item) {
  const bool hasOwnData =
      dynamic_cast<PetData*>(item.get()) || dynamic_cast<EquipmentData*>(item.get());
  if (hasOwnData) return item;

  // The sample is built from the record alone, so the quantity and skin of `item` aren't passed
  // on.
  if (auto pet = std::dynamic_pointer_cast<const PetRef>(item->itemRef()))
    return make<PetData>(std::move(pet));
  if (auto piece = std::dynamic_pointer_cast<const EquipmentRef>(item->itemRef()))
    return EquipmentData::sample(std::move(piece));
  return item;
}

}  // namespace Util
