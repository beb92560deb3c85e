#include "ui/guild/join/LocationDropdown.h"

#include "model/location/LocationBook.h"

RevampedDropdown& showLocationDropdown(DisplayObject& placeholder, bool withAny) {
  std::vector<DropdownObject> entries;
  if (withAny) entries.push_back({"ANY", std::string()});
  for (int id = withAny ? 1 : 0; id < LocationBook::length(); ++id)
    if (const Record<LocationRef> location = LocationBook::lookup(id))
      entries.push_back({Util::upperCase(location->name()), location->shortName()});
  return RevampedDropdown::in(placeholder, "LOCATION", std::move(entries));
}

std::string chosenLocation(const RevampedDropdown& dropdown) {
  const DropdownObject* entry = dropdown.selectedObject();
  return entry ? std::any_cast<std::string>(entry->data) : "";
}
