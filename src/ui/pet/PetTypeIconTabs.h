#pragma once

#include <vector>

#include "model/book/BaseBook.h"
#include "ui/basicwindow/Tabs.h"

class PetTypeRef;

// Creates tabs that filter pets by element.
struct PetTypeIconTabs {
  using Types = std::vector<Record<PetTypeRef>>;  // null represents all pets

  // Returns null followed by all elements, so that the index of a tab is the id of its element.
  static Types allAndEach();
  // Returns a tab for each entry in `types`. If `allTab` is false, the tab for all pets is null.
  static std::vector<Ref<RevampedTab>> generateTabs(const Types& types = allAndEach(),
                                                    bool allTab = true);
};
