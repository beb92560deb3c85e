#pragma once

#include <string>

class ItemRef;

// Returns the name of an item with its quantity, such as "Warhoof", "500 Gold", "1 Diamond" or "15
// Cindercub Badges".
std::string sayAmount(const ItemRef& item, int qty);
// Same as above, but for something that isn't an item, such as "10 Silver Chests".
std::string sayAmount(const std::string& name, int qty);
