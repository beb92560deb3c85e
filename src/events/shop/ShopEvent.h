#pragma once

#include "runtime/core/Name.h"

struct ShopEvent {
  // Dispatched by the shop page when it may have to show another sale.
  static constexpr Name SALE_CHANGED{"SALE_CHANGED"};
};
