#pragma once

#include <optional>

#include "model/item/ItemData.h"

// Returns the items listed in a message, or an empty list.
ItemList itemsOf(const ServerObject& message);

// Sets the player's gold and diamonds to the amounts in a message, if it contains them.
void creditTotals(const ServerObject& message);

// Updates energy, tokens, both kinds of tickets and their clocks from a message. Values that the
// message doesn't contain stay unchanged.
void creditRefills(const ServerObject& message);

// Gives the player the items in a message and returns them. If `withTotals` is true, also sets gold
// and diamonds to the totals in the message.
ItemList creditReward(const ServerObject& message, bool withTotals = true);

// Same as creditReward(), but returns nullopt and changes nothing if the reply contains no list of
// items.
std::optional<ItemList> creditPurchase(const ServerObject& reply, bool withTotals = true);
