#pragma once

#include <pugixml.hpp>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "runtime/core/Geometry.h"

// A checked and simplified SVG document. Styles are always attributes, and only images may refer to
// other files.
class Svg {
 public:
  // Built-in drawings may also include other drawings and use elements that are slow to draw.
  enum class Source { builtIn, untrusted };

  // Throws std::runtime_error with the reason if the document is invalid.
  Svg(std::string_view text, Source source);

  const pugi::xml_node& root() const { return root_; }

  // Returns a document that contains only these elements, with the same appearance. It uses the
  // coordinate system of the element `coordinates`, and `origin` becomes the point (0, 0).
  std::string cutOut(const std::vector<pugi::xml_node>& elements, const pugi::xml_node& coordinates,
                     Point origin = {}) const;

 private:
  void clean(pugi::xml_node element, int depth = 0);
  void cleanAttributes(pugi::xml_node element);
  void addId(const pugi::xml_node& element);
  void addReferences(const pugi::xml_node& element, std::vector<pugi::xml_node>& found) const;

  pugi::xml_document document_;
  pugi::xml_node root_;
  Source source_;
  int elements_ = 0;
  std::unordered_map<std::string, pugi::xml_node> ids_;
};

namespace svg {

[[noreturn]] void refuse(const std::string& what);

// Splits the text at any of these characters and omits empty pieces.
std::vector<std::string_view> pieces(std::string_view text, std::string_view between = " \t\r\n");
// Returns the name by which the code finds the element. Ids that editors generate, such as path12,
// don't count as names.
std::string_view nameOf(const pugi::xml_node& element);
// Returns the number in an attribute, or the fallback if the attribute is missing. Throws if the
// value isn't a number.
double number(const pugi::xml_node& element, const char* attribute, double fallback = 0);
// Returns the numbers in an attribute, separated by whitespace or commas. Throws if there are more
// or fewer than `wanted`.
std::vector<double> numbers(const pugi::xml_node& element, const char* attribute,
                            std::size_t wanted);
Matrix transform(const pugi::xml_node& element);
// Returns the value of an attribute from the element or the nearest ancestor that has it.
std::string_view inherited(pugi::xml_node element, const char* attribute);
// Parses "#RGB", "#RRGGBB", "white" or "black", and throws for anything else.
Color color(std::string_view text);

}  // namespace svg
