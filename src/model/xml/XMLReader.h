#pragma once

#include <pugixml.hpp>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/core/Geometry.h"

// Reads values from the static data. A value is an attribute or, if there is no such attribute, the
// text of the first child element with that name. Empty values count as missing.
namespace XMLReader {

bool variableExists(std::string_view value);
bool getBoolean(std::string_view value);  // true for "true", ignoring case

// Returns the text of a value, or an empty string. The pointer is valid as long as the document
// exists.
const char* value(const pugi::xml_node& element, const char* name);
bool has(const pugi::xml_node& element, const char* name);
std::string text(const pugi::xml_node& element, const char* name, std::string_view fallback = {});
// Returns everything inside an element, with nested elements as markup.
std::string content(const pugi::xml_node& element);
// Returns 0 with a warning if the value isn't a number. Rounds towards zero.
int integer(const pugi::xml_node& element, const char* name, int fallback = 0);
double real(const pugi::xml_node& element, const char* name, double fallback = 0);
bool flag(const pugi::xml_node& element, const char* name, bool fallback = false);
// Returns true unless the value is "false", ignoring case.
bool unlessFalse(const pugi::xml_node& element, const char* name);
// Splits a list at its commas. Keeps spaces.
std::vector<std::string> split(std::string_view list);
std::vector<int> splitNumbers(std::string_view list);
// Reads a list of values. If the list is missing, the result has one element, which is empty or 0.
std::vector<std::string> texts(const pugi::xml_node& element, const char* name);
std::vector<int> integers(const pugi::xml_node& element, const char* name);
// Reads a list of ids. If it is missing, the result is empty.
std::vector<int> ids(const pugi::xml_node& element, const char* name);
// Reads a value such as "10,20". Missing coordinates are 0.
Point point(const pugi::xml_node& element, const char* name);

using Elements = std::vector<pugi::xml_node>;
// Returns the child elements with this name in document order. If `group` is given, searches inside
// the children named `group`.
Elements elements(const pugi::xml_node& parent, const char* name);
Elements elements(const pugi::xml_node& parent, const char* group, const char* name);

}  // namespace XMLReader
