#pragma once

#include <map>
#include <nlohmann/json.hpp>
#include <string>
#include <string_view>

// Stores values by key in a JSON file, which is written after every change. A damaged file is
// renamed to "….damaged". If the file can't be read at all, changes aren't saved.
class KeyValueStore {
 public:
  using Value = nlohmann::json;

  explicit KeyValueStore(std::string file);

  bool has(std::string_view key) const { return values_.contains(key); }
  Value get(std::string_view key) const;  // null if the key is absent
  void set(std::string_view key, Value value);
  void remove(std::string_view key);

 private:
  void write() const;

  const std::string file_;
  bool readable_ = true;  // false if there is a file that can't be read
  std::map<std::string, Value, std::less<>> values_;
};
