#pragma once

#include <vector>

#include "model/book/BaseBook.h"
#include "ui/basicwindow/Tabs.h"

class PetTypeRef;

// Tabs that pick pets by their element, each with the element's icon.
struct PetTypeIconTabs {
  using Types = std::vector<Record<PetTypeRef>>;  // none stands for all pets

  // All pets, then each element: the index of a tab is the number of its element.
  static Types allAndEach();
  // One for each entry. Without `allTab` there is none in the place of all pets.
  static std::vector<Ref<RevampedTab>> generateTabs(const Types& types = allAndEach(),
                                                    bool allTab = true);
};
