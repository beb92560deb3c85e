#pragma once

#include <string>

class ItemRef;

// An amount of an item as one says it: "Warhoof", "500 Gold", "1 Diamond", "15 Cindercub Badges".
std::string sayAmount(const ItemRef& item, int qty);
// The same for what is no item: "Silver Chest", "10 Silver Chests".
std::string sayAmount(const std::string& name, int qty);
