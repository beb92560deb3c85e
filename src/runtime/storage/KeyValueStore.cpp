#include "runtime/storage/KeyValueStore.h"

#include "runtime/core/Errors.h"
#include "runtime/storage/Files.h"

KeyValueStore::KeyValueStore(std::string file) : file_(std::move(file)) {
  std::error_code error;
  const auto type = std::filesystem::status(file_, error).type();
  if (type == std::filesystem::file_type::not_found) return;

  try {
    constexpr bool allowExceptions = false;
    const Value content = Value::parse(Files::read(file_), nullptr, allowExceptions);
    if (content.is_object())
      content.get_to(values_);
    else
      std::filesystem::rename(file_, file_ + ".damaged");  // makes room for a new file
  } catch (const std::exception&) {
    readable_ = false;
  }
}

KeyValueStore::Value KeyValueStore::get(std::string_view key) const {
  const auto found = values_.find(key);
  return found == values_.end() ? Value() : found->second;
}

void KeyValueStore::set(std::string_view key, Value value) {
  Value& stored = values_[std::string(key)];
  const bool changed = stored != value;
  stored = std::move(value);
  if (changed) write();
}

void KeyValueStore::remove(std::string_view key) {
  const bool existed = values_.erase(std::string(key)) > 0;
  if (existed) write();
}

void KeyValueStore::write() const {
  // Don't replace a file that couldn't be read, because it may still contain all settings.
  if (!readable_) return;

  constexpr int indentation = 0;  // each value on a line of its own
  constexpr bool onlyAscii = false;
  guarded([&] {
    // Replace invalid UTF-8 instead of throwing an exception.
    const std::string text =
        Value(values_).dump(indentation, ' ', onlyAscii, Value::error_handler_t::replace);
    Files::write(file_, text);
  });
}
