#pragma once

#include "runtime/core/Name.h"

struct ShopEvent {
  // Raised on the shop page: another sale may be due.
  static constexpr Name SALE_CHANGED{"SALE_CHANGED"};
};
