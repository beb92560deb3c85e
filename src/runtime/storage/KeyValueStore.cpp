#include "runtime/storage/KeyValueStore.h"

#include "runtime/core/Errors.h"
#include "runtime/storage/Files.h"

KeyValueStore::KeyValueStore(std::string file) : file_(std::move(file)) {
  std::error_code error;
  if (std::filesystem::status(file_, error).type() == std::filesystem::file_type::not_found) return;
  try {
    const Value whole = Value::parse(Files::read(file_), nullptr, false);
    if (whole.is_object())
      whole.get_to(values_);
    else
      std::filesystem::rename(file_, file_ + ".damaged");
  } catch (const std::exception&) {
    readable_ = false;
  }
}

KeyValueStore::Value KeyValueStore::get(std::string_view key) const {
  const auto found = values_.find(key);
  return found == values_.end() ? Value() : found->second;
}

void KeyValueStore::set(std::string_view key, Value value) {
  if (std::exchange(values_[std::string(key)], value) != value) write();
}

void KeyValueStore::remove(std::string_view key) {
  if (values_.erase(std::string(key))) write();
}

void KeyValueStore::write() const {
  if (!readable_) return;
  guarded([&] {
    Files::write(file_, Value(values_).dump(0, ' ', false, Value::error_handler_t::replace));
  });
}
