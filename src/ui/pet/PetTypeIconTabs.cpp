#include "ui/pet/PetTypeIconTabs.h"

#include "model/pet/PetTypeBook.h"
#include "runtime/art/Art.h"
#include "ui/pet/PetTypeIcon.h"
#include "ui/utility/Slot.h"

namespace {

// Creates a row of overlapping icons.
Ref<Sprite> iconsOf(const PetTypeIconTabs::Types& types) {
  constexpr double visiblePart = 0.45;  // of an icon that is covered by the next one
  const auto row = make<Sprite>();
  for (const Record<PetTypeRef>& type : types) {
    if (!type) continue;
    const int index = row->count();
    PetTypeIcon& icon = row->add(make<PetTypeIcon>(type.get()));
    icon.setX(index * icon.width() * visiblePart);
  }
  return row;
}

Ref<RevampedTab> createTab(const std::string& name, const PetTypeIconTabs::Types& types) {
  const auto tab = make<RevampedTab>();
  tab->name = name + "Tab";
  Art::fill(*tab, "PetTypeIconTab");
  Util::showIn(tab->child("placeholderIcon"), iconsOf(types));
  return tab;
}

}  // namespace

PetTypeIconTabs::Types PetTypeIconTabs::allAndEach() {
  Types types{nullptr};
  for (int id = 1; id < PetTypeBook::size(); ++id) types.push_back(PetTypeBook::lookupType(id));
  return types;
}

std::vector<Ref<RevampedTab>> PetTypeIconTabs::generateTabs(const Types& types, bool allTab) {
  std::vector<Ref<RevampedTab>> tabs;
  for (const Record<PetTypeRef>& type : types) {
    const bool isForAllPets = !type;
    if (!isForAllPets)
      tabs.push_back(createTab(type->link(), {type}));
    else if (allTab)
      tabs.push_back(createTab("all", types));
    else
      tabs.push_back(nullptr);  // so that the index of a tab remains the index of its type
  }
  return tabs;
}
