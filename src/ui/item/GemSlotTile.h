#pragma once

#include "model/equipment/EquipmentData.h"
#include "ui/item/ItemTile.h"

namespace DroskansEvent {
// Dispatched after the server has put a gem into a socket.
inline constexpr Name GEM_SET{"gem_set"};
}  // namespace DroskansEvent

// A socket of a piece of equipment, in the colour of the gems that fit. A click lets the player
// choose a gem.
class GemSlotTile : public ItemTile {
 public:
  GemSlotTile(int slot, const Ref<EquipmentData>& piece);

  // Shows the sockets of a piece of equipment in a row. If `holder` is given, the player can change
  // the gems, and `holder` dispatches GEM_SET.
  static void showRow(DisplayObject& placeholder, const Ref<EquipmentData>& piece,
                      Dispatcher* holder = nullptr);

  // Opens the window for choosing a gem. Set by GemSelectWindow.cpp.
  static inline void (*chooseGem)(GemSlotTile& tile, int slot, const Ref<EquipmentData>& piece);

 protected:
  void onClick() override;

 private:
  void hintAt(const GemSubtypeRef& subtype);
  void letPlayerChange(Dispatcher& holder);

  const int slot_;
  const Ref<EquipmentData> piece_;
};
