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
    PetTypeIcon& icon = row->add(make<PetTypeIcon>(type.get()));
    icon.setX(row->count() * icon.width() * visiblePart);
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
    if (type)
      tabs.push_back(createTab(type->link(), {type}));
    else
      tabs.push_back(allTab ? createTab("all", types) : nullptr);
  }
  return tabs;
}
