#pragma once

#include <map>
#include <pugixml.hpp>
#include <string>

#include "localserver/Wire.h"

namespace localserver {

// The catalogues of the game, from data/*.xml. Every client gets them when it connects.
class StaticData {
 public:
  explicit StaticData(const std::string& folder);

  void put(const std::string& name, const std::string& text);
  // As the clients get them: a list of name and compressed text.
  Json batch() const;
  // The root element of one of them, for the server's own rules.
  pugi::xml_node root(const std::string& name) const;

 private:
  struct File {
    pugi::xml_document document;
    Json::binary_t packed;
  };
  std::map<std::string, File> files_;
};

}  // namespace localserver
