/*
 * Reads fields out of JSON text while treating malformed or missing data as JSON null. parse()
 * builds one constant document, and operator[] and list() return objects that point into it and
 * share its ownership, so lookups can be chained and outlive the object they came from.
 */
#include "utility/ForeignJson.h"

#include <nlohmann/json.hpp>

#include "runtime/core/Numbers.h"

using nlohmann::json;

ForeignJson::ForeignJson(const json& value) : value_(std::make_shared<const json>(value)) {}

ForeignJson ForeignJson::parse(std::string_view text) {
  json value = json::parse(text, nullptr, false);
  return ForeignJson(
      std::make_shared<const json>(value.is_discarded() ? json() : std::move(value)));
}

ForeignJson ForeignJson::operator[](std::string_view key) const {
  // find() returns end() for anything but an object, so a key looked up in a list, number or null
  // gives null too.
  const auto found = value_->find(key);
  return found == value_->end() ? ForeignJson(json()) : ForeignJson(Value(value_, &*found));
}

bool ForeignJson::exists() const { return !value_->is_null(); }
bool ForeignJson::isList() const { return value_->is_array(); }

std::string ForeignJson::text() const {
  if (value_->is_string()) return *value_;
  return value_->is_number() || value_->is_boolean() ? value_->dump() : "";
}

double ForeignJson::number() const {
  return value_->is_number() ? value_->get<double>() : toReal(text());
}

int ForeignJson::integer() const { return toInt(number()); }
bool ForeignJson::boolean() const { return *value_ == true; }

std::vector<ForeignJson> ForeignJson::list() const {
  std::vector<ForeignJson> entries;
  if (isList())
    for (const json& entry : *value_) entries.push_back(ForeignJson(Value(value_, &entry)));
  return entries;
}
