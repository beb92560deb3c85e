#include "tools/Garbler.h"

#include <climits>

#include "es/EsConstants.h"

using localserver::Json;

std::string Garbler::garble(ServerObject& message) {
  using namespace EsConstants;
  if (random_() % oneIn_) return "";
  Json all = message.json();
  Json::json_pointer place;
  // Descend through random fields, and stop at each level with a probability of 25%.
  for (const Json* at = &all; place.empty() || random_() % 4; at = &all[place]) {
    if (at->is_array() && !at->empty() && at->front().is_object())
      at = &all[place /= random_() % at->size()];
    if (!at->is_object()) break;
    std::vector<Json> keys;
    for (const auto& [key, value] : at->items())
      if (at != &all || (key != DALC_ID && key != ACTION_TYPE)) keys.emplace_back(key);
    if (keys.empty()) return "";
    place /= pick(keys).get<std::string>();
  }
  all[place] = wrongValueFor(all[place]);
  const std::string damage = all.value(DALC_ID, Json("battle")).dump() + " " +
                             all.value(ACTION_TYPE, Json()).dump() + " " + place.to_string() +
                             " = " + all[place].dump().substr(0, 40);
  message = localserver::toServerObject(all);
  return damage;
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
