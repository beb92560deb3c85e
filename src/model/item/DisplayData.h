#pragma once

#include "model/item/ItemData.h"

namespace Util {

// Returns an item for display in a tile. Pets and equipment from the catalogue are replaced with
// samples, and other items are returned unchanged.
Ref<ItemData> getDisplayData(const Ref<ItemData>& item);

}  // namespace Util
