#pragma once

#include <pugixml.hpp>
#include <string>
#include <string_view>

class ServerObject;

// The files with the static data. They are only kept until the catalogues have been built.
class XMLBook {
 public:
  // Replaces all files with those in the message. Skips malformed files with a warning.
  static void fromEsObject(const ServerObject& message);
  static void addXML(const std::string& name, pugi::xml_document document);
  static void addXML(const std::string& name, std::string_view text);
  // Returns the root element of a file, or an empty node if there is no such file.
  static pugi::xml_node getXML(std::string_view name);
  // Same as getXML(), but throws if there is no such file.
  static pugi::xml_node needXML(std::string_view name);
  static void clear();
};
