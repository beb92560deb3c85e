#pragma once

#include "model/item/ItemRef.h"

class DisplayObject;
class Sprite;

// Opens the window of an item that is on offer or was just won: there it can only be looked at.
// The parent is hidden meanwhile.
void inspect(const Record<ItemRef>& item, int quantity = 1, DisplayObject* parent = nullptr);
// Makes a tile a button that does so.
void inspectOnClick(Sprite& tile, const Record<ItemRef>& item, int quantity = 1,
                    DisplayObject* parent = nullptr);
