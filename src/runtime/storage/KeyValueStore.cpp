#include "runtime/storage/KeyValueStore.h"

#include <sstream>

#include "runtime/core/Errors.h"
#include "runtime/storage/Files.h"

// A name for a copy that takes no earlier one's place.
static std::string freeNameBeside(const std::string& file) {
  std::error_code error;
  int number = 1;
  std::string name;
  do name = file + ".damaged" + std::to_string(number++);
  while (std::filesystem::exists(name, error));
  return name;
}

KeyValueStore::KeyValueStore(std::string file) : file_(std::move(file)) {
  std::error_code error;
  if (std::filesystem::status(file_, error).type() == std::filesystem::file_type::not_found) return;
  try {
    const std::string content = Files::read(file_);
    if (!Value::accept(content)) {
      keptFile_ = freeNameBeside(file_);
      Files::write(keptFile_, content);
      condition_ = DAMAGED;
    }
    read(content);
  } catch (const std::exception&) {
    keptFile_ = file_;
    condition_ = UNREADABLE;
  }
}

void KeyValueStore::read(const std::string& content) {
  std::istringstream lines(content);
  for (std::string line; std::getline(lines, line);) {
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
  if (condition_ == UNREADABLE) return;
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
