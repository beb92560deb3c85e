/*
 * Draws the sockets of a piece of equipment, each as an item tile that holds its gem or a faint
 * hint. Tiles start as mere pictures; showRow() builds the row and makes them clickable through
 * letPlayerChange() only if there is a holder and the player owns the piece. A click goes to the
 * function in `chooseGem`, and GEM_SET travels from the tile to the holder.
 */
#include "ui/item/GemSlotTile.h"

#include "ui/utility/Slot.h"

namespace {

// An empty socket gives a null item, which the rest of the class takes as the sign of emptiness.
Ref<ItemData> itemOf(const Record<GemRef>& gem) { return gem ? make<ItemData>(gem) : nullptr; }

}  // namespace

GemSlotTile::GemSlotTile(int slot, const Ref<EquipmentData>& piece)
    : ItemTile("GemSlotTile", itemOf(piece->getGem(slot)), {.thumbnail = false}),
      slot_(slot),
      piece_(piece) {
  name = "socket" + std::to_string(slot);
  loadAssets();
  setClickable(false);
  child("plus").setVisible(false);

  const auto subtype = piece->equipmentRef()->getSubtypeSlot(slot);
  constexpr double fully = 1;
  Util::adjustColor(&child("border"), fully, subtype->colorUint());

  const bool isEmpty = !itemData();
  if (isEmpty) hintAt(*subtype);
}

// Shows a faint picture of the matching gem for players who can't tell the colours apart.
void GemSlotTile::hintAt(const GemSubtypeRef& subtype) {
  auto& picture = child("placeholderThumbnail");
  Util::showPicture(picture, subtype.icon());
  picture.setAlpha(0.5);
}

void GemSlotTile::showRow(DisplayObject& placeholder, const Ref<EquipmentData>& piece,
                          Dispatcher* holder) {
  // Clears the old row first, so a null piece leaves the placeholder empty.
  Util::showIn(placeholder, nullptr);
  if (!piece) return;

  // Without a holder, the row is only a picture.
  const bool playerOwnsPiece = piece->uid() > 0;
  const bool canChange = holder && playerOwnsPiece;

  constexpr double pitch = 1.1;  // distance between sockets, relative to their size
  const double size = placeholder.height();
  const int slots = int(piece->equipmentRef()->slots().size());
  const auto row = make<Sprite>();
  for (int slot = 0; slot < slots; ++slot) {
    auto& tile = row->add(make<GemSlotTile>(slot, piece));
    // With a height of 40, the sockets start at 0, 44 and 88, leaving gaps of 4.
    Util::fitInto(tile, {slot * pitch * size, 0, size, size});
    if (canChange) tile.letPlayerChange(*holder);
  }
  Util::showIn(placeholder, row, Fit::none);
}

void GemSlotTile::letPlayerChange(Dispatcher& holder) {
  setClickable();
  const bool isEmpty = !itemData();
  child("plus").setVisible(isEmpty);
  // Repeats the event on the holder, so that listeners needn't register with each tile of the row.
  on(DroskansEvent::GEM_SET, &holder, [&holder] { holder.dispatch(DroskansEvent::GEM_SET); });
}

void GemSlotTile::onClick() { chooseGem(*this, slot_, piece_); }
