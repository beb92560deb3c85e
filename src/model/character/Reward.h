#pragma once

#include "model/item/ItemData.h"

// Gives the player the items of a message and returns them. Its amounts of gold and gems are those
// after the items, which may be gold themselves.
ItemList creditReward(const ServerObject& message);
