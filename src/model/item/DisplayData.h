#pragma once

#include "model/item/ItemData.h"

namespace Util {

// Prepares an item for display in a tile. A pet or a piece of equipment from the catalogue is
// converted to a sample without an owner. Other items are returned unchanged.
Ref<ItemData> getDisplayData(const Ref<ItemData>& item);

}  // namespace Util
