/*
 * Opens an item's details at once or on a click. The click handler copies its arguments, but
 * `parent` is a plain pointer and must outlive the clicks.
 */
#include "ui/item/Inspect.h"

#include "ui/dialog/DialogManager.h"
#include "ui/utility/Clicks.h"

void inspect(const Record<ItemRef>& item, int quantity, DisplayObject* parent) {
  DialogManager::showItem(item, {.parent = parent, .quantity = quantity, .forceLoot = true});
}

void inspectOnClick(Sprite& tile, const Record<ItemRef>& item, int quantity,
                    DisplayObject* parent) {
  Util::makeClickable(tile);
  Util::onClick(tile, &tile, [=] { inspect(item, quantity, parent); });
}
