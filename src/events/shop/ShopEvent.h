#pragma once

#include "runtime/core/Name.h"

struct ShopEvent {
  // Dispatched by the shop page when the current sale may have changed.
  static constexpr Name SALE_CHANGED{"SALE_CHANGED"};
};
