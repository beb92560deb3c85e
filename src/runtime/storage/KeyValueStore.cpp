#include "runtime/storage/KeyValueStore.h"

#include <sstream>

#include "runtime/core/Errors.h"
#include "runtime/storage/Files.h"

// How the names of its copies begin.
static std::string copyOf(const std::string& file) { return file + ".damaged"; }

// A name for a copy that takes no earlier one's place.
static std::string freeNameBeside(const std::string& file) {
  std::error_code error;
  int number = 1;
  while (std::filesystem::exists(copyOf(file) + std::to_string(number), error)) ++number;
  return copyOf(file) + std::to_string(number);
}

KeyValueStore::KeyValueStore(std::string file) : file_(std::move(file)) {
  std::error_code error;
  if (std::filesystem::status(file_, error).type() == std::filesystem::file_type::not_found) return;
  try {
    const std::string content = Files::read(file_);
    if (const Value whole = Value::parse(content, nullptr, false); whole.is_object()) {
      whole.get_to(values_);
      return;
    }
    keptFile_ = freeNameBeside(file_);
    Files::write(keptFile_, content);
    condition_ = DAMAGED;
    readLines(content);
  } catch (const std::exception&) {
    keptFile_ = file_;
    condition_ = UNREADABLE;
  }
}

void KeyValueStore::readLines(const std::string& content) {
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

void KeyValueStore::dropCopies() {
  namespace fs = std::filesystem;
  const fs::path file = file_;
  std::vector<fs::path> copies;
  std::error_code error;
  for (const fs::directory_entry& entry : fs::directory_iterator(file.parent_path(), error))
    if (entry.path().filename().string().starts_with(copyOf(file.filename())))
      copies.push_back(entry);
  for (const fs::path& copy : copies) fs::remove(copy, error);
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
