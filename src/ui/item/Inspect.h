#pragma once

#include "model/item/ItemRef.h"

class DisplayObject;
class Sprite;

// Shows the details of an item, without buttons to use or upgrade it. `parent` is hidden until the
// window closes.
void inspect(const Record<ItemRef>& item, int quantity = 1, DisplayObject* parent = nullptr);
void inspectOnClick(Sprite& tile, const Record<ItemRef>& item, int quantity = 1,
                    DisplayObject* parent = nullptr);
