#include "runtime/art/Symbol.h"

#include <stdexcept>

#include "runtime/art/Picture.h"
#include "runtime/display/TextField.h"

Ref<DisplayObject> Part::create() const {
  const Ref<DisplayObject> object = make();
  object->name = name;
  // With AutoSize::center or right, a text field has moved its left edge to fit its text. Keep that
  // offset.
  const bool isText = dynamic_cast<TextField*>(object.get()) != nullptr;
  const double offset = isText ? object->x() * scaleX : 0;
  object->setPosition(x + offset, y);
  object->setScaleX(scaleX);
  object->setScaleY(scaleY);
  object->setRotation(rotation);
  object->setAlpha(alpha);
  object->setVisible(!hidden);
  return object;
}

std::optional<StateButton::State> Group::stateNamed(std::string_view name) {
  if (name == "up") return StateButton::up;
  if (name == "down") return StateButton::down;
  if (name == "over") return StateButton::over;
  if (name == "hitArea") return StateButton::hitArea;
  return {};
}

Ref<Sprite> Group::create() const {
  Ref<Sprite> object;
  if (kind == Kind::button)
    object = make<StateButton>();
  else if (kind == Kind::clip)
    object = make<Clip>();
  else
    object = make<Sprite>();
  fill(*object);
  return object;
}

// Returns the state of a button that a part shows. A button can't contain any other parts.
static StateButton::State stateOf(const Part& part) { return Group::stateNamed(part.name).value(); }

static void addStates(Sprite& object, const std::vector<Part>& parts) {
  auto* button = dynamic_cast<StateButton*>(&object);
  if (!button) throw std::logic_error("the symbol is a button, but its object isn't");
  for (const Part& part : parts) {
    const Ref<DisplayObject> look = part.create();
    button->setState(stateOf(part), &dynamic_cast<Sprite&>(*look));
  }
}

static void addTimeline(Sprite& object, const std::shared_ptr<Timeline>& timeline) {
  auto* clip = dynamic_cast<Clip*>(&object);
  if (!clip) throw std::logic_error("the symbol has frames, but its object isn't a clip");
  clip->setTimeline(timeline);
}

void Group::fill(Sprite& object) const {
  if (kind == Kind::button) {
    addStates(object, parts);
    return;
  }
  for (const Part& part : parts) object.add(part.create());
  if (kind == Kind::clip) addTimeline(object, timeline);
}

// Returns the first child with this name at or after an index, or -1.
static int indexOf(const Sprite& parent, const std::string& name, int from) {
  for (int i = from; i < parent.count(); ++i) {
    if (parent.at(i)->name == name) return i;
  }
  return -1;
}

// Resizes a child so that its edges move from `before` to `after`. Its registration point keeps its
// relative position between them.
static void fit(DisplayObject& child, const Part& part, const Rect& before, const Rect& after) {
  child.setPosition(after.x + (part.x - before.x) * after.width / before.width,
                    after.y + (part.y - before.y) * after.height / before.height);
  child.setSize(after.width, after.height);
}

// Returns where an area of the original box is in the stretched box.
static Rect stretched(const Rect& area, const Side& across, const Side& down) {
  const double left = across.shown(area.x), right = across.shown(area.right());
  const double top = down.shown(area.y), bottom = down.shown(area.bottom());
  return {left, top, right - left, bottom - top};
}

// Resizes a child whose edges move with those of its parent.
static void moveEdges(DisplayObject& child, const Part& part, const Side& across,
                      const Side& down) {
  const Rect& before = *part.edges;
  Rect after = stretched(before, across, down);
  if (part.keepsHeight) {
    // Place it in the middle of the additional height.
    after.y = after.center().y - before.height / 2;
    after.height = before.height;
  }
  fit(child, part, before, after);
}

// Adapts a child to its parent, which is stretched by these factors.
static void stretchChild(DisplayObject& child, const Part& part, const Slice& slice,
                         Point factors) {
  // Scenery has no name.
  const bool isScenery = part.name.empty() && dynamic_cast<Picture*>(&child);
  if (isScenery) {
    // The picture itself makes sure that its edges keep their size.
    child.setScaleX(factors.x);
    child.setScaleY(factors.y);
    return;
  }

  const Side across = slice.across(factors.x), down = slice.down(factors.y);
  if (part.edges)
    moveEdges(child, part, across, down);
  else
    child.setPosition(across.shown(part.x), down.shown(part.y));
}

static void stretchStates(const StateButton& button, const std::vector<Part>& parts, double width,
                          double height) {
  for (const Part& part : parts) {
    if (Sprite* state = button.state(stateOf(part))) part.group->stretch(*state, width, height);
  }
}

void Group::stretch(Sprite& object, double width, double height) const {
  if (!slice) throw std::logic_error("the symbol can't be stretched");
  if (const auto* button = dynamic_cast<StateButton*>(&object)) {
    stretchStates(*button, parts, width, height);
    return;
  }

  const Point factors{width / slice->box.width, height / slice->box.height};
  int searchFrom = 0;
  for (const Part& part : parts) {
    // Search by name, because other children may have been added or removed. Begin behind the
    // previous part, because several parts can have the same name or none.
    const int index = indexOf(object, part.name, searchFrom);
    if (index < 0) continue;
    stretchChild(*object.at(index), part, *slice, factors);
    searchFrom = index + 1;
  }
}
