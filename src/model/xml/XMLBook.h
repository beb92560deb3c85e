#pragma once

#include <pugixml.hpp>
#include <string>
#include <string_view>

class ServerObject;

// The static-data files of one log-in, kept only while the catalogues are built from them.
class XMLBook {
 public:
  // Replaces all files by those of the message. One that can't be unpacked or read is left out with
  // a warning.
  static void fromEsObject(const ServerObject& message);
  static void addXML(const std::string& name, pugi::xml_document document);
  static void addXML(const std::string& name, std::string_view text);
  // The root element of a file; an empty node when there is none.
  static pugi::xml_node getXML(std::string_view name);
  // The same for a file that the game can't do without: throws when it is missing.
  static pugi::xml_node needXML(std::string_view name);
  static void clear();
};
