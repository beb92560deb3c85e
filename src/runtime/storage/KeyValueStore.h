#pragma once

#include <map>
#include <nlohmann/json.hpp>
#include <string>
#include <string_view>

// Values by key in one JSON file, written at once. A damaged file is put aside as "….damaged". One
// that can't be read at all stays as it is: what is set then lasts for this run.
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

  const std::string file_;
  bool readable_ = true;
  std::map<std::string, Value, std::less<>> values_;
};
