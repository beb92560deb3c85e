#pragma once

#include <pugixml.hpp>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/core/Geometry.h"

// Values of the static data. Each is an attribute of an element or, where it has none of that name,
// the text of its first child element of that name. Absent and empty count alike.
namespace XMLReader {

bool variableExists(std::string_view value);
bool getBoolean(std::string_view value);  // "true" in any letter case

// The text itself, for as long as the document lives; empty for an absent one.
const char* value(const pugi::xml_node& element, const char* name);
bool has(const pugi::xml_node& element, const char* name);
std::string text(const pugi::xml_node& element, const char* name, std::string_view fallback = {});
// All that stands in an element, with the elements in it written as markup.
std::string content(const pugi::xml_node& element);
// 0 with a warning for a text that is no number; whole numbers are cut toward zero.
int integer(const pugi::xml_node& element, const char* name, int fallback = 0);
double real(const pugi::xml_node& element, const char* name, double fallback = 0);
bool flag(const pugi::xml_node& element, const char* name, bool fallback = false);
// For flags that are set but for the text "false", in any letter case.
bool unlessFalse(const pugi::xml_node& element, const char* name);
// The texts between the commas, blanks kept.
std::vector<std::string> split(std::string_view list);
std::vector<int> splitNumbers(std::string_view list);
// A value that is a list. An absent one gives one empty text (one 0).
std::vector<std::string> texts(const pugi::xml_node& element, const char* name);
std::vector<int> integers(const pugi::xml_node& element, const char* name);
// The same for the numbers of other records: an absent list is empty.
std::vector<int> ids(const pugi::xml_node& element, const char* name);
// "x,y"; 0 for what is missing.
Point point(const pugi::xml_node& element, const char* name);

using Elements = std::vector<pugi::xml_node>;
// The child elements of this name in document order: all, or those within every `group` child.
Elements elements(const pugi::xml_node& parent, const char* name);
Elements elements(const pugi::xml_node& parent, const char* group, const char* name);

}  // namespace XMLReader
