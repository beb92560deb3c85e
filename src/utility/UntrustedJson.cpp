#include "utility/UntrustedJson.h"

#include <nlohmann/json.hpp>

#include "runtime/core/Numbers.h"

using nlohmann::json;

UntrustedJson::UntrustedJson(const json& value) : value_(std::make_shared<const json>(value)) {}

UntrustedJson UntrustedJson::parse(std::string_view text) {
  json value = json::parse(text, nullptr, false);
  return UntrustedJson(
      std::make_shared<const json>(value.is_discarded() ? json() : std::move(value)));
}

UntrustedJson UntrustedJson::operator[](std::string_view key) const {
  const auto found = value_->find(key);
  return found == value_->end() ? UntrustedJson(json()) : UntrustedJson(Value(value_, &*found));
}

bool UntrustedJson::exists() const { return !value_->is_null(); }
bool UntrustedJson::isList() const { return value_->is_array(); }

std::string UntrustedJson::text() const {
  if (value_->is_string()) return *value_;
  return value_->is_number() || value_->is_boolean() ? value_->dump() : "";
}

double UntrustedJson::number() const {
  return value_->is_number() ? value_->get<double>() : toReal(text());
}

int UntrustedJson::integer() const { return toInt(number()); }
bool UntrustedJson::boolean() const { return *value_ == true; }

std::vector<UntrustedJson> UntrustedJson::list() const {
  std::vector<UntrustedJson> entries;
  if (isList())
    for (const json& entry : *value_) entries.push_back(UntrustedJson(Value(value_, &entry)));
  return entries;
}
