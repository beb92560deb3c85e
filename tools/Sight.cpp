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

struct Step {
  std::string name, text;
  std::size_t number = 0;  // 0 for all matching objects
};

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

// True if a word or a number, such as 1,200, continues at this position.
bool goesOn(const std::string& text, std::size_t at, int direction) {
  const auto is = [&](std::size_t i, int (*kind)(int)) {
    return i < text.size() && kind(static_cast<unsigned char>(text[i]));
  };
  if (at >= text.size()) return false;
  if (text[at] == ',' || text[at] == '.') return is(at - 1, isdigit) && is(at + 1, isdigit);
  return is(at, isalnum) && is(at - direction, isalnum);
}

bool hasWords(const std::string& text, const std::string& wanted) {
  std::string all = lowerCase(text);
  std::ranges::replace(all, '\n', ' ');
  const std::string words = lowerCase(wanted);
  for (auto at = all.find(words); at != all.npos; at = all.find(words, at + 1))
    if (!goesOn(all, at - 1, -1) && !goesOn(all, at + words.size(), 1)) return true;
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
  if (&target == &object || (sprite && sprite->contains(&target))) return true;

  // A button receives the clicks on its parts.
  const auto* whole = dynamic_cast<const Sprite*>(&target);
  const bool isPart = whole && whole->contains(&object);
  if (isPart && (!whole->mouseChildren || dynamic_cast<const StateButton*>(whole))) return true;

  // Text and pictures pass clicks on to their parent.
  return !sprite && object.parent()->contains(&target);
}

// Returns the object that handles a click on this one, or null.
const DisplayObject* pressed(const DisplayObject* object) {
  for (; object; object = object->parent()) {
    if (const auto* field = dynamic_cast<const TextField*>(object)) {
      if (field->takesFocus()) return field;
      continue;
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

}  // namespace

void eachVisible(DisplayObject& object, const std::function<void(DisplayObject&)>& visit) {
  if (!object.visible()) return;
  visit(object);
  const auto* sprite = dynamic_cast<Sprite*>(&object);
  for (int i = 0; sprite && i < sprite->count(); ++i) eachVisible(*sprite->at(i), visit);
}

std::vector<DisplayObject*> search(Sprite& root, const std::string& path) {
  const Aside aside;
  std::vector<DisplayObject*> found{&root};
  if (path.empty()) return found;
  const std::vector<Step> steps = readPath(path);
  for (const Step& step : steps) {
    for (DisplayObject* scope : std::exchange(found, {})) {
      eachVisible(*scope, [&](DisplayObject& object) {
        if (&object != scope && fits(object, step) && !std::ranges::count(found, &object))
          found.push_back(&object);
      });
    }
    if (step.number > found.size()) return {};
    if (step.number) found = {found[step.number - 1]};
  }
  std::ranges::reverse(found);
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
  const Aside aside;
  const Rect box = shownBox(object);
  if (box.empty()) return {};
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

  // Enable it for a moment, to find out whether something else covers it.
  object.mouseEnabled = true;
  const bool inSight = reach(object).has_value();
  object.mouseEnabled = false;
  return inSight;
}

void markTouch(Stage& stage, Pixels& picture) {
  constexpr Color unmarked = 0;
  std::map<const DisplayObject*, Color> colors{{nullptr, unmarked}};
  const auto colorOf = [&](const DisplayObject& object) {
    constexpr Color editable = 0xff00d000;
    constexpr Color clickable[] = {0xffff2020, 0xff2060ff, 0xffffc000, 0xffff20ff,
                                   0xff00e0ff, 0xff9030ff, 0xffff7000};
    const Rect box = shownBox(object);
    if (2 * box.width * box.height > picture.width() * picture.height()) return unmarked;
    const auto* field = dynamic_cast<const TextField*>(&object);
    if (field && field->editable()) return editable;
    return clickable[colors.size() % std::size(clickable)];
  };

  picture.greyscale();
  // Mark only every fourth pixel, so that the picture stays visible.
  for (int y = 0; y < picture.height(); y += 2) {
    for (int x = 0; x < picture.width(); x += 2) {
      const DisplayObject* object = pressed(&stage.objectAt({double(x), double(y)}));
      if (!colors.contains(object)) {
        const Color color = colorOf(*object);
        colors[object] = color;
      }
      if (colors[object] != unmarked) picture.at(x, y) = colors[object];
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
    name.erase(0, name.rfind(':') + 1);
  }
  return name;
}

std::string pathOf(const DisplayObject& object) {
  constexpr int longest = 4;
  std::string path;
  int steps = 0;
  for (const DisplayObject* at = &object; at->parent() && steps < longest; at = at->parent()) {
    const std::string kind = className(*at);
    const bool plain = kind == "Sprite" || kind == "TextField" || kind == "StateButton";
    const std::string step = plain && !at->name.empty() ? at->name : kind;
    if (step == "Sprite" && at != &object) continue;
    path = path.empty() ? step : step + "/" + path;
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
