#pragma once

#include <map>
#include <nlohmann/json.hpp>
#include <string>
#include <string_view>

// Values by key in one file, written at once. The file is JSON with a line for each entry, so one
// that was cut off or damaged loses no more than the lines that can't be read, and a copy keeps
// those. One that can't be read at all stays as it is: what is set then lasts for this run.
class KeyValueStore {
 public:
  using Value = nlohmann::json;
  enum Condition { SOUND, DAMAGED, UNREADABLE };

  explicit KeyValueStore(std::string file);

  Condition condition() const { return condition_; }  // in which the file was found
  // The file with what could not be read.
  const std::string& keptFile() const { return keptFile_; }

  bool has(std::string_view key) const { return values_.contains(key); }
  Value get(std::string_view key) const;  // null for an absent one
  void set(std::string_view key, Value value);
  void remove(std::string_view key);
  // Of damaged files, also from earlier runs.
  void dropCopies();

 private:
  void readLines(const std::string& content);
  void write() const;

  const std::string file_;
  std::string keptFile_ = file_;
  Condition condition_ = SOUND;
  std::map<std::string, Value, std::less<>> values_;
};
