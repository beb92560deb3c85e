/*
 * Loads the purchasable services and answers queries about them by type, value or price. The word
 * for the type in the data becomes a number when a record is built, and the queries compare that
 * number. Most of them filter through getServicesByType(), so they see services in catalogue order
 * and need init() to have run.
 */
#include "model/item/ServiceBook.h"

#include <algorithm>

#include "es/EsConstants.h"
#include "es/ServerObject.h"
#include "model/assets/AssetURL.h"
#include "runtime/core/Lists.h"

using namespace XMLReader;

namespace {

// The types of services, starting with type 1.
constexpr struct {
  const char* key;   // in the data files
  const char* name;  // shown to players
} types[] = {{"plinko", "Arcade"}, {"teamslot", "Team Slot"},
             {"energy", "Energy"}, {"tickets", "Tickets"},
             {"gold", "Gold"},     {"skillreset", "Skill Reset"},
             {"tokens", "Honor"},  {"name_change", "Name Change"}};

}  // namespace

ServiceRef::ServiceRef(const pugi::xml_node& service)
    : ItemRef(ITEM_TYPE_SERVICE, service, {AssetURL::SERVICE_THUMBNAIL, AssetURL::SERVICE_ICON}),
      serviceType_(getServiceType(text(service, "type"))),
      value_(integer(service, "value")),
      bonus_(text(service, "bonus")),
      bestValue_(flag(service, "bestValue")) {}

// The result is the position in `types` plus one, so the order there must match the SERVICE_TYPE_
// constants. For example, "tickets" is at index 3 and gives 4.
int ServiceRef::getServiceType(std::string_view key) {
  for (int i = 0; i < std::ssize(types); ++i)
    if (sameIgnoringCase(key, types[i].key)) return i + 1;  // the first type is 1

  constexpr int unknown = 0;
  return unknown;
}

std::string ServiceRef::getServiceName(int serviceType) {
  // Types 1 to 8 use the indexes 0 to 7. Without the lower bound, the unknown type 0 would read
  // before the array.
  const bool known = serviceType > 0 && serviceType <= std::ssize(types);
  return known ? types[serviceType - 1].name : "";
}

void ServiceBook::init() {
  build(elements(XMLBook::needXML("ServiceBook.xml"), "services", "service"));
}

std::vector<Record<ServiceRef>> ServiceBook::getServicesByType(int serviceType) {
  std::vector<Record<ServiceRef>> services;
  for (const Record<ServiceRef>& service : records_)
    if (service && service->serviceType() == serviceType) services.push_back(service);
  return services;
}

Record<ServiceRef> ServiceBook::getFirstServiceByType(int serviceType) {
  const auto services = getServicesByType(serviceType);
  return services.empty() ? nullptr : services.front();
}

// If several services have the same type and value, the first one in the catalogue wins.
Record<ServiceRef> ServiceBook::getServiceByTypeAndValue(int serviceType, int value) {
  for (const Record<ServiceRef>& service : getServicesByType(serviceType))
    if (service->value() == value) return service;
  return nullptr;
}

Record<ServiceRef> ServiceBook::getNameChange(int earlierNames) {
  std::vector<Record<ServiceRef>> services =
      getServicesByType(ServiceRef::SERVICE_TYPE_NAME_CHANGE);
  // The service with the id 0 isn't for sale.
  std::erase_if(services, [](const auto& service) { return service->id() == 0; });
  if (services.empty()) return nullptr;
  // Sorting by price turns the position into the number of earlier names. Services with equal
  // prices stay in catalogue order.
  std::ranges::stable_sort(services, {}, &ServiceRef::costCredits);

  // Each name change costs more than the previous one, up to the most expensive service.
  const int mostExpensive = int(services.size()) - 1;
  // With three services, one earlier name selects index 1, the second cheapest, and five earlier
  // names select index 2, the last.
  return valueAt(services, std::min(earlierNames, mostExpensive));
}

int ServiceBook::getServiceTypeHighestValue(int serviceType) {
  // Also the result if there are no services of this type.
  int highest = 0;
  for (const Record<ServiceRef>& service : getServicesByType(serviceType))
    highest = std::max(highest, service->value());
  return highest;
}

NameRef NameRef::fromEsObject(const ServerObject& object) {
  // The values must be in the order of the fields of NameRef.
  return {object.getInteger(EsConstants::CHARACTER_ID),
          object.getString(EsConstants::PREVIOUS_NAME),
          object.getNumber(EsConstants::LAST_DATE_NAME_WAS_VALID)};
}
