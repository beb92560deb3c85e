#pragma once

#include <optional>

#include "model/item/ItemData.h"

// The items that a message lists, if any.
ItemList itemsOf(const ServerObject& message);

// Takes over the amounts of gold and diamonds, as far as the message names them.
void creditTotals(const ServerObject& message);

// The same for what refills by itself: energy, tokens and both kinds of ticket, with their clocks.
void creditRefills(const ServerObject& message);

// Gives the player the items of a message and returns them. Its amounts of gold and diamonds are
// those after the items, which may be gold themselves. A new pet may have joined a team.
ItemList creditReward(const ServerObject& message, bool withTotals = true);

// The same for a purchase, for money or for a currency. None for a reply without a list, which
// changes nothing.
std::optional<ItemList> creditPurchase(const ServerObject& reply, bool withTotals = true);
