/*
 * Blends an object's properties in a straight line from their starting values to those in a
 * target. Tween::run() gets one closure that takes a snapshot of the object and another that mixes
 * it with the target, and both share the snapshot. It must be filled before the first mix, because
 * apply() dereferences its values unchecked.
 */
#include "runtime/display/Motion.h"

#include <memory>

namespace {

// Fills every field, so apply() finds a starting value whichever properties the target contains.
Target valuesOf(const DisplayObject& object) {
  return {.x = object.x(),
          .y = object.y(),
          .scaleX = object.scaleX(),
          .scaleY = object.scaleY(),
          .width = object.width(),
          .height = object.height(),
          .rotation = object.rotation(),
          .alpha = object.alpha(),
          .color = object.color()};
}

// From 10 to 30, a progress of 0.25 gives 15. Progress isn't clamped, so 1.5 would give 40.
double between(double from, double to, double progress) { return from + (to - from) * progress; }

ColorTransform between(const ColorTransform& from, const ColorTransform& to, double progress) {
  return {between(from.redMultiplier, to.redMultiplier, progress),
          between(from.greenMultiplier, to.greenMultiplier, progress),
          between(from.blueMultiplier, to.blueMultiplier, progress),
          between(from.redOffset, to.redOffset, progress),
          between(from.greenOffset, to.greenOffset, progress),
          between(from.blueOffset, to.blueOffset, progress)};
}

// Changes the properties that `to` contains.
void apply(DisplayObject& object, const Target& from, const Target& to, double progress) {
  if (to.x) object.setX(between(*from.x, *to.x, progress));
  if (to.y) object.setY(between(*from.y, *to.y, progress));
  if (to.scaleX) object.setScaleX(between(*from.scaleX, *to.scaleX, progress));
  if (to.scaleY) object.setScaleY(between(*from.scaleY, *to.scaleY, progress));
  if (to.width) object.setWidth(between(*from.width, *to.width, progress));
  if (to.height) object.setHeight(between(*from.height, *to.height, progress));
  if (to.rotation) object.setRotation(between(*from.rotation, *to.rotation, progress));
  if (to.alpha) object.setAlpha(between(*from.alpha, *to.alpha, progress));
  if (to.color) object.setColor(between(*from.color, *to.color, progress));
}

}  // namespace

void animate(DisplayObject* object, double seconds, const Target& target, TweenOptions options) {
  const auto from = std::make_shared<Target>();
  // Read the initial values after the delay, because they may change until then.
  const auto begin = [object, from] { *from = valuesOf(*object); };
  // Copies `target`, because the caller's object may be gone when this runs, but shares `from`, so
  // that it sees what `begin` stored.
  const auto advance = [object, from, target](double t) { apply(*object, *from, target, t); };
  Tween::run(object, seconds, begin, advance, std::move(options));
}
