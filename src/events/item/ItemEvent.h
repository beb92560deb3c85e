#pragma once

#include "runtime/core/Name.h"

// Dispatched by an object that the player drags.
struct ItemEvent {
  static constexpr Name ITEM_DRAG_START{"ITEM_DRAG_START"}, ITEM_DRAG_STOP{"ITEM_DRAG_STOP"};
};
