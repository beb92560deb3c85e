#include "ui/pet/PetTypeIconTabs.h"

#include "model/pet/PetTypeBook.h"
#include "runtime/art/Art.h"
#include "ui/pet/PetTypeIcon.h"
#include "ui/utility/Slot.h"

namespace {

Ref<Sprite> iconsOf(const PetTypeIconTabs::Types& types) {
  constexpr double shown = 0.45;
  const auto row = make<Sprite>();
  for (const Record<PetTypeRef>& type : types) {
    if (!type) continue;
    PetTypeIcon& icon = row->add(make<PetTypeIcon>(type.get()));
    icon.setX(row->count() * icon.width() * shown);
  }
  return row;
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
    Ref<RevampedTab>& tab = tabs.emplace_back();
    if (!type && !allTab) continue;
    tab = make<RevampedTab>();
    tab->name = (type ? type->link() : "all") + "Tab";
    Art::fill(*tab, "PetTypeIconTab");
    Util::showIn(tab->child("placeholderIcon"), iconsOf(type ? Types{type} : types));
  }
  return tabs;
}
