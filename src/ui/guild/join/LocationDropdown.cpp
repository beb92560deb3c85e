/*
 * Fills location dropdowns from LocationBook, with upper-case names as labels and short names as
 * data, and reads the selection back as a short name.
 */
#include "ui/guild/join/LocationDropdown.h"

#include "model/location/LocationBook.h"

namespace {

std::vector<DropdownObject> locationsFrom(int firstID) {
  std::vector<DropdownObject> entries;
  for (int id = firstID; id < LocationBook::length(); ++id) {
    const Record<LocationRef> location = LocationBook::lookup(id);
    if (location) entries.push_back({Util::upperCase(location->name()), location->shortName()});
  }
  return entries;
}

}  // namespace

RevampedDropdown& showLocationDropdown(DisplayObject& placeholder) {
  return RevampedDropdown::in(placeholder, "LOCATION", locationsFrom(0));
}

RevampedDropdown& showLocationFilter(DisplayObject& placeholder) {
  // "ANY" takes the place of location 0.
  std::vector<DropdownObject> entries = locationsFrom(1);
  // The data has to be a std::string, because chosenLocation() uses any_cast, which throws if the
  // type differs.
  entries.insert(entries.begin(), {"ANY", std::string()});
  return RevampedDropdown::in(placeholder, "LOCATION", std::move(entries));
}

std::string chosenLocation(const RevampedDropdown& dropdown) {
  const DropdownObject* entry = dropdown.selectedObject();
  // Having no selection gives the same result as "ANY".
  return entry ? std::any_cast<std::string>(entry->data) : "";
}
