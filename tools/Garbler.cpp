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

bool isListOfObjects(const Json& value) {
  return value.is_array() && !value.empty() && value.front().is_object();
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
  const Json::json_pointer place = choosePlace(all);
  if (place.empty()) return "";

  all[place] = wrongValueFor(all[place]);
  message = localserver::toServerObject(all);
  return describe(all, place);
}

// Chooses a random field of the message, and then usually a field within that one, and so on, as
// long as there are any. Returns an empty pointer if it reaches an object without fields.
Json::json_pointer Garbler::choosePlace(const Json& message) {
  Json::json_pointer place;
  const Json* value = &message;
  bool goDeeper = true;
  while (goDeeper) {
    if (isListOfObjects(*value)) {
      place /= random_() % value->size();
      value = &message.at(place);
    }
    if (!value->is_object()) return place;

    const bool isWholeMessage = value == &message;
    const std::vector<Json> fields = fieldsOf(*value, isWholeMessage);
    if (fields.empty()) return Json::json_pointer();
    place /= pick(fields).get<std::string>();
    value = &message.at(place);

    goDeeper = random_() % 4 != 0;
  }
  return place;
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
