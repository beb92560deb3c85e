#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "runtime/art/Art.h"
#include "runtime/art/Picture.h"
#include "runtime/art/Symbol.h"
#include "runtime/core/Aside.h"
#include "runtime/core/Budget.h"
#include "runtime/core/Numbers.h"
#include "runtime/display/TextField.h"

using svg::refuse;

namespace {

constexpr int maxParts = 2000;
constexpr int maxFrames = 10000;

std::string_view text(const pugi::xml_node& element, const char* attribute) {
  return element.attribute(attribute).value();
}

std::string inQuotes(std::string_view text) { return "\"" + std::string(text) + "\""; }

bool isDrawn(const pugi::xml_node& node) {
  static constexpr std::array kinds{"g",    "path", "rect",     "circle",  "ellipse", "text",
                                    "line", "use",  "polyline", "polygon", "image"};
  return std::find(kinds.begin(), kinds.end(), std::string_view(node.name())) != kinds.end();
}

bool isPart(const pugi::xml_node& element) {
  return !svg::nameOf(element).empty() || std::string_view(element.name()) == "image";
}

bool holdsParts(const pugi::xml_node& element) {
  const auto children = element.children();
  return std::any_of(children.begin(), children.end(), [](const pugi::xml_node& child) {
    return isDrawn(child) && (isPart(child) || holdsParts(child));
  });
}

bool isHidden(const pugi::xml_node& element) {
  return text(element, "data-hidden") == "true" || text(element, "display") == "none" ||
         text(element, "visibility") == "hidden";
}

void place(Part& part, const Matrix& m) {
  const double determinant = m.a * m.d - m.b * m.c;
  const double mirrored = determinant < 0 && m.a < 0 ? -1 : 1;
  part.x = m.tx;
  part.y = m.ty;
  part.scaleX = mirrored * std::hypot(m.a, m.b);
  part.scaleY = part.scaleX ? determinant / part.scaleX : 0;
  part.rotation = std::atan2(mirrored * m.b, mirrored * m.a) * 180 / std::numbers::pi;
  if (std::fabs(m.a * m.c + m.b * m.d) > 1e-3 * std::fabs(part.scaleX * part.scaleY))
    refuse(inQuotes(part.name) + " is skewed");
}

// Returns the registration point that data-origin selects, or `fallback`.
Point originOf(const pugi::xml_node& element, const Rect& box, Point fallback) {
  const std::string_view where = text(element, "data-origin");
  if (where == "center") return box.center();
  if (where == "corner") return {box.x, box.y};
  if (!where.empty()) refuse("data-origin must be center or corner");
  return fallback;
}

// Appends text as SVG shows it, with a single space instead of line breaks and repeated spaces.
void appendCollapsed(std::string& all, std::string_view text) {
  for (const char c : text) {
    const bool isBlank = c == ' ' || c == '\n' || c == '\r' || c == '\t';
    const bool followsWord = !all.empty() && all.back() != ' ' && all.back() != '\n';
    if (!isBlank)
      all += c;
    else if (followsWord)
      all += ' ';
  }
}

// Appends the contents of a text element. A tspan with its own x starts a new line.
void appendText(std::string& all, const pugi::xml_node& element) {
  const std::size_t start = all.size();
  for (const pugi::xml_node& child : element.children()) {
    if (child.type() == pugi::node_element) {
      const bool startsLine = child.attribute("x") && all.size() > start;
      if (startsLine) all += '\n';
      appendText(all, child);
    } else {
      appendCollapsed(all, child.value());
    }
  }
}

std::string sampleOf(const pugi::xml_node& element) {
  std::string all;
  appendText(all, element);
  return all;
}

// The properties of a text field, read from its <text> element.
struct TextLook {
  TextFormat format;
  Rect box;
  std::string sample;
  std::optional<TextEffect> effect;
  TextField::AutoSize autoSize = TextField::AutoSize::none;
  bool wrap = false, input = false;
  Rect frame;

  explicit TextLook(const pugi::xml_node& element);
  Ref<DisplayObject> create() const;
};

TextLook::TextLook(const pugi::xml_node& element) : sample(sampleOf(element)) {
  const std::string_view family = svg::inherited(element, "font-family");
  const std::string_view weight = svg::inherited(element, "font-weight");
  const auto has = [&](const char* name) { return family.find(name) != family.npos; };
  if (!has("Lilita One") && !has("Nunito")) refuse("unknown font " + inQuotes(family));
  format.font = has("Lilita One") ? "Lilita One" : "Nunito";
  format.bold = has("ExtraBold") || weight == "bold" || toInt(weight) >= 700;
  pugi::xml_node sized = element;
  while (sized && !sized.attribute("font-size")) sized = sized.parent();
  format.size = svg::number(sized, "font-size");
  if (!(format.size >= 1 && format.size <= 500)) refuse("a text needs a font-size");
  const std::string_view fill = svg::inherited(element, "fill");
  format.color = fill.empty() ? 0 : svg::color(fill);

  const std::string_view look = text(element, "data-effect");
  if (look == "shadow")
    effect = TextEffect::shadow();
  else if (look == "outline")
    effect = TextEffect::outline();
  else if (!look.empty())
    refuse("unknown data-effect " + inQuotes(look));
  const std::string_view sizing = text(element, "data-auto");
  if (sizing == "left")
    autoSize = TextField::AutoSize::left;
  else if (sizing == "center")
    autoSize = TextField::AutoSize::center;
  else if (sizing == "right")
    autoSize = TextField::AutoSize::right;
  else if (!sizing.empty())
    refuse("data-auto must be left, center or right");
  wrap = text(element, "data-wrap") == "true";
  input = text(element, "data-input") == "true";

  const std::string_view anchor = svg::inherited(element, "text-anchor");
  const double before = anchor == "middle" ? 0.5 : anchor == "end" ? 1 : 0;
  format.align = before == 0 ? TextAlign::left : before == 1 ? TextAlign::right : TextAlign::center;
  const double width = svg::number(element, "data-width", 100);
  const auto breaks = std::count(sample.begin(), sample.end(), '\n');
  const double lines = format.lineHeight() + breaks * (format.lineHeight() + format.leading);
  box = {svg::number(element, "x") - before * width, svg::number(element, "y") - format.baseline(),
         width, svg::number(element, "data-height", lines)};
}

Ref<DisplayObject> TextLook::create() const {
  const auto field = make<TextField>(box.width, box.height);
  field->setFormat(format);
  field->setEffect(effect);
  field->setMultiline(wrap || sample.find('\n') != sample.npos);
  field->setWordWrap(wrap);
  field->setEditable(input);
  field->setSelectable(input);
  field->frame = frame;
  field->setText(sample);
  field->setAutoSize(autoSize);
  return field;
}

// Applies a word such as "y=-5" or "hide" to a key.
void readChange(Timeline::Key& key, std::string_view word) {
  using Key = Timeline::Key;
  if (word == "hide" || word == "show") {
    key.visible = word == "show";
    return;
  }
  static constexpr std::pair<std::string_view, double Key::*> values[] = {
      {"x", &Key::x},      {"y", &Key::y},       {"r", &Key::rotation}, {"s", &Key::scaleX},
      {"s", &Key::scaleY}, {"sx", &Key::scaleX}, {"sy", &Key::scaleY},  {"a", &Key::alpha},
  };
  const auto equals = word.find('=');
  const double number = equals == word.npos ? NAN : toNumber(word.substr(equals + 1));
  bool known = false;
  for (const auto& [name, value] : values) {
    if (name != word.substr(0, equals)) continue;
    key.*value = number;
    known = std::isfinite(number);
  }
  if (!known) refuse("invalid key: " + inQuotes(word));
}

Timeline::Track readTrack(const Part& part, std::string_view keys) {
  Timeline::Track track{part.name, {}};
  // Each key continues from the values of the previous one.
  Timeline::Key change{.frame = 0, .visible = !part.hidden};
  for (const std::string_view text : svg::pieces(keys, ";")) {
    const std::vector<std::string_view> words = svg::pieces(text);
    if (words.empty()) continue;
    std::string_view frame = words[0];
    change.move = Timeline::Move::steady;
    if (frame.ends_with('!')) change.move = Timeline::Move::jump;
    if (frame.ends_with('~')) change.move = Timeline::Move::eased;
    if (change.move != Timeline::Move::steady) frame.remove_suffix(1);
    const double before = std::exchange(change.frame, toNumber(frame));
    if (!(change.frame > before)) refuse("the frames of keys must increase: " + inQuotes(words[0]));
    for (std::size_t i = 1; i < words.size(); ++i) readChange(change, words[i]);

    Timeline::Key& key = track.keys.emplace_back(change);
    key.x += part.x;
    key.y += part.y;
    key.rotation += part.rotation;
    key.scaleX *= part.scaleX;
    key.scaleY *= part.scaleY;
    key.alpha *= part.alpha;
  }
  return track;
}

// Sets the caption of a button. Makes the text smaller if the height of the button has been
// reduced.
void setCaption(Sprite& object, const std::string& caption, double heightRatio) {
  if (const auto* button = dynamic_cast<StateButton*>(&object)) {
    for (Sprite* state : button->states()) setCaption(*state, caption, heightRatio);
    return;
  }
  for (int i = 0; i < object.count(); ++i) {
    auto* field = dynamic_cast<TextField*>(object.at(i));
    if (!field) continue;
    const double size = field->format().size, smaller = size * std::min(1.0, (1 + heightRatio) / 2);
    field->setTextSize(smaller);
    field->setY(field->y() + (size - smaller) / 2);
    return field->setText(caption);
  }
}

// Converts the elements of an SVG file into the parts of a symbol.
class Reader {
 public:
  Reader(std::string_view text, Svg::Source source) : svg_(text, source), source_(source) {}

  std::shared_ptr<const Symbol> read();

 private:
  // Properties that unnamed groups pass on to the elements inside them.
  struct Around {
    Matrix matrix;
    double alpha = 1;
    bool hidden = false;
  };

  void readGroup(Group& group, const pugi::xml_node& element);
  void readChildren(Group& group, const pugi::xml_node& coordinates, const pugi::xml_node& element,
                    const Around& around);
  Part readPart(const Group& group, const pugi::xml_node& element, const Around& around);
  void readImage(Part& part, const pugi::xml_node& element, const Matrix& matrix);
  void readText(const Group& group, Part& part, const pugi::xml_node& element,
                const Matrix& matrix);
  void readPlaceholder(Part& part, const pugi::xml_node& element, const Matrix& matrix);
  void readPicture(Part& part, const pugi::xml_node& element, const Matrix& matrix);
  void addScenery(Group& group, const pugi::xml_node& coordinates);
  std::shared_ptr<const Drawing> drawing(const std::vector<pugi::xml_node>& elements,
                                         const pugi::xml_node& coordinates, Point origin = {});

  Svg svg_;
  Svg::Source source_;
  std::vector<pugi::xml_node> scenery_;  // unnamed elements for the next picture
  int parts_ = 0;
  // Resources used by the drawings of an untrusted symbol, which are limited by Budget.
  std::size_t bytes_ = 0;
  double area_ = 0, began_ = threadMilliseconds();
};

Slice sliceOf(const pugi::xml_node& element, const Rect& box, int levels) {
  const std::vector<double> strips = svg::numbers(element, "data-slice", 4);
  if (strips[0] + strips[2] > box.width || strips[1] + strips[3] > box.height)
    refuse("the strips of data-slice are too large");
  return {box, strips[0], strips[1], strips[2], strips[3], levels};
}

std::shared_ptr<const Symbol> Reader::read() {
  auto symbol = std::make_shared<Symbol>();
  const std::vector<double> box = svg::numbers(svg_.root(), "viewBox", 4);
  symbol->box = {box[0], box[1], box[2], box[3]};
  if (symbol->box.empty()) refuse("the viewBox is empty");
  if (svg_.root().attribute("data-slice"))
    symbol->group.slice = sliceOf(svg_.root(), symbol->box, 1);
  readGroup(symbol->group, svg_.root());
  symbol->bytes = bytes_;
  return symbol;
}

void Reader::readGroup(Group& group, const pugi::xml_node& element) {
  const std::string_view kind = text(element, "data-kind");
  if (kind == "button")
    group.kind = Group::Kind::button;
  else if (!kind.empty())
    refuse("unknown data-kind " + inQuotes(kind));
  if (element.attribute("data-frames")) {
    group.kind = Group::Kind::clip;
    group.timeline = std::make_shared<Timeline>();
    Timeline& timeline = *group.timeline;
    timeline.frames = toInt(svg::number(element, "data-frames"));
    if (timeline.frames < 1 || timeline.frames > maxFrames) refuse("data-frames is out of range");
    for (const std::string_view label : svg::pieces(text(element, "data-labels"))) {
      const auto colon = label.find(':');
      const int frame = colon == label.npos ? 0 : toInt(label.substr(colon + 1));
      const int before = timeline.labels.empty() ? 0 : timeline.labels.back().frame;
      if (frame <= before || frame > timeline.frames) refuse("invalid label: " + inQuotes(label));
      timeline.labels.push_back({std::string(label.substr(0, colon)), frame});
    }
  }
  readChildren(group, element, element, {});
  addScenery(group, element);
}

void Reader::readChildren(Group& group, const pugi::xml_node& coordinates,
                          const pugi::xml_node& element, const Around& around) {
  for (const char* effect : {"filter", "clip-path", "mask"}) {
    const std::string_view value = text(element, effect);
    if (!value.empty() && value != "none")
      refuse("a group with named elements can't have a " + std::string(effect));
  }
  for (const pugi::xml_node& child : element.children()) {
    if (!isDrawn(child)) continue;
    if (isPart(child)) {
      addScenery(group, coordinates);
      group.parts.push_back(readPart(group, child, around));
    } else if (holdsParts(child)) {
      readChildren(
          group, coordinates, child,
          {svg::transform(child).then(around.matrix),
           svg::number(child, "opacity", 1) * around.alpha, isHidden(child) || around.hidden});
    } else {
      scenery_.push_back(child);
    }
  }
}

Part Reader::readPart(const Group& group, const pugi::xml_node& element, const Around& around) {
  if (++parts_ > maxParts) refuse("too many parts");
  Part part;
  part.name = svg::nameOf(element);
  part.alpha = svg::number(element, "opacity", 1) * around.alpha;
  const Matrix matrix = svg::transform(element).then(around.matrix);
  const std::string_view kind = element.name();
  const bool isPlaceholder = text(element, "data-kind") == "placeholder";
  // Show placeholders even on a hidden layer, because the game replaces them.
  part.hidden = isHidden(element) || (around.hidden && !isPlaceholder);
  const bool isState = group.kind == Group::Kind::button;
  if (isState && !(kind == "g" && Group::stateNamed(part.name)))
    refuse("a button can only contain its states, not " + inQuotes(part.name));

  if (kind == "image") {
    readImage(part, element, matrix);
  } else if (kind == "text") {
    readText(group, part, element, matrix);
  } else if (isPlaceholder) {
    readPlaceholder(part, element, matrix);
  } else if (isState || (kind == "g" && holdsParts(element))) {
    const auto inner = std::make_shared<Group>();
    if (isState && group.slice) {
      inner->slice = group.slice;
      ++inner->slice->levels;
    }
    readGroup(*inner, element);
    part.group = inner;
    part.make = [inner] { return inner->create(); };
    place(part, matrix);
  } else {
    readPicture(part, element, matrix);
  }

  if (element.attribute("data-keys")) {
    if (!group.timeline) refuse(inQuotes(part.name) + " has keys, but its parent has no frames");
    group.timeline->tracks.push_back(readTrack(part, text(element, "data-keys")));
  }
  return part;
}

void Reader::readImage(Part& part, const pugi::xml_node& element, const Matrix& matrix) {
  std::string_view file = text(element, "href");
  if (file.empty()) file = text(element, "xlink:href");
  if (!file.ends_with(".svg")) refuse("an image must be an SVG file, not " + inQuotes(file));
  file.remove_suffix(4);
  const std::string name(file.substr(file.rfind('/') + 1));
  const auto symbol = Symbol::named(name);
  const Rect& drawn = symbol->box;
  const Rect box{svg::number(element, "x"), svg::number(element, "y"),
                 svg::number(element, "width", drawn.width),
                 svg::number(element, "height", drawn.height)};
  if (box.empty()) refuse("an image has no size");
  const bool stretched = symbol->group.slice.has_value();
  double scaleX = box.width / drawn.width, scaleY = box.height / drawn.height;
  if (!stretched && text(element, "preserveAspectRatio") != "none")
    scaleX = scaleY = std::min(scaleX, scaleY);
  const Point origin{box.center().x - drawn.center().x * scaleX,
                     box.center().y - drawn.center().y * scaleY};
  place(part, (stretched ? Matrix() : Matrix::scaling(scaleX, scaleY))
                  .then(Matrix::translation(origin.x, origin.y))
                  .then(matrix));
  if (stretched) part.edges = matrix.apply(box);
  part.make = [name, symbol, box, stretched, caption = std::string(text(element, "data-text"))] {
    const Ref<Sprite> object = Art::create(name);
    if (stretched) symbol->group.stretch(*object, box.width, box.height);
    if (!caption.empty())
      setCaption(*object, caption, stretched ? box.height / symbol->box.height : 1);
    return object;
  };
}

void Reader::readText(const Group& group, Part& part, const pugi::xml_node& element,
                      const Matrix& matrix) {
  const auto look = std::make_shared<TextLook>(element);
  const Rect& box = look->box;
  for (const Part& before : group.parts) {
    if (!look->input || !before.edges) continue;
    const Rect around = matrix.inverse().apply(*before.edges);
    if (around.contains({box.x, box.y}) && around.contains({box.right(), box.bottom()}))
      look->frame = {around.x - box.x, around.y - box.y, around.width - box.width,
                     around.height - box.height};
  }
  place(part, Matrix::translation(look->box.x, look->box.y).then(matrix));
  part.edges = matrix.apply(look->box);
  part.keepsHeight = !look->wrap;
  part.make = [look] { return look->create(); };
}

void Reader::readPlaceholder(Part& part, const pugi::xml_node& element, const Matrix& matrix) {
  const Rect box{svg::number(element, "x"), svg::number(element, "y"),
                 svg::number(element, "width"), svg::number(element, "height")};
  const Point origin = originOf(element, box, {box.x, box.y});
  const auto empty =
      std::make_shared<Drawing>(Rect{box.x - origin.x, box.y - origin.y, box.width, box.height});
  place(part, Matrix::translation(origin.x, origin.y).then(matrix));
  part.edges = matrix.apply(box);
  part.make = [empty] { return make<Picture>(empty, Picture::Role::named); };
}

void Reader::readPicture(Part& part, const pugi::xml_node& element, const Matrix& matrix) {
  std::shared_ptr<const Drawing> drawn = drawing({element}, element);
  Point origin;
  if (element.attribute("data-origin")) {
    origin = originOf(element, drawn->box(), {});
    drawn = drawing({element}, element, origin);
  }
  place(part, Matrix::translation(origin.x, origin.y).then(matrix));
  std::optional<Slice> slice;
  if (element.attribute("data-slice")) {
    slice = sliceOf(element, drawn->box(), 0);
    const Rect& box = drawn->box();
    part.edges = matrix.apply(Rect{box.x + origin.x, box.y + origin.y, box.width, box.height});
  }
  const double detail = svg::number(element, "data-detail");
  if (!(detail >= 0 && detail <= 4)) refuse("data-detail is out of range");
  part.make = [drawn, slice, detail] {
    const auto picture = make<Picture>(drawn, Picture::Role::named, slice);
    picture->detail = detail;
    return picture;
  };
}

// Combines the unnamed elements since the last part into one picture.
void Reader::addScenery(Group& group, const pugi::xml_node& coordinates) {
  if (scenery_.empty()) return;
  if (group.kind == Group::Kind::button) refuse("a button can only contain its states");
  Part part;
  part.make = [drawn = drawing(scenery_, coordinates), slice = group.slice] {
    return make<Picture>(drawn, Picture::Role::scenery, slice);
  };
  group.parts.push_back(std::move(part));
  scenery_.clear();
}

std::shared_ptr<const Drawing> Reader::drawing(const std::vector<pugi::xml_node>& elements,
                                               const pugi::xml_node& coordinates, Point origin) {
  std::string svg = svg_.cutOut(elements, coordinates, origin);
  if (source_ == Svg::Source::builtIn) return Drawing::shared(std::move(svg));
  const auto drawn = Drawing::single(std::move(svg));
  area_ += drawn->area().width * drawn->area().height;
  bytes_ += drawn->memory();
  if (!(area_ <= Budget::clipArea)) refuse("the pictures are too large");
  if (threadMilliseconds() - began_ > Budget::clipTime || bytes_ > Budget::clipBytes)
    refuse("drawing it takes too much time or memory");
  return drawn;
}

}  // namespace

std::shared_ptr<const Symbol> Symbol::read(std::string_view svg, Svg::Source source) {
  return Reader(svg, source).read();
}
