#pragma once

#include "model/item/ItemData.h"
#include "runtime/display/Sprite.h"

class PetDisplayRef;

// Shows items that can be bought or won in the shop.
namespace Prizes {

// Returns the appearance of an untrained pet, or null for any other item.
Record<PetDisplayRef> petLook(const ItemRef& item);

// Shows a pet's portrait, or the thumbnail of any other item.
void showPicture(DisplayObject& placeholder, const Record<ItemRef>& item);

struct StarOptions {
  bool left = false;     // starts the row at the placeholder's origin instead of centring it
  bool anyKind = false;  // also shows stars for items other than pets and equipment
};
// Shows an item's grade as a row of stars. For a pet, hollow stars represent its fusions. Returns
// false if the item has no stars.
bool showStars(DisplayObject& placeholder, const ItemRef& item, const StarOptions& options = {});

// Shows an item in a tile's "placeholder" and "nameTxt", and its grade or quantity in
// "placeholderStars" or "qtyTxt". Clicking the tile shows the item's details.
void fillTile(Sprite& tile, const ItemData& item);

}  // namespace Prizes
