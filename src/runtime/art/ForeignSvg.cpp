/*
 * Compares one SVG element with fixed lists: its name, its place, and the name, length and form of
 * each attribute. forms() pairs attribute names with small predicates, which look mainly at the
 * characters of a value and not at its grammar. checkForeign() refuses at the first mismatch. It
 * doesn't descend to child elements, so a tree needs one call per element.
 */
#include "runtime/art/ForeignSvg.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <set>
#include <string_view>
#include <vector>

#include "runtime/art/Svg.h"
#include "runtime/core/Budget.h"

namespace {

using Text = std::string_view;

// Of letters and digits, as far as wanted, and these.
bool isMadeOf(Text text, bool letters, Text others) {
  // The characters are unsigned because std::isalnum() and std::isdigit() are undefined for
  // negative values. An empty text passes.
  return std::ranges::all_of(text, [&](unsigned char c) {
    return (letters ? std::isalnum(c) : std::isdigit(c)) || others.find(char(c)) != others.npos;
  });
}

// The only letter let through is the e of exponents, so "1e3" passes and "10px" doesn't.
bool isNumbers(Text text) { return isMadeOf(text, false, "+-.e%, "); }
// "inherit" consists of letters only, so it has to be excluded by name. Colors and paints come
// through here too.
bool isWords(Text text) { return isMadeOf(text, true, "-_:. ") && text != "inherit"; }
bool isOutline(Text text) { return isMadeOf(text, true, "+-., \t\r\n"); }
bool isTransform(Text text) { return isMadeOf(text, true, "+-., ()"); }
bool isAnchor(Text text) { return text.starts_with('#') && isMadeOf(text.substr(1), true, "-_"); }
bool isColor(Text text) { return isAnchor(text) || isWords(text); }

bool isLink(Text text) {
  // For "url(#a)", with 7 characters, this checks the 2 from index 4, "#a". Both ends have matched
  // by then, so the size is at least 5 and the subtraction can't wrap around.
  return text.starts_with("url(") && text.ends_with(')') &&
         isAnchor(text.substr(4, text.size() - 5));
}

bool isPaint(Text text) { return isColor(text) || isLink(text); }

bool isShape(Text element) {
  static const std::set<Text> shapes{"path", "rect", "circle", "ellipse"};
  return shapes.contains(element);
}

using Form = bool (*)(Text);

std::map<Text, Form> forms() {
  const std::pair<Form, std::vector<Text>> rows[] = {
      {isNumbers,
       {"x",
        "y",
        "x1",
        "y1",
        "x2",
        "y2",
        "cx",
        "cy",
        "r",
        "rx",
        "ry",
        "width",
        "height",
        "viewBox",
        "offset",
        "opacity",
        "fill-opacity",
        "stop-opacity",
        "stroke-opacity",
        "stroke-width",
        "version"}},
      {isWords,
       {"id", "gradientUnits", "stroke-linecap", "stroke-linejoin", "display", "visibility"}},
      {isOutline, {"d"}},
      {isTransform, {"transform"}},
      {isColor, {"stop-color"}},
      {isPaint, {"fill", "stroke"}}};
  std::map<Text, Form> all;
  for (const auto& [form, names] : rows)
    for (Text name : names) all.emplace(name, form);
  return all;
}

}  // namespace

void svg::checkForeign(const pugi::xml_node& element) {
  static const std::set<Text> elements{
      "svg",    "g",       "defs",           "path",           "rect",
      "circle", "ellipse", "linearGradient", "radialGradient", "stop"};
  static const std::map<Text, Form> attributes = forms();
  const Text kind = element.name();
  if (!elements.contains(kind)) refuse("<" + std::string(kind) + "> has no place in it");
  // The parent of the outermost element is the document, which has no parent itself.
  if (kind == "svg" && element.parent().parent()) refuse("<svg> inside it");
  for (const pugi::xml_attribute& attribute : element.attributes()) {
    const Text name = attribute.name();
    // This comes before the exemption below, so "data-" attributes are limited too.
    if (std::strlen(attribute.value()) > Budget::clipAttribute)
      refuse("its " + std::string(name) + " is too long");
    if (name.starts_with("data-") || name == "xmlns") continue;  // nothing is drawn by these
    // Names without a row in forms(), such as "style" or "href", are refused whatever their value.
    const auto form = attributes.find(name);
    if (form == attributes.end() || !form->second(attribute.value()))
      refuse("this " + std::string(name) + " has no place in it");
    // A group that shines through is drawn on a picture of its own, and may hold others.
    if (name == "opacity" && !isShape(kind)) refuse("only a shape has an opacity");
  }
}
