/*
 * Reads typed values from XML elements, where a value may be an attribute or a child element.
 * Nearly all readers go through value(), which treats an empty value as missing, and then convert
 * the text. Numbers read by integer() and real() are checked, and a malformed one is reported to
 * the staff with its place in the file.
 */
#include "model/xml/XMLReader.h"

#include <algorithm>
#include <cmath>
#include <sstream>

#include "model/xml/StaffWarnings.h"
#include "runtime/core/Numbers.h"
#include "runtime/core/Text.h"

namespace XMLReader {
namespace {

// Splits a list at its commas, and converts each part with `read`.
template <class T, class F>
std::vector<T> splitInto(std::string_view list, F read) {
  // There is always at least one part, even for an empty list, and empty parts are kept: "1,,3"
  // has three.
  std::vector<T> parts;
  parts.reserve(std::ranges::count(list, ',') + 1);

  std::size_t from = 0;
  std::size_t comma = list.find(',');
  while (comma != list.npos) {
    parts.push_back(read(list.substr(from, comma - from)));
    from = comma + 1;
    comma = list.find(',', from);
  }
  parts.push_back(read(list.substr(from)));
  return parts;
}

// Describes where an element is, such as " of fusion 1 of pet 5".
std::string placeOf(const pugi::xml_node& element) {
  std::string place;
  // Goes from the element up to the root, so the innermost id comes first. Elements without an id
  // are left out.
  for (pugi::xml_node around = element; around; around = around.parent()) {
    const std::string id = around.attribute("id").value();
    if (!id.empty()) place += std::string(" of ") + around.name() + ' ' + id;
  }
  return place;
}

// Converts a value to a number. Warns the staff and returns 0 if it isn't one.
double number(const pugi::xml_node& element, const char* name, const char* text) {
  const double number = toNumber(text);
  if (!std::isnan(number)) return number;

  warnStaff(std::string(name) + "=\"" + text + "\"" + placeOf(element) + " is not a number");
  return 0;
}

}  // namespace

// A non-empty attribute wins over a child element of the same name. The result is never null, but
// it points into the document and is valid only as long as that is.
const char* value(const pugi::xml_node& element, const char* name) {
  const char* attribute = element.attribute(name).value();
  return *attribute ? attribute : element.child_value(name);
}

// Empty values count as missing.
bool variableExists(std::string_view value) { return !value.empty(); }

// Everything but "true", including "1" and "yes", is false.
bool getBoolean(std::string_view value) { return sameIgnoringCase(value, "true"); }

bool has(const pugi::xml_node& element, const char* name) { return *value(element, name) != 0; }

std::string text(const pugi::xml_node& element, const char* name, std::string_view fallback) {
  const char* found = value(element, name);
  return *found ? found : std::string(fallback);
}

// Returns everything inside an element as markup.
std::string content(const pugi::xml_node& element) {
  std::ostringstream markup;
  for (const pugi::xml_node& child : element) {
    if (child.type() == pugi::node_element)
      child.print(markup, "", pugi::format_raw);
    else
      markup << child.value();  // unescaped, so "&lt;b&gt;" in the file also becomes a tag
  }
  return markup.str();
}

int integer(const pugi::xml_node& element, const char* name, int fallback) {
  const char* found = value(element, name);
  // The fallback is only for missing values. With a fallback of 5, "abc" still gives 0 and a
  // warning.
  return *found ? toInt(number(element, name, found)) : fallback;
}

double real(const pugi::xml_node& element, const char* name, double fallback) {
  const char* found = value(element, name);
  return *found ? number(element, name, found) : fallback;
}

bool flag(const pugi::xml_node& element, const char* name, bool fallback) {
  const char* found = value(element, name);
  return *found ? getBoolean(found) : fallback;
}

// Missing or unknown values are true here. flag() with the fallback true differs for a value such
// as "no", which it reads as false.
bool unlessFalse(const pugi::xml_node& element, const char* name) {
  return !sameIgnoringCase(value(element, name), "false");
}

std::vector<std::string> split(std::string_view list) {
  return splitInto<std::string>(list, [](std::string_view part) { return std::string(part); });
}

// Unlike integer(), this doesn't call number(), so it gives no warning with the place of a
// malformed entry.
std::vector<int> splitNumbers(std::string_view list) {
  return splitInto<int>(list, [](std::string_view part) { return toInt(part); });
}

std::vector<std::string> texts(const pugi::xml_node& element, const char* name) {
  return split(value(element, name));
}

// A missing value still gives a list with one entry, because splitting an empty text yields one
// part. Use ids() to get an empty list instead.
std::vector<int> integers(const pugi::xml_node& element, const char* name) {
  return splitNumbers(value(element, name));
}

std::vector<int> ids(const pugi::xml_node& element, const char* name) {
  const char* found = value(element, name);
  return *found ? splitNumbers(found) : std::vector<int>();
}

Point point(const pugi::xml_node& element, const char* name) {
  std::vector<std::string> parts = texts(element, name);
  // Guarantees two parts: a missing coordinate becomes empty text, and further ones are dropped.
  parts.resize(2);
  return {toReal(parts[0]), toReal(parts[1])};
}

Elements elements(const pugi::xml_node& parent, const char* name) {
  const auto children = parent.children(name);
  return {children.begin(), children.end()};
}

// Merges the children of all groups with this name into one list, in the order of the file.
Elements elements(const pugi::xml_node& parent, const char* group, const char* name) {
  Elements found;
  found.reserve(8);
  for (const pugi::xml_node& child : parent.children(group))
    for (const pugi::xml_node& element : child.children(name)) found.push_back(element);
  return found;
}

}  // namespace XMLReader
