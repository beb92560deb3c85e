#include "model/location/LocationBook.h"

using namespace XMLReader;

LocationRef::LocationRef(const pugi::xml_node& location)
    : BaseRef(integer(location, "id"), text(location, "name", BLANK)),
      shortName_(text(location, "shortName", BLANK)) {}

const Record<LocationRef>& LocationRef::DEFAULT() {
  // Created at the first call, then shared by all callers.
  static const auto nowhere = std::make_shared<const LocationRef>();
  return nowhere;
}

void LocationBook::init() { build(elements(XMLBook::needXML("LocationBook.xml"), "location")); }

Record<LocationRef> LocationBook::lookup(int id) {
  return id >= 0 && id < size() ? records_.lookup(id) : LocationRef::DEFAULT();
}
