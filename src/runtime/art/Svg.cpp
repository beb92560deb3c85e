#include "runtime/art/Svg.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <numbers>
#include <sstream>
#include <stdexcept>

#include "runtime/art/UntrustedSvg.h"
#include "runtime/core/Budget.h"
#include "runtime/core/Numbers.h"
#include "runtime/core/Text.h"

using svg::refuse;

namespace {

constexpr int maxDepth = 40;

constexpr std::array allowedElements{
    "svg",   "g",        "defs",    "path", "rect",   "circle",         "ellipse",
    "line",  "polyline", "polygon", "text", "tspan",  "linearGradient", "radialGradient",
    "stop",  "clipPath", "mask",    "use",  "filter", "marker",         "symbol",
    "image", "pattern"};
constexpr std::array droppedElements{"title", "desc", "metadata"};

constexpr std::array shapes{"path", "rect", "circle", "ellipse", "line", "polyline", "polygon"};

// Attributes that are applied to the display object instead of its picture.
constexpr std::array placement{"transform", "opacity", "visibility", "display"};

template <std::size_t N>
bool contains(const std::array<const char*, N>& names, std::string_view name) {
  return std::find(names.begin(), names.end(), name) != names.end();
}

bool isReference(std::string_view attribute) {
  return attribute == "href" || attribute == "xlink:href";
}

// Returns the ids in all links of an attribute such as fill="url(#glow)".
std::vector<std::string> linkedIds(std::string_view value) {
  std::vector<std::string> ids;
  for (auto link = value.find("url("); link != value.npos; link = value.find("url(", link + 1)) {
    // refuseLinks() has made sure that '#' is the first character of the link, perhaps in quotes.
    const auto hash = value.find('#', link);
    const auto end = value.find_first_of("\"') ", hash);
    if (end != value.npos) ids.emplace_back(value.substr(hash + 1, end - hash - 1));
  }
  return ids;
}

// Returns the ids that the element's attributes refer to.
std::vector<std::string> referencesOf(const pugi::xml_node& element) {
  std::vector<std::string> ids;
  for (const pugi::xml_attribute& attribute : element.attributes()) {
    const std::string_view value = attribute.value();
    if (!isReference(attribute.name()))
      std::ranges::move(linkedIds(value), std::back_inserter(ids));
    else if (value.starts_with('#'))
      ids.emplace_back(value.substr(1));
  }
  return ids;
}

std::vector<double> numbersIn(std::string_view text) {
  std::vector<double> found;
  for (const std::string_view word : svg::pieces(text, " \t\r\n,")) {
    found.push_back(toNumber(word));
    if (!std::isfinite(found.back())) refuse("\"" + std::string(word) + "\" isn't a number");
  }
  return found;
}

// Converts the properties of the style attribute into attributes of their own.
void expandStyle(pugi::xml_node element) {
  const pugi::xml_attribute style = element.attribute("style");
  if (!style) return;

  for (const std::string_view property : svg::pieces(style.value(), ";")) {
    const auto colon = property.find(':');
    if (colon == property.npos) continue;
    const std::string name(trimmed(property.substr(0, colon)));
    const std::string value(trimmed(property.substr(colon + 1)));
    // Ignore an editor's own properties, which aren't valid attribute names.
    if (name.starts_with('-')) continue;
    element.remove_attribute(name.c_str());
    element.append_attribute(name.c_str()).set_value(value.c_str());
  }
  element.remove_attribute("style");
}

// True if a text that begins with "url(" continues with the id of an element, as in "url(#glow)".
bool isLinkToId(std::string_view text) {
  const auto target = text.find_first_not_of("\"' ", std::strlen("url("));
  return target != text.npos && text[target] == '#';
}

// True if each link in an attribute leads to an element of the same document.
bool linksStayInside(std::string_view value) {
  const std::string lower = lowerCase(value);
  for (auto link = lower.find("url("); link != lower.npos; link = lower.find("url(", link + 1)) {
    const std::string_view text = value.substr(link);
    // linkedIds() finds only "url(" in lower case, so don't accept other spellings.
    const bool isLowerCase = text.starts_with("url(");
    if (!isLowerCase || !isLinkToId(text)) return false;
  }
  return true;
}

// Throws if the attribute refers to another file. Only images may do that.
void refuseLinks(const pugi::xml_node& element, const pugi::xml_attribute& attribute) {
  const std::string_view value = attribute.value();
  const bool isImage = std::string_view(element.name()) == "image";

  // The whole attribute can be a link, such as href="#glow".
  const bool isLink = isReference(attribute.name()) && !value.empty();
  const bool leadsToFile = isLink && !value.starts_with('#');
  if (leadsToFile && !isImage) refuse("it refers to another file");

  // Any attribute can contain links such as url(#glow).
  if (!linksStayInside(value)) refuse("it refers to another file");

  // A backslash could hide a link, as in "u\72l(…)".
  if (value.find('\\') != value.npos) refuse("an attribute contains a backslash");
}

bool isText(const pugi::xml_node& node) {
  return node.type() == pugi::node_pcdata || node.type() == pugi::node_cdata;
}

// True for nodes that aren't drawn, such as comments, descriptions and the data of an editor.
bool isSuperfluous(const pugi::xml_node& node) {
  const std::string_view name = node.name();
  const bool isFromEditor = name.find(':') != name.npos;
  return node.type() != pugi::node_element || isFromEditor || contains(droppedElements, name);
}

void refuseUnknownElement(std::string_view name) {
  const bool isFilterPrimitive = name.starts_with("fe");
  const bool isAllowed = isFilterPrimitive || contains(allowedElements, name);
  if (!isAllowed) refuse("<" + std::string(name) + "> isn't allowed");
}

}  // namespace

Svg::Svg(std::string_view text, Source source) : source_(source) {
  if (source == Source::untrusted && text.size() > Budget::clipText) refuse("the text is too long");

  const auto result = document_.load_buffer(
      text.data(), text.size(), pugi::parse_default | pugi::parse_ws_pcdata | pugi::parse_doctype);
  if (!result) refuse(std::string("invalid XML: ") + result.description());
  for (const pugi::xml_node& node : document_) {
    const bool definesEntities =
        node.type() == pugi::node_doctype && std::string_view(node.value()).find('[') != text.npos;
    if (definesEntities) refuse("entities aren't allowed");
  }

  root_ = document_.document_element();
  if (std::string_view(root_.name()) != "svg") refuse("the root element isn't <svg>");
  clean(root_);
}

// Checks an element and everything inside it, and removes what isn't drawn.
void Svg::clean(pugi::xml_node element, int depth) {
  if (depth > maxDepth) refuse("nested too deeply");
  cleanAttributes(element);
  if (source_ == Source::untrusted) {
    ++elements_;
    if (elements_ > Budget::clipElements) refuse("too many elements");
    svg::cleanUntrusted(element);
  }

  for (pugi::xml_node child = element.first_child(), next; child; child = next) {
    next = child.next_sibling();  // read it first, because the child may be removed
    if (isText(child)) continue;
    if (isSuperfluous(child)) {
      element.remove_child(child);
      continue;
    }
    refuseUnknownElement(child.name());
    clean(child, depth + 1);
  }
}

void Svg::cleanAttributes(pugi::xml_node element) {
  expandStyle(element);
  for (pugi::xml_attribute at = element.first_attribute(), next; at; at = next) {
    next = at.next_attribute();  // read it first, because the attribute may be removed
    const std::string_view name = at.name();
    const bool isFromEditor = name.find(':') != name.npos && name != "xlink:href";
    if (isFromEditor) {
      element.remove_attribute(at);
      continue;
    }
    refuseLinks(element, at);
  }
  addId(element);
}

// Remembers the element's id, so that references to it can be found.
void Svg::addId(const pugi::xml_node& element) {
  const std::string id = element.attribute("id").value();
  if (id.empty()) return;
  const bool isNew = ids_.emplace(id, element).second;
  if (!isNew) refuse("two elements have the id \"" + id + "\"");
}

// Adds all elements that the element or its descendants refer to, directly or indirectly.
void Svg::addReferences(const pugi::xml_node& element, std::vector<pugi::xml_node>& found) const {
  for (const std::string& id : referencesOf(element)) {
    const auto target = ids_.find(id);
    if (target == ids_.end()) refuse("nothing has the id \"" + id + "\"");
    if (std::find(found.begin(), found.end(), target->second) != found.end()) continue;
    found.push_back(target->second);
    addReferences(target->second, found);
  }
  for (const pugi::xml_node& child : element.children()) {
    if (child.type() == pugi::node_element) addReferences(child, found);
  }
}

static bool isStroked(const pugi::xml_node& shape) {
  const std::string_view stroke = svg::inherited(shape, "stroke");
  return !stroke.empty() && stroke != "none";
}

static bool isFilled(const pugi::xml_node& shape) {
  return svg::inherited(shape, "fill") != "none";
}

// Returns the attribute that can replace the opacity of a shape, or null. If a shape has only a
// fill or only a stroke, fill-opacity or stroke-opacity looks the same and is much faster to draw.
// The shape doesn't have this attribute yet.
static const char* opacityOfPaint(const pugi::xml_node& shape) {
  const bool stroked = isStroked(shape);
  if (stroked && isFilled(shape)) return nullptr;

  const char* attribute = stroked ? "stroke-opacity" : "fill-opacity";
  const bool isTaken = !svg::inherited(shape, attribute).empty();
  return isTaken ? nullptr : attribute;
}

static bool hasFilterOrMarkers(const pugi::xml_node& shape) {
  for (const char* addition : {"filter", "marker-start", "marker-mid", "marker-end"}) {
    if (shape.attribute(addition)) return true;
  }
  return false;
}

// Replaces the opacity of a shape with the opacity of its fill or stroke, if that looks the same.
static void replaceOpacity(const pugi::xml_node& shape) {
  pugi::xml_attribute opacity = shape.attribute("opacity");
  // The opacity also applies to filters and markers, but that of a fill or stroke doesn't.
  if (!opacity || hasFilterOrMarkers(shape)) return;
  if (const char* replacement = opacityOfPaint(shape)) opacity.set_name(replacement);
}

// Replaces the opacity of all shapes where possible, because each one needs a layer of its own.
static void avoidLayers(const pugi::xml_node& element) {
  if (contains(shapes, element.name())) replaceOpacity(element);
  if (std::string_view(element.name()) == "g") {
    for (const pugi::xml_node& child : element.children()) avoidLayers(child);
  }
}

// Returns the element's ancestors, beginning with the root.
static std::vector<pugi::xml_node> ancestorsOf(const pugi::xml_node& element) {
  std::vector<pugi::xml_node> ancestors;
  for (pugi::xml_node at = element.parent(); at.type() == pugi::node_element; at = at.parent())
    ancestors.push_back(at);
  std::reverse(ancestors.begin(), ancestors.end());
  return ancestors;
}

static bool isInside(const pugi::xml_node& element, const pugi::xml_node& container) {
  for (pugi::xml_node at = element.parent(); at; at = at.parent()) {
    if (at == container) return true;
  }
  return false;
}

static void copyAttributes(const pugi::xml_node& from, pugi::xml_node to) {
  for (const pugi::xml_attribute& attribute : from.attributes()) to.append_copy(attribute);
}

static void removePlacement(pugi::xml_node element) {
  for (const char* attribute : placement) element.remove_attribute(attribute);
}

// Adds a copy of an element to `target`. Puts it into groups with the attributes of its ancestors,
// because it inherits their styles. The copy uses the coordinate system of the element
// `coordinates`, so the placement of that element and its ancestors is left out.
static void copyWithStyles(const pugi::xml_node& element, const pugi::xml_node& coordinates,
                           pugi::xml_node target) {
  for (const pugi::xml_node& ancestor : ancestorsOf(element)) {
    target = target.append_child("g");
    copyAttributes(ancestor, target);
    if (!isInside(ancestor, coordinates)) removePlacement(target);
  }

  pugi::xml_node copy = target.append_copy(element);
  if (!isInside(element, coordinates)) removePlacement(copy);
  avoidLayers(copy);
}

// Adds a group in which `origin` becomes the point (0, 0).
static pugi::xml_node addGroupAround(Point origin, pugi::xml_node parent) {
  const std::string move = "translate(" + decimal(-origin.x) + " " + decimal(-origin.y) + ")";
  pugi::xml_node group = parent.append_child("g");
  group.append_attribute("transform") = move.c_str();
  return group;
}

static std::string textOf(const pugi::xml_document& document) {
  std::ostringstream text;
  document.print(text, "", pugi::format_raw | pugi::format_no_declaration);
  return text.str();
}

std::string Svg::cutOut(const std::vector<pugi::xml_node>& elements,
                        const pugi::xml_node& coordinates, Point origin) const {
  pugi::xml_document cut;
  pugi::xml_node root = cut.append_child("svg");
  root.append_attribute("xmlns") = "http://www.w3.org/2000/svg";
  root.append_attribute("xmlns:xlink") = "http://www.w3.org/1999/xlink";
  pugi::xml_node definitions = root.append_child("defs");

  const bool isMoved = origin != Point{};
  const pugi::xml_node drawn = isMoved ? addGroupAround(origin, root) : root;
  for (const pugi::xml_node& element : elements) copyWithStyles(element, coordinates, drawn);

  std::vector<pugi::xml_node> references;
  addReferences(drawn, references);
  for (const pugi::xml_node& reference : references) definitions.append_copy(reference);
  return textOf(cut);
}

namespace svg {

void refuse(const std::string& what) { throw std::runtime_error(what); }

std::vector<std::string_view> pieces(std::string_view text, std::string_view between) {
  std::vector<std::string_view> found;
  std::size_t begin = text.find_first_not_of(between);
  while (begin != text.npos) {
    const std::size_t end = std::min(text.find_first_of(between, begin), text.size());
    found.push_back(text.substr(begin, end - begin));
    begin = text.find_first_not_of(between, end);
  }
  return found;
}

// True if an editor has generated the id, such as path12, path12-4 or layer1. It needn't match the
// kind of element, because editors keep the id when they convert a shape.
static bool isGenerated(std::string_view id) {
  constexpr std::string_view numberCharacters = "0123456789-";
  const std::string_view word = id.substr(0, id.find_first_of(numberCharacters));
  const std::string_view number = id.substr(word.size());
  const bool isElement = contains(allowedElements, word) || word == "layer";
  const bool isNumber =
      !number.empty() && number.find_first_not_of(numberCharacters) == number.npos;
  return isElement && isNumber;
}

std::string_view nameOf(const pugi::xml_node& element) {
  if (const pugi::xml_attribute name = element.attribute("data-name")) return name.value();
  const std::string_view id = element.attribute("id").value();
  return isGenerated(id) ? std::string_view() : id;
}

double number(const pugi::xml_node& element, const char* attribute, double fallback) {
  const pugi::xml_attribute found = element.attribute(attribute);
  if (!found) return fallback;

  std::string_view text = found.value();
  if (text.ends_with("px")) text.remove_suffix(2);
  const double value = toNumber(text);

  constexpr double largest = 1e6;
  const bool isValid = !text.empty() && std::fabs(value) <= largest;  // false for NaN
  if (!isValid) refuse(std::string(attribute) + "=\"" + found.value() + "\" isn't a valid number");
  return value;
}

std::vector<double> numbers(const pugi::xml_node& element, const char* attribute,
                            std::size_t wanted) {
  std::vector<double> found = numbersIn(element.attribute(attribute).value());
  if (found.size() != wanted)
    refuse(std::string(attribute) + " needs " + std::to_string(wanted) + " numbers");
  return found;
}

// Returns the matrix of a transformation such as "rotate(45)".
static Matrix transformation(std::string_view name, std::vector<double> numbers) {
  const std::size_t given = numbers.size();
  numbers.resize(6);  // missing numbers are 0
  const std::vector<double>& n = numbers;
  if (name == "translate" && (given == 1 || given == 2)) return Matrix::translation(n[0], n[1]);
  if (name == "scale" && given == 1) return Matrix::scaling(n[0], n[0]);
  if (name == "scale" && given == 2) return Matrix::scaling(n[0], n[1]);
  if (name == "rotate" && (given == 1 || given == 3)) {
    // The second and third number are the centre of the rotation.
    return Matrix::translation(-n[1], -n[2])
        .then(Matrix::rotation(n[0] * std::numbers::pi / 180))
        .then(Matrix::translation(n[1], n[2]));
  }
  if (name == "matrix" && given == 6) return {n[0], n[1], n[2], n[3], n[4], n[5]};
  refuse("the transform \"" + std::string(name) + "\" isn't supported");
}

Matrix transform(const pugi::xml_node& element) {
  Matrix all;
  std::string_view rest = trimmed(element.attribute("transform").value());
  while (!rest.empty()) {
    const auto open = rest.find('('), close = rest.find(')');
    if (open == rest.npos || close == rest.npos || close < open) refuse("a transform is invalid");
    const std::string_view name = trimmed(rest.substr(0, open));
    const std::string_view numbers = rest.substr(open + 1, close - open - 1);
    // The last transformation in the text is applied first.
    all = transformation(name, numbersIn(numbers)).then(all);

    rest.remove_prefix(close + 1);
    if (rest.starts_with(',')) rest.remove_prefix(1);
    rest = trimmed(rest);
  }
  return all;
}

std::string_view inherited(pugi::xml_node element, const char* attribute) {
  while (element && !element.attribute(attribute)) element = element.parent();
  return element.attribute(attribute).value();
}

Color color(std::string_view text) {
  text = trimmed(text);
  if (text == "white") return 0xFFFFFF;
  if (text == "black") return 0;

  const bool isShort = text.size() == 4;  // "#RGB"
  const bool isHex = text.starts_with('#') && (isShort || text.size() == 7) &&
                     text.find_first_not_of("0123456789abcdefABCDEF", 1) == text.npos;
  if (!isHex) refuse("\"" + std::string(text) + "\" isn't a valid colour for a text");

  std::string digits;
  for (const char digit : text.substr(1)) {
    const int times = isShort ? 2 : 1;  // "#FC0" means "#FFCC00"
    digits.append(times, digit);
  }
  return static_cast<Color>(std::stoul(digits, nullptr, 16));
}

}  // namespace svg
