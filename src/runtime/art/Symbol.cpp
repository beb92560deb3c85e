#include "runtime/art/Symbol.h"

#include <stdexcept>

#include "runtime/art/Picture.h"
#include "runtime/display/TextField.h"

Ref<DisplayObject> Part::create() const {
  const Ref<DisplayObject> object = make();
  object->name = name;
  // A text field that fits its text may have moved its left edge, so keep that offset.
  const double shrunk = dynamic_cast<TextField*>(object.get()) ? object->x() * scaleX : 0;
  object->setPosition(x + shrunk, y);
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

void Group::fill(Sprite& object) const {
  if (kind == Kind::button) {
    auto* button = dynamic_cast<StateButton*>(&object);
    if (!button) throw std::logic_error("the symbol is a button, but its object isn't");
    for (const Part& part : parts) {
      const Ref<DisplayObject> look = part.create();
      button->setState(*stateNamed(part.name), static_cast<Sprite*>(look.get()));
    }
    return;
  }
  for (const Part& part : parts) object.add(part.create());
  if (kind == Kind::clip) {
    auto* clip = dynamic_cast<Clip*>(&object);
    if (!clip) throw std::logic_error("the symbol has frames, but its object isn't a clip");
    clip->setTimeline(timeline);
  }
}

void Group::stretch(Sprite& object, double width, double height) const {
  if (!slice) throw std::logic_error("the symbol can't be stretched");
  const double stretchX = width / slice->box.width, stretchY = height / slice->box.height;
  const Side across = slice->across(stretchX), down = slice->down(stretchY);
  auto* button = dynamic_cast<StateButton*>(&object);
  int next = 0;
  for (const Part& part : parts) {
    DisplayObject* child = nullptr;
    if (button) {
      child = button->state(*stateNamed(part.name));
      if (child) part.group->stretch(static_cast<Sprite&>(*child), width, height);
      continue;
    }
    // Search by name, because other children may have been added or removed.
    for (int i = next; i < object.count() && !child; ++i) {
      if (object.at(i)->name != part.name) continue;
      child = object.at(i);
      next = i + 1;
    }
    if (!child) continue;
    if (part.name.empty() && dynamic_cast<Picture*>(child)) {
      child->setScaleX(stretchX);
      child->setScaleY(stretchY);
    } else if (part.edges) {
      const Rect& box = *part.edges;
      Rect shown{across.shown(box.x), down.shown(box.y)};
      shown.width = across.shown(box.right()) - shown.x;
      shown.height = down.shown(box.bottom()) - shown.y;
      if (part.keepsHeight)
        shown = {shown.x, shown.center().y - box.height / 2, shown.width, box.height};
      child->setPosition(shown.x + (part.x - box.x) * shown.width / box.width,
                         shown.y + (part.y - box.y) * shown.height / box.height);
      child->setSize(shown.width, shown.height);
    } else {
      child->setPosition(across.shown(part.x), down.shown(part.y));
    }
  }
}
