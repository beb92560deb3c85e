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

constexpr std::array allowed{
    "svg",   "g",        "defs",    "path", "rect",   "circle",         "ellipse",
    "line",  "polyline", "polygon", "text", "tspan",  "linearGradient", "radialGradient",
    "stop",  "clipPath", "mask",    "use",  "filter", "marker",         "symbol",
    "image", "pattern"};
constexpr std::array dropped{"title", "desc", "metadata"};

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

// Calls a function for each id that the element's attributes refer to.
template <class F>
void eachReference(const pugi::xml_node& element, F&& call) {
  for (const pugi::xml_attribute& attribute : element.attributes()) {
    const std::string_view value = attribute.value();
    if (isReference(attribute.name())) {
      if (value.starts_with('#')) call(std::string(value.substr(1)));
      continue;
    }
    for (std::size_t at = value.find("url("); at != value.npos; at = value.find("url(", at + 1)) {
      const auto id = value.find('#', at);
      const auto end = value.find_first_of("\"') ", id);
      if (end != value.npos) call(std::string(value.substr(id + 1, end - id - 1)));
    }
  }
}

std::vector<double> numbersIn(std::string_view text) {
  std::vector<double> found;
  for (const std::string_view word : svg::pieces(text, " \t\r\n,")) {
    found.push_back(toNumber(word));
    if (!std::isfinite(found.back())) refuse("\"" + std::string(word) + "\" isn't a number");
  }
  return found;
}

}  // namespace

Svg::Svg(std::string_view text, Source source) : source_(source) {
  if (source == Source::untrusted && text.size() > Budget::clipText) refuse("the text is too long");
  const auto result = document_.load_buffer(
      text.data(), text.size(), pugi::parse_default | pugi::parse_ws_pcdata | pugi::parse_doctype);
  if (!result) refuse(std::string("invalid XML: ") + result.description());
  for (const pugi::xml_node& node : document_) {
    if (node.type() == pugi::node_doctype && std::string_view(node.value()).find('[') != text.npos)
      refuse("entities aren't allowed");
  }
  root_ = document_.document_element();
  if (std::string_view(root_.name()) != "svg") refuse("the root element isn't <svg>");
  clean(root_, 0);
}

void Svg::clean(const pugi::xml_node& element, int depth) {
  if (depth > maxDepth) refuse("nested too deeply");
  cleanAttributes(element);
  if (source_ == Source::untrusted) {
    if (++elements_ > Budget::clipElements) refuse("too many elements");
    svg::checkUntrusted(element);
  }
  for (pugi::xml_node child = element.first_child(), next; child; child = next) {
    next = child.next_sibling();
    const std::string_view name = child.name();
    if (child.type() == pugi::node_pcdata || child.type() == pugi::node_cdata) continue;
    if (child.type() != pugi::node_element || name.find(':') != name.npos ||
        contains(dropped, name)) {
      pugi::xml_node(element).remove_child(child);
      continue;
    }
    if (!contains(allowed, name) && !name.starts_with("fe"))  // filter primitives
      refuse("<" + std::string(name) + "> isn't allowed");
    clean(child, depth + 1);
  }
}

void Svg::cleanAttributes(pugi::xml_node element) {
  if (const pugi::xml_attribute style = element.attribute("style")) {
    for (const std::string_view property : svg::pieces(style.value(), ";")) {
      const auto colon = property.find(':');
      if (colon == property.npos) continue;
      const std::string name(trimmed(property.substr(0, colon)));
      // Ignore an editor's own properties, which aren't valid attribute names.
      if (name.starts_with('-')) continue;
      element.remove_attribute(name.c_str());
      element.append_attribute(name.c_str())
          .set_value(std::string(trimmed(property.substr(colon + 1))).c_str());
    }
    element.remove_attribute("style");
  }
  for (pugi::xml_attribute at = element.first_attribute(), next; at; at = next) {
    next = at.next_attribute();
    const std::string_view name = at.name();
    const std::string value = lowerCase(at.value());
    if (name.find(':') != name.npos && name != "xlink:href") {
      element.remove_attribute(at);
      continue;
    }
    const bool image = std::string_view(element.name()) == "image";
    const bool elsewhere = !value.empty() && !value.starts_with('#');
    if (isReference(name) && elsewhere && !image) refuse("it refers to another file");
    for (auto url = value.find("url("); url != value.npos; url = value.find("url(", url + 1)) {
      const auto target = value.find_first_not_of("\"' ", url + 4);
      const bool inside = target != value.npos && value[target] == '#';
      // eachReference() finds only "url(" in lower case, so reject other spellings.
      if (!inside || std::strncmp(at.value() + url, "url(", 4) != 0)
        refuse("it refers to another file");
    }
    if (value.find('\\') != value.npos) refuse("an attribute contains a backslash");
    if (name == "stroke-dasharray" && source_ == Source::untrusted) element.remove_attribute(at);
  }
  if (const std::string id = element.attribute("id").value(); !id.empty()) {
    if (!ids_.emplace(id, element).second) refuse("two elements have the id \"" + id + "\"");
  }
}

void Svg::addReferences(const pugi::xml_node& element, std::vector<pugi::xml_node>& found) const {
  eachReference(element, [&](const std::string& id) {
    const auto target = ids_.find(id);
    if (target == ids_.end()) refuse("nothing has the id \"" + id + "\"");
    if (std::find(found.begin(), found.end(), target->second) != found.end()) return;
    found.push_back(target->second);
    addReferences(target->second, found);
  });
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
static const char* opacityOfPaint(const pugi::xml_node& shape) {
  const bool stroked = isStroked(shape);
  const char* own = stroked ? "stroke-opacity" : "fill-opacity";
  return (stroked && isFilled(shape)) || !svg::inherited(shape, own).empty() ? nullptr : own;
}

static void avoidLayers(pugi::xml_node element) {
  if (std::string_view(element.name()) == "g")
    for (const pugi::xml_node& child : element.children()) avoidLayers(child);
  pugi::xml_attribute opacity = element.attribute("opacity");
  if (!opacity || !contains(shapes, element.name())) return;
  for (const char* addition : {"filter", "marker-start", "marker-mid", "marker-end"})
    if (element.attribute(addition)) return;
  if (const char* own = opacityOfPaint(element)) opacity.set_name(own);
}

std::string Svg::cutOut(const std::vector<pugi::xml_node>& elements,
                        const pugi::xml_node& coordinates, Point origin) const {
  pugi::xml_document cut;
  pugi::xml_node top = cut.append_child("svg");
  top.append_attribute("xmlns") = "http://www.w3.org/2000/svg";
  top.append_attribute("xmlns:xlink") = "http://www.w3.org/1999/xlink";
  pugi::xml_node defs = top.append_child("defs");
  std::vector<pugi::xml_node> references;
  if (origin != Point{}) {
    top = top.append_child("g");
    top.append_attribute("transform") =
        ("translate(" + decimal(-origin.x) + " " + decimal(-origin.y) + ")").c_str();
  }
  for (const pugi::xml_node& element : elements) {
    std::vector<pugi::xml_node> around;
    for (pugi::xml_node at = element.parent(); at != document_; at = at.parent())
      around.push_back(at);
    pugi::xml_node place = top;
    bool outside = true;  // true for `coordinates` and its ancestors
    for (auto at = around.rbegin(); at != around.rend(); ++at) {
      place = place.append_child("g");
      for (const pugi::xml_attribute& attribute : at->attributes()) {
        if (!outside || !contains(placement, attribute.name())) place.append_copy(attribute);
      }
      addReferences(place, references);
      if (*at == coordinates) outside = false;
    }
    pugi::xml_node copy = place.append_copy(element);
    if (outside) {
      for (const char* attribute : placement) copy.remove_attribute(attribute);
    }
    avoidLayers(copy);
    addReferences(copy, references);
  }
  for (const pugi::xml_node& reference : references) defs.append_copy(reference);
  std::ostringstream text;
  cut.print(text, "", pugi::format_raw | pugi::format_no_declaration);
  return text.str();
}

namespace svg {

void refuse(const std::string& what) { throw std::runtime_error(what); }

std::vector<std::string_view> pieces(std::string_view text, std::string_view between) {
  std::vector<std::string_view> found;
  for (std::size_t from = 0; (from = text.find_first_not_of(between, from)) != text.npos;) {
    const auto end = std::min(text.find_first_of(between, from), text.size());
    found.push_back(text.substr(from, end - from));
    from = end;
  }
  return found;
}

std::string_view nameOf(const pugi::xml_node& element) {
  if (const pugi::xml_attribute name = element.attribute("data-name")) return name.value();
  const std::string_view id = element.attribute("id").value();
  // A generated id needn't match the kind of element, because editors keep the id when they convert
  // a shape.
  const std::string_view kind = id.substr(0, id.find_first_of("0123456789-"));
  const bool automatic = kind.size() < id.size() && (contains(allowed, kind) || kind == "layer") &&
                         id.find_first_not_of("0123456789-", kind.size()) == id.npos;
  return automatic ? std::string_view() : id;
}

double number(const pugi::xml_node& element, const char* attribute, double fallback) {
  const pugi::xml_attribute found = element.attribute(attribute);
  if (!found) return fallback;
  std::string_view text = found.value();
  if (text.ends_with("px")) text.remove_suffix(2);
  const double value = toNumber(text);
  if (text.empty() || !(std::fabs(value) <= 1e6))
    refuse(std::string(attribute) + "=\"" + found.value() + "\" isn't a valid number");
  return value;
}

std::vector<double> numbers(const pugi::xml_node& element, const char* attribute,
                            std::size_t wanted) {
  std::vector<double> found = numbersIn(element.attribute(attribute).value());
  if (found.size() != wanted)
    refuse(std::string(attribute) + " needs " + std::to_string(wanted) + " numbers");
  return found;
}

Matrix transform(const pugi::xml_node& element) {
  Matrix all;
  std::string_view rest = element.attribute("transform").value();
  while (!(rest = trimmed(rest)).empty()) {
    const auto open = rest.find('('), close = rest.find(')');
    if (open == rest.npos || close == rest.npos || close < open) refuse("a transform is invalid");
    const std::string_view name = trimmed(rest.substr(0, open));
    std::vector<double> n = numbersIn(rest.substr(open + 1, close - open - 1));
    const std::size_t given = n.size();
    n.resize(6);
    Matrix step;
    if (name == "translate" && (given == 1 || given == 2)) {
      step = Matrix::translation(n[0], n[1]);
    } else if (name == "scale" && (given == 1 || given == 2)) {
      step = Matrix::scaling(n[0], given == 2 ? n[1] : n[0]);
    } else if (name == "rotate" && (given == 1 || given == 3)) {
      step = Matrix::translation(-n[1], -n[2])
                 .then(Matrix::rotation(n[0] * std::numbers::pi / 180))
                 .then(Matrix::translation(n[1], n[2]));
    } else if (name == "matrix" && given == 6) {
      step = {n[0], n[1], n[2], n[3], n[4], n[5]};
    } else {
      refuse("the transform \"" + std::string(name) + "\" isn't supported");
    }
    all = step.then(all);
    rest.remove_prefix(close + 1);
    if (rest.starts_with(',')) rest.remove_prefix(1);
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
  const bool hex = text.starts_with('#') && (text.size() == 4 || text.size() == 7) &&
                   text.find_first_not_of("0123456789abcdefABCDEF", 1) == text.npos;
  if (!hex) refuse("\"" + std::string(text) + "\" isn't a valid colour for a text");
  std::string digits;
  for (char digit : text.substr(1)) digits.append(text.size() == 4 ? 2 : 1, digit);
  return static_cast<Color>(std::stoul(digits, nullptr, 16));
}

}  // namespace svg
