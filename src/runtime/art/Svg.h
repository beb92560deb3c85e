#pragma once

#include <pugixml.hpp>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "runtime/core/Geometry.h"

// An SVG document, checked and simplified: it holds nothing but shapes and their styles, all styles
// are attributes, and its parts refer only to each other.
class Svg {
 public:
  // Built-in artwork may also show other symbols and use what takes long to draw.
  enum class Source { builtIn, foreign };

  // Throws std::runtime_error with the reason when the text is not such a document.
  Svg(std::string_view text, Source source);

  const pugi::xml_node& root() const { return root_; }

  // A document of its own that draws these elements as they look where they stand, in the
  // coordinates of one of the elements around them. The origin is a point there.
  std::string cutOut(const std::vector<pugi::xml_node>& elements, const pugi::xml_node& coordinates,
                     Point origin = {}) const;

 private:
  void clean(const pugi::xml_node& element, int depth);
  void cleanAttributes(pugi::xml_node element);
  void addReferences(const pugi::xml_node& element, std::vector<pugi::xml_node>& found) const;

  pugi::xml_document document_;
  pugi::xml_node root_;
  Source source_;
  int elements_ = 0;
  std::unordered_map<std::string, pugi::xml_node> ids_;
};

namespace svg {

[[noreturn]] void refuse(const std::string& what);

// The pieces of a text between any of these characters, without empty ones.
std::vector<std::string_view> pieces(std::string_view text, std::string_view between = " \t\r\n");
// The name under which code finds the element. An id made of a kind of element and a number,
// which editors give by themselves, is no name.
std::string_view nameOf(const pugi::xml_node& element);
// The number in an attribute. Throws when something else stands there.
double number(const pugi::xml_node& element, const char* attribute, double fallback = 0);
// The numbers of a list, divided by blanks or commas. Throws when there are not as many as wanted.
std::vector<double> numbers(const pugi::xml_node& element, const char* attribute,
                            std::size_t wanted);
Matrix transform(const pugi::xml_node& element);
// The value of an attribute of the element or, when it has none, of the nearest around it.
std::string_view inherited(pugi::xml_node element, const char* attribute);
// "#RGB", "#RRGGBB" or one of the few named colours that artwork uses.
Color color(std::string_view text);

}  // namespace svg
