#include "tools/Sight.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstdlib>
#include <cxxabi.h>
#include <map>
#include <ranges>
#include <sstream>
#include <typeindex>
#include <unordered_map>

#include "runtime/core/Aside.h"
#include "runtime/core/Text.h"
#include "runtime/display/Stage.h"
#include "runtime/display/StateButton.h"
#include "runtime/display/TextField.h"
#include "runtime/render/Pixels.h"

namespace Sight {
namespace {

// A part of a path, such as `StateButton"Sell"#2`.
struct Step {
  std::string name, text;
  std::size_t number = 0;  // 0 for all matching objects
};

// Splits a path at its slashes. See search() for the format.
std::vector<Step> readPath(const std::string& path) {
  std::vector<Step> steps(1);
  bool quoted = false, numbered = false;
  for (char c : path) {
    Step& step = steps.back();
    if (c == '"') {
      quoted = !quoted;
    } else if (quoted) {
      step.text += c;
    } else if (c == '/') {
      steps.emplace_back();
      numbered = false;
    } else if (c == '#') {
      numbered = true;
    } else if (numbered) {
      step.number = step.number * 10 + (c - '0');
    } else {
      step.name += c;
    }
  }
  return steps;
}

bool isDigit(char c) { return std::isdigit(static_cast<unsigned char>(c)); }
bool isDigitOrLetter(char c) { return std::isalnum(static_cast<unsigned char>(c)); }

// True if this is the comma or the point of a number such as 1,200.
bool isWithinNumber(const std::string& text, std::size_t index) {
  const bool isSeparator = text[index] == ',' || text[index] == '.';
  const bool hasNeighbours = index > 0 && index + 1 < text.size();
  return isSeparator && hasNeighbours && isDigit(text[index - 1]) && isDigit(text[index + 1]);
}

// The indices of two neighbouring characters at one end of a match.
struct Edge {
  std::size_t inside, outside;
};

// True if the edge of the match is in the middle of a word or number.
bool cutsWord(const std::string& text, Edge edge) {
  if (isWithinNumber(text, edge.outside)) return true;
  return isDigitOrLetter(text[edge.inside]) && isDigitOrLetter(text[edge.outside]);
}

// True if the text contains these whole words. Ignores case and line breaks.
bool hasWords(const std::string& text, const std::string& wanted) {
  if (wanted.empty()) return true;
  std::string all = lowerCase(text);
  std::ranges::replace(all, '\n', ' ');
  const std::string words = lowerCase(wanted);

  for (auto begin = all.find(words); begin != all.npos; begin = all.find(words, begin + 1)) {
    const std::size_t end = begin + words.size();
    const bool startsWithinWord =
        begin > 0 && cutsWord(all, {.inside = begin, .outside = begin - 1});
    const bool endsWithinWord =
        end < all.size() && cutsWord(all, {.inside = end - 1, .outside = end});
    if (!startsWithinWord && !endsWithinWord) return true;
  }
  return false;
}

bool fits(DisplayObject& object, const Step& step) {
  const bool hasName = object.name == step.name || className(object) == step.name;
  const bool isText = dynamic_cast<TextField*>(&object);
  const bool isRightKind = step.name.empty() ? isText : hasName;
  return isRightKind && (step.text.empty() || says(object, step.text));
}

// True if a click on `target` counts as a click on the object.
bool countsAsClickOn(const DisplayObject& target, const DisplayObject& object) {
  const auto* sprite = dynamic_cast<const Sprite*>(&object);
  const bool hitsPartOfObject = sprite && sprite->contains(&target);
  if (&target == &object || hitsPartOfObject) return true;

  // A button receives the clicks on its parts.
  const auto* whole = dynamic_cast<const Sprite*>(&target);
  const bool isPartOfTarget = whole && whole->contains(&object);
  if (isPartOfTarget) {
    const bool isButton = !whole->mouseChildren || dynamic_cast<const StateButton*>(whole);
    if (isButton) return true;
  }

  // Text and pictures pass clicks on to their parent. It doesn't matter which of its parts is hit.
  const bool isTextOrPicture = !sprite;
  return isTextOrPicture && object.parent()->contains(&target);
}

// Returns the object that handles a click on this one, or null.
const DisplayObject* clickHandlerOf(const DisplayObject* object) {
  for (; object; object = object->parent()) {
    if (const auto* field = dynamic_cast<const TextField*>(object)) {
      if (field->takesFocus()) return field;
      continue;  // other text passes clicks on to its parent
    }
    const auto* sprite = dynamic_cast<const Sprite*>(object);
    if (object->has(event::click) || (sprite && sprite->handCursor)) return object;
  }
  return nullptr;
}

void describe(const DisplayObject& object, int depth, std::ostream& to) {
  const Rect box = object.bounds(nullptr);
  to << std::string(depth * 2, ' ') << className(object);
  if (!object.name.empty()) to << " \"" << object.name << "\"";
  to << " " << std::lround(box.x) << "," << std::lround(box.y) << " " << std::lround(box.width)
     << "x" << std::lround(box.height);
  if (const auto* field = dynamic_cast<const TextField*>(&object))
    to << " '" << field->text() << "'";
  if (!object.visible()) to << " hidden";
  to << "\n";
  const auto* sprite = dynamic_cast<const Sprite*>(&object);
  if (!sprite || !object.visible()) return;
  for (int i = 0; i < sprite->count(); ++i) describe(*sprite->at(i), depth + 1, to);
}

// Returns the descendants of these objects that match the step, in drawing order.
std::vector<DisplayObject*> take(const Step& step, const std::vector<DisplayObject*>& scopes) {
  std::vector<DisplayObject*> found;
  for (DisplayObject* scope : scopes) {
    eachVisible(*scope, [&](DisplayObject& object) {
      const bool isNew = &object != scope && !std::ranges::count(found, &object);
      if (isNew && fits(object, step)) found.push_back(&object);
    });
  }

  if (step.number == 0) return found;
  if (step.number > found.size()) return {};
  return {found[step.number - 1]};
}

constexpr Color UNMARKED = 0;

// Returns the colour that marks a clickable object in a picture of this size. `count` is the number
// of objects before it. Neighbours usually follow each other, so they get different colours.
Color markFor(const DisplayObject& object, const Pixels& picture, std::size_t count) {
  constexpr Color editable = 0xff00d000;
  constexpr Color clickable[] = {0xffff2020, 0xff2060ff, 0xffffc000, 0xffff20ff,
                                 0xff00e0ff, 0xff9030ff, 0xffff7000};

  const Rect box = shownBox(object);
  const bool isBackground = 2 * box.width * box.height > picture.width() * picture.height();
  if (isBackground) return UNMARKED;

  const auto* field = dynamic_cast<const TextField*>(&object);
  if (field && field->editable()) return editable;
  return clickable[count % std::size(clickable)];
}

// Returns the object's name if its class occurs everywhere, and otherwise its class.
std::string labelOf(const DisplayObject& object) {
  const std::string kind = className(object);
  const bool isCommon = kind == "Sprite" || kind == "TextField" || kind == "StateButton";
  return isCommon && !object.name.empty() ? object.name : kind;
}

}  // namespace

void eachVisible(DisplayObject& object, const std::function<void(DisplayObject&)>& visit) {
  if (!object.visible()) return;
  visit(object);
  const auto* sprite = dynamic_cast<Sprite*>(&object);
  for (int i = 0; sprite && i < sprite->count(); ++i) eachVisible(*sprite->at(i), visit);
}

std::vector<DisplayObject*> search(Sprite& root, const std::string& path) {
  const Aside aside;  // leaves this function out of the game's measured time
  if (path.empty()) return {&root};

  std::vector<DisplayObject*> found{&root};
  const std::vector<Step> steps = readPath(path);
  for (const Step& step : steps) found = take(step, found);

  std::ranges::reverse(found);  // the topmost object is drawn last
  // Prefer exact matches, so that "Sell" finds the button and not a sentence with this word.
  std::ranges::stable_partition(found, [&](DisplayObject* object) {
    const auto* field = dynamic_cast<TextField*>(object);
    return field && sameIgnoringCase(field->text(), steps.back().text);
  });
  return found;
}

bool says(DisplayObject& object, const std::string& words) {
  bool found = false;
  eachVisible(object, [&](DisplayObject& each) {
    const auto* field = dynamic_cast<TextField*>(&each);
    found = found || (field && hasWords(field->text(), words));
  });
  return found;
}

std::string textsOf(DisplayObject& object) {
  std::string texts;
  eachVisible(object, [&](DisplayObject& each) {
    const auto* field = dynamic_cast<TextField*>(&each);
    if (field && !field->text().empty()) texts += " '" + field->text() + "'";
  });
  return texts;
}

Rect shownBox(const DisplayObject& object) {
  Rect box = object.bounds(nullptr).intersection(object.stage()->bounds());
  for (const DisplayObject* at = &object; at; at = at->parent())
    if (at->clip()) box = box.intersection(at->globalMatrix().apply(*at->clip()));
  return box;
}

std::optional<Point> reach(const DisplayObject& object) {
  const Aside aside;  // leaves this function out of the game's measured time
  const Rect box = shownBox(object);
  if (box.empty()) return {};

  // Something may cover part of the object. So try its middle first, and then 24 other points.
  for (double down : {0.5, 0.3, 0.7, 0.1, 0.9}) {
    for (double across : {0.5, 0.3, 0.7, 0.1, 0.9}) {
      const Point at{box.x + across * box.width, box.y + down * box.height};
      if (countsAsClickOn(object.stage()->objectAt(at), object)) return at;
    }
  }
  return {};
}

bool greyed(DisplayObject& object) {
  if (object.mouseEnabled || reach(object)) return false;

  // Enable it for a moment. If it still can't be clicked, it isn't greyed but covered.
  object.mouseEnabled = true;
  const bool isCovered = !reach(object);
  object.mouseEnabled = false;
  return !isCovered;
}

void markTouch(Stage& stage, Pixels& picture) {
  std::map<const DisplayObject*, Color> colors{{nullptr, UNMARKED}};

  picture.greyscale();
  // Mark only every fourth pixel, so that the picture stays visible.
  for (int y = 0; y < picture.height(); y += 2) {
    for (int x = 0; x < picture.width(); x += 2) {
      const DisplayObject* object = clickHandlerOf(&stage.objectAt({double(x), double(y)}));
      if (!colors.contains(object))
        colors.emplace(object, markFor(*object, picture, colors.size()));
      const Color color = colors.at(object);
      if (color != UNMARKED) picture.at(x, y) = color;
    }
  }
}

std::string className(const DisplayObject& object) {
  static std::unordered_map<std::type_index, std::string> names;
  std::string& name = names[typeid(object)];
  if (name.empty()) {
    char* full = abi::__cxa_demangle(typeid(object).name(), nullptr, nullptr, nullptr);
    name = full ? full : "?";
    std::free(full);
    const std::size_t colon = name.rfind(':');
    if (colon != name.npos) name.erase(0, colon + 1);  // removes the namespace
  }
  return name;
}

std::string pathOf(const DisplayObject& object) {
  constexpr int maxSteps = 4;
  std::string path = labelOf(object);
  int steps = 1;
  for (const DisplayObject* at = object.parent(); at && at->parent() && steps < maxSteps;
       at = at->parent()) {
    const std::string label = labelOf(*at);
    if (label == "Sprite") continue;  // without a name, it says nothing
    path = label + "/" + path;
    ++steps;
  }
  return path;
}

std::string tree(const DisplayObject& object) {
  std::ostringstream text;
  describe(object, 0, text);
  return text.str();
}

}  // namespace Sight
