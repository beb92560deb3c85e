#include "runtime/storage/KeyValueStore.h"

#include <fstream>

#include "runtime/core/Errors.h"
#include "runtime/storage/Files.h"

KeyValueStore::KeyValueStore(std::string file) : file_(std::move(file)) {
  std::ifstream input(file_);
  for (std::string line; std::getline(input, line);) {
    if (line.ends_with(',')) line.pop_back();
    const Value entry = Value::parse("{" + line + "}", nullptr, false);
    if (!entry.is_object()) continue;
    for (const auto& [key, value] : entry.items()) values_[key] = value;
  }
}

KeyValueStore::Value KeyValueStore::get(std::string_view key) const {
  const auto found = values_.find(key);
  return found == values_.end() ? Value() : found->second;
}

void KeyValueStore::set(std::string_view key, Value value) {
  values_.insert_or_assign(std::string(key), std::move(value));
  write();
}

void KeyValueStore::remove(std::string_view key) {
  if (values_.erase(std::string(key))) write();
}

void KeyValueStore::write() const {
  std::string file = "{";
  const char* separator = "\n";
  for (const auto& [key, value] : values_) {
    const auto text = [](const Value& part) {
      return part.dump(-1, ' ', false, Value::error_handler_t::replace);
    };
    file += separator + text(key) + ": " + text(value);
    separator = ",\n";
  }
  guarded([&] { Files::write(file_, file + "\n}\n"); });
}
