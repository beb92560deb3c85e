#pragma once

#include "model/item/ItemData.h"

namespace Util {

// A form of the item that tiles can draw: for a pet or a piece of equipment out of the catalogue
// one that nobody owns. Every other item is itself.
Ref<ItemData> getDisplayData(const Ref<ItemData>& item);

}  // namespace Util
