#include "runtime/display/Motion.h"

#include <memory>
#include <vector>

void animate(DisplayObject* object, double seconds, const Target& target, TweenOptions options) {
  struct Change {
    double from, to;
    void (DisplayObject::*set)(double);
  };
  struct State {
    std::vector<Change> changes;
    ColorTransform color;
  };
  auto state = std::make_shared<State>();
  const auto begin = [object, target, state] {
    const auto add = [&](const std::optional<double>& to, double from,
                         void (DisplayObject::*set)(double)) {
      if (to) state->changes.push_back({from, *to, set});
    };
    add(target.x, object->x(), &DisplayObject::setX);
    add(target.y, object->y(), &DisplayObject::setY);
    add(target.scaleX, object->scaleX(), &DisplayObject::setScaleX);
    add(target.scaleY, object->scaleY(), &DisplayObject::setScaleY);
    add(target.width, object->width(), &DisplayObject::setWidth);
    add(target.height, object->height(), &DisplayObject::setHeight);
    add(target.rotation, object->rotation(), &DisplayObject::setRotation);
    add(target.alpha, object->alpha(), &DisplayObject::setAlpha);
    state->color = object->color();
  };
  const auto apply = [object, target, state](double t) {
    const auto between = [t](double from, double to) { return from + (to - from) * t; };
    for (const Change& change : state->changes)
      (object->*change.set)(between(change.from, change.to));
    if (!target.color) return;
    const ColorTransform &from = state->color, &to = *target.color;
    object->setColor(
        {between(from.redMultiplier, to.redMultiplier),
         between(from.greenMultiplier, to.greenMultiplier),
         between(from.blueMultiplier, to.blueMultiplier), between(from.redOffset, to.redOffset),
         between(from.greenOffset, to.greenOffset), between(from.blueOffset, to.blueOffset)});
  };
  Tween::run(object, seconds, begin, apply, std::move(options));
}
