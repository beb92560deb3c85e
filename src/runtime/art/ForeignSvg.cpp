#include "runtime/art/ForeignSvg.h"

#include <algorithm>
#include <map>
#include <set>
#include <string_view>
#include <vector>

#include "runtime/art/Svg.h"

namespace {

using Text = std::string_view;

// Of letters and digits, as far as wanted, and these.
bool isMadeOf(Text text, bool letters, Text others) {
  return std::ranges::all_of(text, [&](unsigned char c) {
    return (letters ? std::isalnum(c) : std::isdigit(c)) || others.find(char(c)) != others.npos;
  });
}

bool isNumbers(Text text) { return isMadeOf(text, false, "+-.e%, "); }
bool isWords(Text text) { return isMadeOf(text, true, "-_:. ") && text != "inherit"; }
bool isOutline(Text text) { return isMadeOf(text, true, "+-., \t\r\n"); }
bool isTransform(Text text) { return isMadeOf(text, true, "+-., ()"); }
bool isAnchor(Text text) { return text.starts_with('#') && isMadeOf(text.substr(1), true, "-_"); }
bool isColor(Text text) { return isAnchor(text) || isWords(text); }

bool isLink(Text text) {
  return text.starts_with("url(") && text.ends_with(')') &&
         isAnchor(text.substr(4, text.size() - 5));
}

bool isPaint(Text text) { return isColor(text) || isLink(text); }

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
        "stdDeviation",
        "font-size"}},
      {isWords,
       {"id", "gradientUnits", "stroke-linecap", "stroke-linejoin", "display", "visibility",
        "font-family", "font-weight", "text-anchor"}},
      {isOutline, {"d"}},
      {isTransform, {"transform"}},
      {isAnchor, {"href", "xlink:href"}},
      {isColor, {"stop-color"}},
      {isPaint, {"fill", "stroke"}},
      {isLink, {"clip-path", "mask", "filter"}}};
  std::map<Text, Form> all;
  for (const auto& [form, names] : rows)
    for (Text name : names) all.emplace(name, form);
  return all;
}

}  // namespace

void svg::checkForeign(const pugi::xml_node& element) {
  static const std::set<Text> elements{"svg",
                                       "g",
                                       "defs",
                                       "use",
                                       "path",
                                       "rect",
                                       "circle",
                                       "ellipse",
                                       "linearGradient",
                                       "radialGradient",
                                       "stop",
                                       "text",
                                       "clipPath",
                                       "mask",
                                       "filter",
                                       "feGaussianBlur"};
  static const std::map<Text, Form> attributes = forms();
  if (!elements.contains(element.name()))
    refuse("<" + std::string(element.name()) + "> has no place in it");
  for (const pugi::xml_attribute& attribute : element.attributes()) {
    const Text name = attribute.name();
    if (name.starts_with("data-") || name == "xmlns") continue;  // nothing is drawn by these
    const auto form = attributes.find(name);
    if (form == attributes.end() || !form->second(attribute.value()))
      refuse("this " + std::string(name) + " has no place in it");
  }
}
