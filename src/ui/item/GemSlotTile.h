#pragma once

#include "model/equipment/EquipmentData.h"
#include "ui/item/ItemTile.h"

namespace DroskansEvent {
// The server has put a gem into a socket.
inline constexpr Name GEM_SET{"gem_set"};
}  // namespace DroskansEvent

// One socket of a piece, in the colour of the gems that it takes. A click lets the player choose
// one.
class GemSlotTile : public ItemTile {
 public:
  GemSlotTile(int slot, const Ref<EquipmentData>& piece);

  // The sockets of a piece side by side, each as high as the placeholder. With a holder, which
  // hears their GEM_SET, those of the player's own piece can be clicked.
  static void showRow(DisplayObject& placeholder, const Ref<EquipmentData>& piece,
                      Dispatcher* holder = nullptr);

  // Entered by the window that offers the gems.
  static inline void (*chooseGem)(GemSlotTile& tile, int slot, const Ref<EquipmentData>& piece);

 protected:
  void onClick() override;

 private:
  const int slot_;
  const Ref<EquipmentData> piece_;
};
