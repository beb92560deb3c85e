#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <numbers>
#include <ranges>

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

// True if the element becomes a child object. All others are scenery.
bool isPart(const pugi::xml_node& element) {
  return !svg::nameOf(element).empty() || std::string_view(element.name()) == "image";
}

// True if any element inside this one becomes a child object.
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

bool isPlaceholder(const pugi::xml_node& element) {
  return text(element, "data-kind") == "placeholder";
}

// Sets the position, scale and rotation of a part. Throws if the matrix skews it, because display
// objects can't be skewed.
void place(Part& part, const Matrix& m) {
  part.x = m.tx;
  part.y = m.ty;

  // A negative determinant means that the part is mirrored, so one of its scales is negative.
  // Choose the one that leaves the smaller rotation.
  const double determinant = m.a * m.d - m.b * m.c;
  const bool isMirroredAcross = determinant < 0 && m.a < 0;
  const double sign = isMirroredAcross ? -1 : 1;
  part.scaleX = sign * std::hypot(m.a, m.b);
  part.scaleY = part.scaleX ? determinant / part.scaleX : 0;
  part.rotation = std::atan2(sign * m.b, sign * m.a) * 180 / std::numbers::pi;

  // If the part isn't skewed, its axes are perpendicular and their dot product is 0.
  const double dotProduct = m.a * m.c + m.b * m.d;
  if (std::fabs(dotProduct) > 1e-3 * std::fabs(part.scaleX * part.scaleY))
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
    // `all` can end with a line break that appendText() has added.
    const bool followsWord = !all.empty() && all.back() != ' ' && all.back() != '\n';
    if (!isBlank)
      all += c;
    else if (followsWord)
      all += ' ';
  }
}

// Appends the contents of a text element, which begins at the index `lineStart` of `all`. A tspan
// with its own x starts a new line, unless it comes first in the element.
void appendText(std::string& all, const pugi::xml_node& element, std::size_t lineStart) {
  for (const pugi::xml_node& child : element.children()) {
    if (child.type() != pugi::node_element) {
      appendCollapsed(all, child.value());
    } else if (child.attribute("x")) {
      if (all.size() > lineStart) all += '\n';
      appendText(all, child, all.size());
    } else {
      appendText(all, child, lineStart);
    }
  }
}

std::string sampleOf(const pugi::xml_node& element) {
  std::string all;
  appendText(all, element, 0);
  return all;
}

// Returns the font size of the element or of the nearest ancestor that has one.
double fontSizeOf(pugi::xml_node element) {
  while (element && !element.attribute("font-size")) element = element.parent();
  const double size = svg::number(element, "font-size");
  if (size < 1 || size > 500) refuse("a text needs a font-size");
  return size;
}

// Returns the game's font that a font-family such as "'Nunito ExtraBold'" contains.
const char* fontIn(std::string_view family) {
  for (const char* font : {"Lilita One", "Nunito"}) {
    if (family.find(font) != family.npos) return font;
  }
  refuse("unknown font " + inQuotes(family));
}

TextFormat formatOf(const pugi::xml_node& element) {
  TextFormat format;
  const std::string_view family = svg::inherited(element, "font-family");
  format.font = fontIn(family);

  const std::string_view weight = svg::inherited(element, "font-weight");
  const bool hasBoldFamily = family.find("ExtraBold") != family.npos;
  format.bold = hasBoldFamily || weight == "bold" || toInt(weight) >= 700;
  format.size = fontSizeOf(element);

  const std::string_view fill = svg::inherited(element, "fill");
  format.color = fill.empty() ? 0 : svg::color(fill);

  const std::string_view anchor = svg::inherited(element, "text-anchor");
  if (anchor == "middle") format.align = TextAlign::center;
  if (anchor == "end") format.align = TextAlign::right;
  return format;
}

std::optional<TextEffect> effectOf(const pugi::xml_node& element) {
  const std::string_view effect = text(element, "data-effect");
  if (effect.empty()) return {};
  if (effect == "shadow") return TextEffect::shadow();
  if (effect == "outline") return TextEffect::outline();
  refuse("unknown data-effect " + inQuotes(effect));
}

TextField::AutoSize autoSizeOf(const pugi::xml_node& element) {
  const std::string_view side = text(element, "data-auto");
  if (side.empty()) return TextField::AutoSize::none;
  if (side == "left") return TextField::AutoSize::left;
  if (side == "center") return TextField::AutoSize::center;
  if (side == "right") return TextField::AutoSize::right;
  refuse("data-auto must be left, center or right");
}

// Returns the box of a text field. The element's own position is the start, middle or end of the
// first baseline, depending on the alignment.
Rect fieldBox(const pugi::xml_node& element, const TextFormat& format, const std::string& sample) {
  const double width = svg::number(element, "data-width", 100);
  double left = svg::number(element, "x");
  if (format.align == TextAlign::center) left -= width / 2;
  if (format.align == TextAlign::right) left -= width;
  const double top = svg::number(element, "y") - format.baseline();

  const auto lineBreaks = std::count(sample.begin(), sample.end(), '\n');
  const double textHeight =
      format.lineHeight() + lineBreaks * (format.lineHeight() + format.leading);
  return {left, top, width, svg::number(element, "data-height", textHeight)};
}

// The properties of a text field, read from its <text> element.
struct TextLook {
  std::string sample;  // the text in the file
  TextFormat format;
  std::optional<TextEffect> effect;
  TextField::AutoSize autoSize;
  bool wrap, input;
  Rect box;
  Rect frame = {};  // see TextField::frame

  Ref<DisplayObject> create() const;
};

TextLook lookOf(const pugi::xml_node& element) {
  const std::string sample = sampleOf(element);
  const TextFormat format = formatOf(element);
  return {.sample = sample,
          .format = format,
          .effect = effectOf(element),
          .autoSize = autoSizeOf(element),
          .wrap = text(element, "data-wrap") == "true",
          .input = text(element, "data-input") == "true",
          .box = fieldBox(element, format, sample)};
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

// Reads the first word of a key, such as "10~", which contains its frame and kind of movement.
void readFrame(Timeline::Key& key, std::string_view word) {
  key.move = Timeline::Move::steady;
  if (word.ends_with('!')) key.move = Timeline::Move::jump;
  if (word.ends_with('~')) key.move = Timeline::Move::eased;
  if (key.move != Timeline::Move::steady) word.remove_suffix(1);
  key.frame = toNumber(word);
}

// Applies a word such as "y=-5" or "hide" to a key.
void readChange(Timeline::Key& key, std::string_view word) {
  if (word == "hide" || word == "show") {
    key.visible = word == "show";
    return;
  }

  const auto equals = word.find('=');
  const std::string_view property = word.substr(0, equals);
  const double value = equals == word.npos ? NAN : toNumber(word.substr(equals + 1));
  if (!std::isfinite(value)) refuse("invalid key: " + inQuotes(word));

  if (property == "x")
    key.x = value;
  else if (property == "y")
    key.y = value;
  else if (property == "r")
    key.rotation = value;
  else if (property == "s")
    key.scaleX = key.scaleY = value;
  else if (property == "sx")
    key.scaleX = value;
  else if (property == "sy")
    key.scaleY = value;
  else if (property == "a")
    key.alpha = value;
  else
    refuse("invalid key: " + inQuotes(word));
}

// Converts a key from changes relative to the drawing into the part's absolute values.
Timeline::Key absolute(Timeline::Key key, const Part& part) {
  key.x += part.x;
  key.y += part.y;
  key.rotation += part.rotation;
  key.scaleX *= part.scaleX;
  key.scaleY *= part.scaleY;
  key.alpha *= part.alpha;
  return key;
}

// Reads the words of a key, such as "10~", "y=-5" and "r=15". All other values stay as they are in
// the previous key.
Timeline::Key readKey(const std::vector<std::string_view>& words, const Timeline::Key& previous) {
  Timeline::Key key = previous;
  readFrame(key, words[0]);
  const bool isLater = key.frame > previous.frame;  // false if the frame isn't a number
  if (!isLater) refuse("the frames of keys must increase: " + inQuotes(words[0]));

  for (std::size_t i = 1; i < words.size(); ++i) readChange(key, words[i]);
  return key;
}

// Reads the movement of a part, such as "1 y=0; 10~ y=-5 r=15; 20 hide".
Timeline::Track readTrack(const Part& part, std::string_view keys) {
  Timeline::Track track{part.name, {}};
  Timeline::Key previous{.frame = 0, .visible = !part.hidden};
  for (const std::string_view text : svg::pieces(keys, ";")) {
    const std::vector<std::string_view> words = svg::pieces(text);
    if (words.empty()) continue;

    const Timeline::Key key = readKey(words, previous);
    track.keys.push_back(absolute(key, part));
    previous = key;
  }
  return track;
}

// Adds the movement of a part to the timeline of its group.
void addTrack(Group& group, const Part& part, std::string_view keys) {
  if (!group.timeline) refuse(inQuotes(part.name) + " has keys, but its parent has no frames");
  group.timeline->tracks.push_back(readTrack(part, keys));
}

// Reads a label and its frame, such as "walk:12".
Timeline::Label readLabel(std::string_view text) {
  const auto colon = text.find(':');
  if (colon == text.npos) refuse("invalid label: " + inQuotes(text));
  return {std::string(text.substr(0, colon)), toInt(text.substr(colon + 1))};
}

// Reads the frames and labels of a clip. The movements of its children are added later.
std::shared_ptr<Timeline> readTimeline(const pugi::xml_node& element) {
  auto timeline = std::make_shared<Timeline>();
  timeline->frames = toInt(svg::number(element, "data-frames"));
  if (timeline->frames < 1 || timeline->frames > maxFrames) refuse("data-frames is out of range");

  int previousFrame = 0;
  for (const std::string_view word : svg::pieces(text(element, "data-labels"))) {
    const Timeline::Label label = readLabel(word);
    const bool isInOrder = label.frame > previousFrame && label.frame <= timeline->frames;
    if (!isInOrder) refuse("invalid label: " + inQuotes(word));
    timeline->labels.push_back(label);
    previousFrame = label.frame;
  }
  return timeline;
}

TextField* firstTextField(const Sprite& object) {
  for (int i = 0; i < object.count(); ++i) {
    if (auto* field = dynamic_cast<TextField*>(object.at(i))) return field;
  }
  return nullptr;
}

// Sets the caption of a new button. If the height of the button has been reduced, makes the text
// smaller, but only half as much as the button.
void setCaption(Sprite& object, const std::string& caption, double heightRatio) {
  if (const auto* button = dynamic_cast<StateButton*>(&object)) {
    for (Sprite* state : button->states()) setCaption(*state, caption, heightRatio);
    return;
  }
  TextField* field = firstTextField(object);
  if (!field) return;

  const double size = field->format().size;
  const double textRatio = std::min(1.0, (1 + heightRatio) / 2);
  const double smaller = size * textRatio;
  field->setTextSize(smaller);
  field->setY(field->y() + (size - smaller) / 2);  // keeps the text in the middle
  field->setText(caption);
}

// An <image> element, which shows another symbol.
struct Image {
  std::string name;
  std::shared_ptr<const Symbol> symbol;
  Rect box;  // the area that the symbol is fitted into
  std::string caption;

  bool isStretchable() const { return symbol->group.slice.has_value(); }
  Ref<DisplayObject> create() const;
};

Ref<DisplayObject> Image::create() const {
  const Ref<Sprite> object = Art::create(name);
  double heightRatio = 1;
  if (isStretchable()) {
    symbol->group.stretch(*object, box.width, box.height);
    heightRatio = box.height / symbol->box.height;
  }
  if (!caption.empty()) setCaption(*object, caption, heightRatio);
  return object;
}

// Returns the box of an <image> element. Without a size, it is as large as the symbol itself.
Rect boxOfImage(const pugi::xml_node& element, const Symbol& symbol) {
  const Rect box{svg::number(element, "x"), svg::number(element, "y"),
                 svg::number(element, "width", symbol.box.width),
                 svg::number(element, "height", symbol.box.height)};
  if (box.empty()) refuse("an image has no size");
  return box;
}

// Returns the scale at which a symbol fills the box of its image. If it has to keep its
// proportions, it may only fill the width or the height.
Point scaleOfImage(const pugi::xml_node& element, const Image& image) {
  const Rect& drawn = image.symbol->box;
  const Point filling{image.box.width / drawn.width, image.box.height / drawn.height};
  const bool fillsBox = image.isStretchable() || text(element, "preserveAspectRatio") == "none";
  if (fillsBox) return filling;

  const double smaller = std::min(filling.x, filling.y);
  return {smaller, smaller};
}

// Returns the name of the symbol that an <image> element links to.
std::string linkedSymbol(const pugi::xml_node& element) {
  std::string_view file = text(element, "href");
  if (file.empty()) file = text(element, "xlink:href");
  if (!file.ends_with(".svg")) refuse("an image must be an SVG file, not " + inQuotes(file));

  file.remove_suffix(std::strlen(".svg"));
  return std::string(file.substr(file.rfind('/') + 1));
}

// Reads the data-slice of an element whose drawing fills this box.
Slice sliceOf(const pugi::xml_node& element, const Rect& box) {
  const std::vector<double> strips = svg::numbers(element, "data-slice", 4);
  const double left = strips[0], top = strips[1], right = strips[2], bottom = strips[3];
  if (left + right > box.width || top + bottom > box.height)
    refuse("the strips of data-slice are too large");
  return {box, left, top, right, bottom};
}

// Throws if the group has an effect. Its children are drawn one by one, so an effect can't be
// applied to all of them together.
void refuseEffects(const pugi::xml_node& group) {
  for (const char* effect : {"filter", "clip-path", "mask"}) {
    const std::string_view value = text(group, effect);
    if (!value.empty() && value != "none")
      refuse("a group with named elements can't have a " + std::string(effect));
  }
}

// Returns the frame around an input field, in the field's coordinates. The frame is the frontmost
// of the parts behind the field that surround all of it. Without a frame, returns the field itself.
// `matrix` leads from the field's coordinates to those of the parts.
Rect frameAround(const Rect& field, const std::vector<Part>& partsBehind, const Matrix& matrix) {
  const Matrix toField = matrix.inverse();
  for (const Part& part : std::views::reverse(partsBehind)) {
    if (!part.edges) continue;
    const Rect box = toField.apply(*part.edges);
    const bool surroundsField =
        box.contains({field.x, field.y}) && box.contains({field.right(), field.bottom()});
    if (surroundsField) return box;
  }
  return field;
}

// Returns the differences between the position and size of a frame and those of its field, for
// TextField::frame.
Rect relativeTo(const Rect& field, const Rect& frame) {
  return {frame.x - field.x, frame.y - field.y, frame.width - field.width,
          frame.height - field.height};
}

// Returns how a state of a button is stretched, or nothing if the button isn't stretchable.
std::optional<Slice> sliceOfState(const Group& button) {
  std::optional<Slice> slice = button.slice;
  if (slice) ++slice->levels;  // the state's pictures are one level further down
  return slice;
}

// Returns the fixed resolution of a picture, or 0 if it has none.
double detailOf(const pugi::xml_node& element) {
  const double detail = svg::number(element, "data-detail");
  if (detail < 0 || detail > 4) refuse("data-detail is out of range");
  return detail;
}

// Converts the elements of an SVG file into the parts of a symbol.
class Reader {
 public:
  Reader(std::string_view text, Svg::Source source) : svg_(text, source), source_(source) {}

  std::shared_ptr<const Symbol> read();

 private:
  // Where an element is. Unnamed groups pass on their properties to the elements inside them.
  struct Around {
    pugi::xml_node parent;  // the element that becomes the parent object
    Matrix matrix = {};     // leads from the unnamed groups to the parent
    double alpha = 1;
    bool hidden = false;
  };

  void readGroup(Group& group, const pugi::xml_node& element);
  void readChildren(Group& group, const pugi::xml_node& element, const Around& around);
  Part readPart(Group& group, const pugi::xml_node& element, const Around& around);
  void readContent(const Group& group, Part& part, const pugi::xml_node& element,
                   const Matrix& matrix);
  void readImage(Part& part, const pugi::xml_node& element, const Matrix& matrix);
  void readText(const Group& group, Part& part, const pugi::xml_node& element,
                const Matrix& matrix);
  void readPlaceholder(Part& part, const pugi::xml_node& element, const Matrix& matrix);
  void readInnerGroup(const Group& outer, Part& part, const pugi::xml_node& element,
                      const Matrix& matrix);
  void readPicture(Part& part, const pugi::xml_node& element, const Matrix& matrix);
  void addScenery(Group& group, const pugi::xml_node& parent);
  std::shared_ptr<const Drawing> drawing(const std::vector<pugi::xml_node>& elements,
                                         const pugi::xml_node& coordinates, Point origin = {});
  void checkBudget(const Drawing& drawing);

  Svg svg_;
  Svg::Source source_;
  std::vector<pugi::xml_node> scenery_;  // unnamed elements since the last part of the group
  int parts_ = 0;
  // Resources used by the drawings of an untrusted symbol, which are limited by Budget.
  std::size_t bytes_ = 0;
  double area_ = 0;
  double began_ = threadMilliseconds();
};

std::shared_ptr<const Symbol> Reader::read() {
  auto symbol = std::make_shared<Symbol>();
  const std::vector<double> box = svg::numbers(svg_.root(), "viewBox", 4);
  symbol->box = {box[0], box[1], box[2], box[3]};
  if (symbol->box.empty()) refuse("the viewBox is empty");

  if (svg_.root().attribute("data-slice")) {
    symbol->group.slice = sliceOf(svg_.root(), symbol->box);
    symbol->group.slice->levels = 1;  // the object is resized, and its pictures with it
  }
  readGroup(symbol->group, svg_.root());
  symbol->bytes = bytes_;
  return symbol;
}

void Reader::readGroup(Group& group, const pugi::xml_node& element) {
  const std::string_view kind = text(element, "data-kind");
  const bool isButton = kind == "button";
  if (!kind.empty() && !isButton) refuse("unknown data-kind " + inQuotes(kind));

  if (element.attribute("data-frames")) {
    group.kind = Group::Kind::clip;
    group.timeline = readTimeline(element);
  } else if (isButton) {
    group.kind = Group::Kind::button;
  }
  readChildren(group, element, {.parent = element});
  addScenery(group, element);
}

// Adds the children of an element to a group. Unnamed groups with named elements inside are
// dissolved, and `around` contains their properties.
void Reader::readChildren(Group& group, const pugi::xml_node& element, const Around& around) {
  refuseEffects(element);
  for (const pugi::xml_node& child : element.children()) {
    if (!isDrawn(child)) continue;
    if (isPart(child)) {
      // The scenery so far is behind this part, so it needs a picture of its own.
      addScenery(group, around.parent);
      group.parts.push_back(readPart(group, child, around));
    } else if (holdsParts(child)) {
      const Around inner{.parent = around.parent,
                         .matrix = svg::transform(child).then(around.matrix),
                         .alpha = svg::number(child, "opacity", 1) * around.alpha,
                         .hidden = isHidden(child) || around.hidden};
      readChildren(group, child, inner);
    } else {
      scenery_.push_back(child);  // addScenery() turns it into a picture with its neighbours
    }
  }
}

// Reads an element that becomes a child object.
Part Reader::readPart(Group& group, const pugi::xml_node& element, const Around& around) {
  ++parts_;
  if (parts_ > maxParts) refuse("too many parts");

  Part part;
  part.name = svg::nameOf(element);
  part.alpha = svg::number(element, "opacity", 1) * around.alpha;
  // Show placeholders even on a hidden layer, because the game replaces them.
  const bool isOnHiddenLayer = around.hidden && !isPlaceholder(element);
  part.hidden = isHidden(element) || isOnHiddenLayer;
  readContent(group, part, element, svg::transform(element).then(around.matrix));

  if (element.attribute("data-keys")) addTrack(group, part, text(element, "data-keys"));
  return part;
}

// Reads what a part shows, and where. `matrix` leads from the element to the parent object.
void Reader::readContent(const Group& group, Part& part, const pugi::xml_node& element,
                         const Matrix& matrix) {
  const std::string_view kind = element.name();
  const bool isInButton = group.kind == Group::Kind::button;
  const bool isState = isInButton && kind == "g" && Group::stateNamed(part.name);
  if (isInButton && !isState)
    refuse("a button can only contain its states, not " + inQuotes(part.name));

  if (kind == "image")
    readImage(part, element, matrix);
  else if (kind == "text")
    readText(group, part, element, matrix);
  else if (isPlaceholder(element))
    readPlaceholder(part, element, matrix);
  else if (isState || (kind == "g" && holdsParts(element)))
    readInnerGroup(group, part, element, matrix);
  else
    readPicture(part, element, matrix);
}

void Reader::readImage(Part& part, const pugi::xml_node& element, const Matrix& matrix) {
  const std::string name = linkedSymbol(element);
  const auto symbol = Symbol::named(name);
  const Rect box = boxOfImage(element, *symbol);
  const Image image{name, symbol, box, std::string(text(element, "data-text"))};
  part.make = [image] { return image.create(); };

  const Point scale = scaleOfImage(element, image);
  const Point middle = symbol->box.center();
  const Matrix toMiddleOfBox =
      Matrix::translation(box.center().x - middle.x * scale.x, box.center().y - middle.y * scale.y);
  if (image.isStretchable()) {
    // Image::create() resizes the object without scaling it.
    place(part, toMiddleOfBox.then(matrix));
    part.edges = matrix.apply(box);
  } else {
    place(part, Matrix::scaling(scale.x, scale.y).then(toMiddleOfBox).then(matrix));
  }
}

void Reader::readText(const Group& group, Part& part, const pugi::xml_node& element,
                      const Matrix& matrix) {
  const auto look = std::make_shared<TextLook>(lookOf(element));
  // A click anywhere on the frame selects the field, so only input fields need one.
  if (look->input) look->frame = relativeTo(look->box, frameAround(look->box, group.parts, matrix));

  place(part, Matrix::translation(look->box.x, look->box.y).then(matrix));
  part.edges = matrix.apply(look->box);
  part.keepsHeight = !look->wrap;  // only text with several lines can use more height
  part.make = [look] { return look->create(); };
}

void Reader::readPlaceholder(Part& part, const pugi::xml_node& element, const Matrix& matrix) {
  const Rect box{svg::number(element, "x"), svg::number(element, "y"),
                 svg::number(element, "width"), svg::number(element, "height")};
  const Point corner{box.x, box.y};
  const Point origin = originOf(element, box, corner);
  place(part, Matrix::translation(origin.x, origin.y).then(matrix));
  part.edges = matrix.apply(box);

  const Rect boxAroundOrigin{box.x - origin.x, box.y - origin.y, box.width, box.height};
  const auto empty = std::make_shared<Drawing>(boxAroundOrigin);
  part.make = [empty] { return make<Picture>(empty, Picture::Role::named); };
}

// Reads an element that becomes an object with children of its own, such as a state of a button.
void Reader::readInnerGroup(const Group& outer, Part& part, const pugi::xml_node& element,
                            const Matrix& matrix) {
  const auto inner = std::make_shared<Group>();
  const bool isState = outer.kind == Group::Kind::button;
  if (isState) inner->slice = sliceOfState(outer);
  readGroup(*inner, element);
  part.group = inner;
  part.make = [inner] { return inner->create(); };
  place(part, matrix);
}

void Reader::readPicture(Part& part, const pugi::xml_node& element, const Matrix& matrix) {
  std::shared_ptr<const Drawing> drawn = drawing({element}, element);
  Point origin;
  if (element.attribute("data-origin")) {
    // Only the finished drawing shows where its middle is, so draw it again around that point.
    origin = originOf(element, drawn->box(), {});
    drawn = drawing({element}, element, origin);
  }
  place(part, Matrix::translation(origin.x, origin.y).then(matrix));

  std::optional<Slice> slice;
  if (element.attribute("data-slice")) {
    const Rect& box = drawn->box();  // relative to the origin
    slice = sliceOf(element, box);
    part.edges = matrix.apply(Matrix::translation(origin.x, origin.y).apply(box));
  }

  part.make = [drawn, slice, detail = detailOf(element)] {
    const auto picture = make<Picture>(drawn, Picture::Role::named, slice);
    picture->detail = detail;
    return picture;
  };
}

// Combines the unnamed elements since the last part into one picture of the object `parent`.
void Reader::addScenery(Group& group, const pugi::xml_node& parent) {
  if (scenery_.empty()) return;
  if (group.kind == Group::Kind::button) refuse("a button can only contain its states");

  Part part;
  part.make = [drawn = drawing(scenery_, parent), slice = group.slice] {
    return make<Picture>(drawn, Picture::Role::scenery, slice);
  };
  group.parts.push_back(std::move(part));
  scenery_.clear();
}

// Returns these elements as a drawing. It uses the coordinate system of the element `coordinates`,
// with `origin` as the point (0, 0).
std::shared_ptr<const Drawing> Reader::drawing(const std::vector<pugi::xml_node>& elements,
                                               const pugi::xml_node& coordinates, Point origin) {
  std::string svg = svg_.cutOut(elements, coordinates, origin);
  if (source_ == Svg::Source::builtIn) return Drawing::shared(std::move(svg));

  const auto drawn = Drawing::single(std::move(svg));
  checkBudget(*drawn);
  return drawn;
}

// Throws if the drawings of an untrusted symbol, including this one, need too many resources.
void Reader::checkBudget(const Drawing& drawing) {
  // Measuring the drawing also renders it, which counts towards the time.
  area_ += drawing.area().width * drawing.area().height;
  bytes_ += drawing.memory();
  const double time = threadMilliseconds() - began_;

  const bool fits = area_ <= Budget::clipArea;  // false if the area isn't a number
  if (!fits) refuse("the pictures are too large");
  if (time > Budget::clipTime || bytes_ > Budget::clipBytes)
    refuse("drawing it takes too much time or memory");
}

}  // namespace

std::shared_ptr<const Symbol> Symbol::read(std::string_view svg, Svg::Source source) {
  return Reader(svg, source).read();
}
