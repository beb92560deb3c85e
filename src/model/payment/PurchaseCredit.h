#pragma once

#include <optional>

#include "model/item/ItemData.h"

// Writes what a purchase has brought into the player's record, for money or for a currency: the
// items, then the server's totals of gold and premium currency, so that nothing counts twice, and
// the team that a new pet has joined. Gives the items; none for a reply without a list, which
// changes nothing.
std::optional<ItemList> creditPurchase(const ServerObject& reply, bool withTotals = true);
