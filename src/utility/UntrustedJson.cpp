/*
 * Wraps JSON so that callers can walk through it without checking each step. parse() puts the
 * document behind a shared pointer, inner() makes wrappers for values within it, and the readers
 * convert what they find or fall back to an empty value. JSON null stands for anything absent.
 */
#include "utility/UntrustedJson.h"

#include <nlohmann/json.hpp>

#include "runtime/core/Numbers.h"

using nlohmann::json;

UntrustedJson::UntrustedJson(const json& value) : value_(std::make_shared<const json>(value)) {}

UntrustedJson UntrustedJson::parse(std::string_view text) {
  constexpr bool allowExceptions = false;
  json value = json::parse(text, nullptr, allowExceptions);
  if (value.is_discarded()) value = nullptr;  // the text isn't valid JSON
  return UntrustedJson(std::make_shared<const json>(std::move(value)));
}

UntrustedJson UntrustedJson::operator[](std::string_view key) const {
  const auto found = value_->find(key);
  if (found == value_->end()) return UntrustedJson(json());
  return inner(*found);
}

// Returns a value from inside this one. It keeps the whole document in memory.
UntrustedJson UntrustedJson::inner(const json& value) const {
  // Shares the reference count of the document but points at the inner value, so value must belong
  // to that document.
  return UntrustedJson(Value(value_, &value));
}

bool UntrustedJson::exists() const { return !value_->is_null(); }
bool UntrustedJson::isList() const { return value_->is_array(); }

std::string UntrustedJson::text() const {
  if (value_->is_string()) return *value_;
  if (value_->is_number() || value_->is_boolean()) return value_->dump();
  return "";
}

double UntrustedJson::number() const {
  // A string goes through text() unchanged and is then converted; a list or object arrives there
  // as an empty text.
  return value_->is_number() ? value_->get<double>() : toReal(text());
}

int UntrustedJson::integer() const { return toInt(number()); }
bool UntrustedJson::boolean() const { return *value_ == true; }

std::vector<UntrustedJson> UntrustedJson::list() const {
  if (!isList()) return {};
  std::vector<UntrustedJson> entries;
  for (const json& entry : *value_) entries.push_back(inner(entry));
  return entries;
}
