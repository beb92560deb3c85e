#pragma once

#include "ui/dropdown/RevampedDropdown.h"

// Fills a placeholder with a choice of the regions, for a search behind the entry "ANY".
RevampedDropdown& showLocationDropdown(DisplayObject& placeholder, bool withAny);
// Its short name; empty for any.
std::string chosenLocation(const RevampedDropdown& dropdown);
