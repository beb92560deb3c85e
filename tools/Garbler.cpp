#include "tools/Garbler.h"

#include <climits>

#include "es/EsConstants.h"

using localserver::Json;
using namespace EsConstants;

namespace {

// Returns the names of all fields, except for those that identify the kind of message.
std::vector<Json> fieldsOf(const Json& object, bool isWholeMessage) {
  std::vector<Json> names;
  for (const auto& [name, value] : object.items()) {
    const bool identifiesMessage = isWholeMessage && (name == DALC_ID || name == ACTION_TYPE);
    if (!identifiesMessage) names.emplace_back(name);
  }
  return names;
}

// Returns the kind of message, the damaged field and the beginning of its new value.
std::string describe(const Json& message, const Json::json_pointer& place) {
  return message.value(DALC_ID, Json("battle")).dump() + " " +
         message.value(ACTION_TYPE, Json()).dump() + " " + place.to_string() + " = " +
         message[place].dump().substr(0, 40);
}

}  // namespace

std::string Garbler::garble(ServerObject& message) {
  const bool staysIntact = random_() % oneIn_ != 0;
  if (staysIntact) return "";

  Json all = message.json();
  Json::json_pointer place;
  // Descend through random fields, and stop at each level with a probability of 25%.
  for (const Json* at = &all; place.empty() || random_() % 4; at = &all[place]) {
    if (at->is_array() && !at->empty() && at->front().is_object())
      at = &all[place /= random_() % at->size()];
    if (!at->is_object()) break;
    const std::vector<Json> fields = fieldsOf(*at, at == &all);
    if (fields.empty()) return "";
    place /= pick(fields).get<std::string>();
  }

  all[place] = wrongValueFor(all[place]);
  message = localserver::toServerObject(all);
  return describe(all, place);
}

// Returns null if the field should be removed.
Json Garbler::wrongValueFor(const Json& value) {
  if (random_() % 3 == 0) return nullptr;
  if (random_() % 2 == 0) return pick({value.is_string() ? Json(7) : Json("seven"), Json::array()});
  if (value.is_boolean()) return !value.get<bool>();
  if (value.is_number()) return pick({0, -1, 9999, INT_MAX, INT_MIN, 1e300});
  if (value.is_string()) return pick({"", std::string(5000, 'W'), "<font size='900'>&{0}%"});
  if (value.is_array()) return pick({Json::array(), Json::array({INT_MAX, -1})});
  return Json::object();
}

Json Garbler::pick(const std::vector<Json>& all) { return all[random_() % all.size()]; }
