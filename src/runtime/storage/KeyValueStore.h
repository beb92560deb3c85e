#pragma once

#include <map>
#include <nlohmann/json.hpp>
#include <string>
#include <string_view>

// Values by key in one file, written at once. The file is JSON with a line for each entry, so one
// that was cut off or damaged loses no more than the lines that can't be read.
class KeyValueStore {
 public:
  using Value = nlohmann::json;

  explicit KeyValueStore(std::string file);

  bool has(std::string_view key) const { return values_.contains(key); }
  Value get(std::string_view key) const;  // null for an absent one
  void set(std::string_view key, Value value);
  void remove(std::string_view key);

 private:
  void write() const;

  std::string file_;
  std::map<std::string, Value, std::less<>> values_;
};
