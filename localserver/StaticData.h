#pragma once

#include <map>
#include <pugixml.hpp>
#include <string>

#include "localserver/Wire.h"

namespace localserver {

// The catalogues of the game, from data/*.xml. Every client gets them when it connects.
//
// An element with repeat="7" stands for something that begins anew every 7 days. Its startDate and
// endDate, such as 2024-01-01T00:00:00Z, are those of any one time. In its place are always the
// last time, the present one and those of the next five weeks. Events, and whatever has no id, get
// the day of their start as one, counted from 1970.
class StaticData {
 public:
  explicit StaticData(const std::string& folder);

  bool has(const std::string& name) const { return files_.contains(name); }
  // Stands in for that file.
  void put(const std::string& name, const std::string& text);
  // From now on clients get this text as a file that there is, or without a text no such file.
  void spoil(const std::string& name, const std::string& text);
  // As the clients get them: a list of name and compressed text.
  Json batch();
  // The root element of one of them, for the server's own rules.
  pugi::xml_node root(const std::string& name) const;
  // Moves on what repeats. Every batch does it, so that it is soon enough for the server as well.
  void renew();

 private:
  struct File {
    std::string text;  // as it was put, if anything in it repeats
    pugi::xml_document document;
    Json::binary_t packed;
  };

  std::map<std::string, File> files_;
  int day_ = 0;  // for which the repeated elements stand
};

}  // namespace localserver
