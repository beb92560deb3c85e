#include "localserver/Wire.h"

#include <algorithm>
#include <cmath>
#include <ctime>
#include <limits>

namespace localserver {

static bool fitsInteger(const Json& value) {
  return value.is_number_integer() &&
         value.get<std::int64_t>() == static_cast<std::int32_t>(value.get<std::int64_t>());
}

static void setList(ServerObject& object, const std::string& key, const Json& list) {
  if (std::ranges::all_of(list, fitsInteger)) {
    object.setIntegers(key, list);
  } else if (list[0].is_number()) {
    object.setNumbers(key, list);
  } else if (list[0].is_boolean()) {
    object.setBooleans(key, list);
  } else if (list[0].is_string()) {
    object.setStrings(key, list);
  } else {
    std::vector<ServerObject> objects;
    for (const Json& element : list) objects.push_back(toServerObject(element));
    object.setObjects(key, std::move(objects));
  }
}

ServerObject toServerObject(const Json& json) {
  ServerObject object;
  for (const auto& [key, value] : json.items()) {
    if (value.is_boolean()) object.setBoolean(key, value);
    if (value.is_number_integer()) object.setLong(key, value);
    if (value.is_number_float()) object.setNumber(key, value);
    if (value.is_string()) object.setString(key, value.get_ref<const std::string&>());
    if (value.is_binary()) object.setBytes(key, value.get_binary());
    if (value.is_object()) object.setObject(key, toServerObject(value));
    if (value.is_array()) setList(object, key, value);
  }
  return object;
}

std::string dateText(double milliseconds) {
  const auto seconds = static_cast<std::time_t>(milliseconds / 1000);
  char text[32];
  std::strftime(text, sizeof text, "%Y-%m-%d %H:%M:%S", std::gmtime(&seconds));
  return text;
}

double dateOf(const std::string& text) {
  std::tm fields{};
  return strptime(text.c_str(), "%Y-%m-%d %H:%M:%S", &fields) ? timegm(&fields) * 1000.0 : NAN;
}

}  // namespace localserver
