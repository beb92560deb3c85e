#pragma once

#include "ui/dropdown/RevampedDropdown.h"

// Shows a dropdown of all regions in the placeholder. `withAny` adds the entry "ANY" for searches.
RevampedDropdown& showLocationDropdown(DisplayObject& placeholder, bool withAny);
// Returns the short name of the chosen region, or an empty string for "ANY".
std::string chosenLocation(const RevampedDropdown& dropdown);
