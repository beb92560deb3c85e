#pragma once

#include <map>
#include <pugixml.hpp>
#include <string>

#include "localserver/Wire.h"

namespace localserver {

// The catalogues in data/*.xml, which every client receives when it connects.
//
// An element with repeat="7" recurs every 7 days. Its startDate and endDate, such as
// 2024-01-01T00:00:00Z, can be those of any occurrence. Clients receive the previous occurrence,
// the current one, and those of the next five weeks. Events, and elements without an id, get an id
// that is based on their start date.
class StaticData {
 public:
  explicit StaticData(const std::string& folder);

  bool has(const std::string& name) const { return files_.contains(name); }
  // Adds a file, or replaces the existing file of that name.
  void put(const std::string& name, const std::string& text);
  // Sends clients this text instead of the file's content, or omits the file if the text is empty.
  void spoil(const std::string& name, const std::string& text);
  // Returns the names and compressed contents of all files, to send to clients.
  Json batch();
  // Returns the root element of a file, or an empty node if there is no such file.
  pugi::xml_node root(const std::string& name) const;
  // Updates the dates of repeated elements if a new day has begun.
  void renew();

 private:
  struct File {
    std::string text;  // the original text, or empty if no element is repeated
    pugi::xml_document document;
    Json::binary_t packed;
  };

  std::map<std::string, File> files_;
  int day_ = 0;  // day of the last update, in days since 1970
};

}  // namespace localserver
