#include "runtime/art/UntrustedSvg.h"

#include <algorithm>
#include <map>
#include <set>
#include <string_view>
#include <vector>

#include "runtime/art/Svg.h"
#include "runtime/core/Budget.h"

// The tables here are never destroyed, because a thread may still be reading a clip while the game
// exits.
namespace {

using Text = std::string_view;

// True if the text consists only of digits and the characters in `others`.
bool isDigitsAnd(Text others, Text text) {
  return std::ranges::all_of(text, [&](unsigned char c) {
    return std::isdigit(c) || others.find(char(c)) != others.npos;
  });
}

// True if the text consists only of letters, digits and the characters in `others`.
bool isLettersDigitsAnd(Text others, Text text) {
  return std::ranges::all_of(text, [&](unsigned char c) {
    return std::isalnum(c) || others.find(char(c)) != others.npos;
  });
}

// Allows only characters that numbers consist of, including those of the units "px", "mm", "pt",
// "cm" and "in", and "e" for exponents.
bool isNumbers(Text text) { return isDigitsAnd("+-.e%, pxmtcin", text); }

bool isWords(Text text) {
  // svg::inherited() doesn't understand "inherit".
  return isLettersDigitsAnd("-_:. ", text) && text != "inherit";
}

bool isOutline(Text text) { return isLettersDigitsAnd("+-., \t\r\n", text); }
bool isTransform(Text text) { return isLettersDigitsAnd("+-., ()", text); }
bool isAnchor(Text text) {
  return text.starts_with('#') && isLettersDigitsAnd("-_", text.substr(1));
}

bool isColor(Text text) {
  const bool isRgb = text.starts_with("rgb(") && isDigitsAnd(".%, )", text.substr(4));
  return isRgb || isAnchor(text) || isWords(text);
}

bool isLink(Text text) {
  return text.starts_with("url(") && text.ends_with(')') &&
         isAnchor(text.substr(4, text.size() - 5));
}

bool isPaint(Text text) { return isColor(text) || isLink(text); }

// True for the values that switch off a filter, a mask, a marker or a blend mode.
bool isOff(Text text) { return text == "none" || text == "normal"; }

bool isShape(Text element) {
  static const auto& shapes =
      *new std::set<Text>{"path", "rect", "circle", "ellipse", "line", "polyline", "polygon"};
  return shapes.contains(element);
}

// Returns whether an attribute may have this value.
using Check = bool (*)(Text value);

// Returns the check for the values of each allowed attribute.
std::map<Text, Check> checksOfAttributes() {
  const std::pair<Check, std::vector<Text>> rows[] = {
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
        "fx",
        "fy",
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
        "stroke-miterlimit",
        "version"}},
      {isWords,
       {"id", "gradientUnits", "spreadMethod", "fill-rule", "paint-order", "stroke-linecap",
        "stroke-linejoin", "display", "visibility"}},
      {isOutline, {"d", "points"}},
      {isTransform, {"transform", "gradientTransform"}},
      {isAnchor, {"href", "xlink:href"}},
      {isOff,
       {"clip-path", "filter", "marker", "marker-end", "marker-mid", "marker-start", "mask",
        "mix-blend-mode"}},
      {isColor, {"color", "stop-color"}},
      {isPaint, {"fill", "stroke"}}};

  std::map<Text, Check> checks;
  for (const auto& [check, names] : rows) {
    for (const Text name : names) checks.emplace(name, check);
  }
  return checks;
}

}  // namespace

static void refuseUnknownElement(const pugi::xml_node& element) {
  static const auto& others =
      *new std::set<Text>{"svg", "g", "defs", "linearGradient", "radialGradient", "stop"};
  const Text kind = element.name();
  const bool isAllowed = isShape(kind) || others.contains(kind);
  if (!isAllowed) svg::refuse("<" + std::string(kind) + "> isn't allowed");

  const bool isNested = element.parent().parent();  // the parent of the root is the document
  if (kind == "svg" && isNested) svg::refuse("a nested <svg> isn't allowed");
}

// Throws if the attribute's value isn't allowed. Removes the attribute if its name is unknown,
// because drawing programs write many attributes that don't affect shapes.
static void cleanAttribute(pugi::xml_node element, const pugi::xml_attribute& attribute) {
  const Text name = attribute.name(), value = attribute.value();
  if (value.size() > Budget::clipAttribute)
    svg::refuse("the attribute " + std::string(name) + " is too long");
  const bool affectsDrawing = !name.starts_with("data-") && name != "xmlns";
  if (!affectsDrawing) return;

  static const auto& checks = *new std::map<Text, Check>(checksOfAttributes());
  const auto check = checks.find(name);
  if (check == checks.end()) {
    element.remove_attribute(attribute);
    return;
  }
  const bool isValid = check->second(value);
  if (!isValid)
    svg::refuse("this " + std::string(name) +
                " isn't allowed: " + std::string(value.substr(0, 80)));
}

// Transparent groups could be nested, and each one needs a layer of its own.
static void refuseTransparentGroup(const pugi::xml_node& element) {
  if (isShape(element.name())) return;
  const bool isTransparent = svg::number(element, "opacity", 1) != 1;
  if (isTransparent) svg::refuse("only shapes can have an opacity");
}

void svg::cleanUntrusted(pugi::xml_node element) {
  refuseUnknownElement(element);
  for (pugi::xml_attribute at = element.first_attribute(), next; at; at = next) {
    next = at.next_attribute();  // read it first, because the attribute may be removed
    cleanAttribute(element, at);
  }
  refuseTransparentGroup(element);
}
