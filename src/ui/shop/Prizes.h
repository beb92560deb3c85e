#pragma once

#include "model/item/ItemData.h"
#include "runtime/display/Sprite.h"

class PetDisplayRef;

// How the screens of the shop picture what can be bought or won.
namespace Prizes {

// The untrained look of a pet; none for any other item.
Record<PetDisplayRef> petLook(const ItemRef& item);

// The portrait of a pet, the thumbnail of anything else.
void showPicture(DisplayObject& placeholder, const Record<ItemRef>& item);
// The stars of the item's grade in one row, and whether there are any. A pet has hollow ones for
// its fusions. Other items than pets and equipment have none, unless `anyKind` asks for them.
struct StarOptions {
  bool left = false, anyKind = false;
};
bool showStars(DisplayObject& placeholder, const ItemRef& item, const StarOptions& options = {});

// Fills a tile of an offer's contents: "placeholder", "nameTxt", and "placeholderStars" or else
// "qtyTxt". A click inspects the item.
void fillTile(Sprite& tile, const ItemData& item);

}  // namespace Prizes
