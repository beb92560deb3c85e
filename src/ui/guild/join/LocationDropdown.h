#pragma once

#include "ui/dropdown/RevampedDropdown.h"

// Shows a dropdown of all regions in the placeholder.
RevampedDropdown& showLocationDropdown(DisplayObject& placeholder);
// Shows a dropdown for searches, whose first entry is "ANY".
RevampedDropdown& showLocationFilter(DisplayObject& placeholder);
// Returns the short name of the chosen region, or an empty string for "ANY".
std::string chosenLocation(const RevampedDropdown& dropdown);
