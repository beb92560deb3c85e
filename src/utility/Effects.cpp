/*
 * Moves, tints, highlights and glows display objects, and covers a container with a fading color.
 * Slides and shakes go through displace(), which remembers each object's resting place in the
 * shared list displaced, so that a movement that is interrupted or overlaps another can still lead
 * home. The list highlights holds the owners of the listeners that end a highlight at the next
 * press or close event. A glow is a sibling below its target, and removeGlow() searches for it
 * there.
 */
#include "utility/Effects.h"

#include <memory>
#include <vector>

#include "Droskans.h"
#include "runtime/core/Loop.h"
#include "runtime/core/Numbers.h"
#include "ui/game/GameSprite.h"
#include "ui/utility/Glow.h"
#include "utility/Layout.h"

namespace Util {
namespace {

double red(Color color) { return color >> 16 & 255; }
double green(Color color) { return color >> 8 & 255; }
double blue(Color color) { return color & 255; }

// An object that slides or shakes: it belongs at home and stands off it for the moment. Whoever
// moves it meanwhile moves its home.
struct Displaced {
  Weak<DisplayObject> object;
  // shown is where displace() last put the object. If the object is elsewhere, other code has
  // moved it.
  Point home, shown;
};
std::vector<Displaced> displaced;

// Returns the object's entry, or a new one whose home is the current position. Moves by other code
// shift home: with home at 100 and shown at 130, an object found at 150 gets its home at 120. The
// reference is valid only until displaced changes.
Displaced& displacement(DisplayObject* object) {
  std::erase_if(displaced, [](const Displaced& each) { return !each.object; });
  for (Displaced& each : displaced) {
    if (each.object != object) continue;
    each.home.x += object->x() - each.shown.x;
    each.home.y += object->y() - each.shown.y;
    each.shown = object->position();
    return each;
  }
  return displaced.emplace_back(object, object->position(), object->position());
}

void displace(DisplayObject* object, Point by) {
  Displaced& at = displacement(object);
  at.shown = {at.home.x + by.x, at.home.y + by.y};
  object->setPosition(at.shown);
  // An object at home needs no entry. The next displacement takes its position at that time as
  // home.
  if (by == Point{})
    std::erase_if(displaced, [&](const Displaced& each) { return each.object == object; });
}

void slide(DisplayObject* object, double seconds, Point to, TweenOptions options = {}) {
  // The callbacks are copies, so they share the starting offset through a pointer. It is measured
  // in begin and not here, because a delayed slide has to continue from where the slides before it
  // have left the object.
  const auto from = std::make_shared<Point>();
  const auto begin = [=] {
    const Displaced& at = displacement(object);
    *from = {at.shown.x - at.home.x, at.shown.y - at.home.y};
  };
  const auto apply = [=](double t) {
    displace(object, {from->x + (to.x - from->x) * t, from->y + (to.y - from->y) * t});
  };
  Tween::run(object, seconds, begin, apply, std::move(options));
}

// Owns what ends a highlight.
struct Highlight : Object {
  explicit Highlight(DisplayObject* object) : object(object) {}
  Weak<DisplayObject> object;
};
std::vector<Ref<Highlight>> highlights;

void forgetHighlight(DisplayObject* object) {
  std::erase_if(highlights,
                [&](const auto& each) { return !each->object || each->object == object; });
}

Ref<Sprite> screenShade(Sprite* container, Color color) {
  auto shade = make<Sprite>();
  const Rect bounds = Droskans::BOUNDS();
  shade->graphics().fill(color);
  shade->graphics().rect(0, 0, bounds.width, bounds.height);
  shade->setAlpha(0);
  container->add(shade);
  return shade;
}

}  // namespace

// Each part must be from 0 to 255, or its bits run into the other parts.
Color RGBToHex(int r, int g, int b) { return r << 16 | g << 8 | b; }

Color interpolateColor(Color from, Color to, double t) {
  Color mixed = 0;
  for (int shift = 0; shift < 32; shift += 8) {
    const double channel = (from >> shift & 255) * (1 - t) + (to >> shift & 255) * t;
    mixed |= (static_cast<Color>(toInt(channel)) & 255) << shift;
  }
  return mixed;
}

void offsetColorTransform(DisplayObject* object, double offset) {
  ColorTransform color = object->color();
  color.redOffset = color.greenOffset = color.blueOffset = offset;
  object->setColor(color);
}

// Replaces the object's color transform. For 0.25 of 0xFF8000, the multipliers become 0.75 and the
// offsets 64, 32 and 0. With an amount of 1, only the new color is left.
void adjustColor(DisplayObject* object, double amount, Color color) {
  const double rest = 1 - amount;
  object->setColor({rest, rest, rest, roundHalfUp(red(color) * amount),
                    roundHalfUp(green(color) * amount), roundHalfUp(blue(color) * amount)});
}

void addColor(DisplayObject* object, double amount, Color color) {
  // adjustColor() overwrites the transform, so the old offsets are saved first. Only offsets add
  // up; the multipliers are those of the new color.
  const ColorTransform before = object->color();
  adjustColor(object, amount, color);
  ColorTransform sum = object->color();
  sum.redOffset += before.redOffset;
  sum.greenOffset += before.greenOffset;
  sum.blueOffset += before.blueOffset;
  object->setColor(sum);
}

void flash(DisplayObject* object) {
  if (!object) return;
  offsetColorTransform(object, 255);
  Loop::later(0.05, object, [object] { offsetColorTransform(object, 0); });
}

void stopTween(DisplayObject* object) {
  if (object) Tween::stop(object);
}

void tweenIn(DisplayObject* object, const SlideIn& in) {
  const double seconds = TWEEN_DURATION * in.durationFactor;
  stopTween(object);
  object->setAlpha(0);
  object->setScaleX(object->scaleX() + in.dScale);
  object->setScaleY(object->scaleY() + in.dScale);
  // The jump is measured from home, even if a stopped slide has left the object elsewhere. With
  // home at 200 and a dx of -50, the object starts at 150 and ends at 200.
  displace(object, {in.dx, in.dy});
  slide(object, seconds, {});
  animate(object, seconds, {.scaleX = in.scale, .scaleY = in.scale, .alpha = in.alpha});
}

// An object without a parent or a disabled GameSprite is left as it is, even if it should be
// destroyed.
void tweenOut(DisplayObject* object, const SlideOut& out) {
  if (!object->parent()) return;
  if (auto* sprite = dynamic_cast<GameSprite*>(object); sprite && sprite->disabled()) return;
  const double seconds = TWEEN_DURATION * out.durationFactor, scale = out.scale + out.dScale;
  setInput(object, false);
  stopTween(object);
  slide(object, seconds, {out.dx, out.dy});
  animate(object, seconds, {.scaleX = scale, .scaleY = scale, .alpha = 0},
          {.done = [object, destroy = out.destroy] {
            // Takes the invisible object home, so that it has its usual position when it is shown
            // again. Its scale and alpha stay as the animation left them.
            displace(object, {});
            if (destroy) return removeObject(object);
            setInput(object, true);
            object->detach();
          }});
}

void zoomIn(DisplayObject* object, double scale, std::function<void()> done) {
  object->setScale(1.5 * scale);
  object->setAlpha(0);
  // Alpha and scale need separate animations because their easing differs. The callback belongs to
  // the scale.
  animate(object, 0.5, {.alpha = 1}, {.ease = ease::backOut});
  animate(object, 0.5, {.scaleX = scale, .scaleY = scale},
          {.ease = ease::backInOut, .done = std::move(done)});
}

void shake(DisplayObject* object, double duration, double amplitude) {
  if (duration <= 0.25) return;
  displace(object, {});
  // The five steps fill only 0.375 of the duration. For 1 second, they start at 0, 0.075, 0.15,
  // 0.225 and 0.3 seconds, and the object is home at 0.375.
  const double step = 0.075 * duration;
  double delay = 0;
  for (double swing : {8.0, -6.0, 4.0, -2.0}) {
    slide(object, step, {swing * amplitude, 0}, {.delay = delay, .ease = ease::linear});
    delay += step;
  }
  slide(object, step, {}, {.delay = delay});
}

void highlight(DisplayObject* object) {
  stopTween(object);
  highlightNoStopTween(object);
}

void highlightNoStopTween(DisplayObject* object) {
  // Releases the owner of an earlier highlight, so that an object has one owner at most.
  forgetHighlight(object);
  object->setColor({});
  animate(object, 0.5, {.color = ColorTransform{1, 1, 1, 40, 40, 40}},
          {.ease = ease::linear, .reverse = true});
  const Ref<Highlight>& owner = highlights.emplace_back(make<Highlight>(object));
  for (Name type : {event::press, event::close})
    object->once(type, owner, [object] { disableHighlight(object); });
}

void disableHighlight(DisplayObject* object) {
  forgetHighlight(object);
  // The tween has to stop before the color is reset, or its next step would tint the object again.
  stopTween(object);
  object->setColor({});
}

Ref<Glow> makeGlow(DisplayObject* object, const GlowLook& look) {
  if (!object || (!object->stage() && !object->parent())) return {};
  return make<Glow>(object, look);
}

Glow* addGlow(DisplayObject* object, const GlowLook& look) {
  if (!object || !object->parent()) return nullptr;
  removeGlow(object);
  const Ref<Glow> glow = makeGlow(object, look);
  // Inserting at the object's own index puts the glow directly below it. From here on the parent
  // has to keep the glow alive, because the caller gets a plain pointer.
  object->parent()->insert(glow, object->parent()->indexOf(object));
  glow->followTarget();
  return glow;
}

void glow(DisplayObject* object, DisplayObject* trigger, bool highlightToo, const GlowLook& look) {
  Glow* glow = addGlow(object, look);
  if (!glow) return;
  DisplayObject* ends = trigger ? trigger : object;
  for (Name type : {event::press, event::close}) ends->once(type, glow, [glow] { glow->remove(); });
  if (highlightToo) highlightNoStopTween(object);
}

void removeGlow(DisplayObject* object) {
  if (!object || !object->parent()) return;
  // Searches all the way down, because other children may have been inserted between the glow and
  // the object.
  for (int i = object->parent()->indexOf(object) - 1; i >= 0; --i) {
    auto* glow = dynamic_cast<Glow*>(object->parent()->at(i));
    if (glow && glow->target() == object) {
      glow->remove();
      return;
    }
  }
}

void flashScreenToWhite(Sprite* container) { flashScreenToColor(container, 0xF2F1D0); }

void flashScreenToColor(Sprite* container, Color color, double time, double backTime) {
  DisplayObject* shade = screenShade(container, color);
  animate(shade, time, {.alpha = 1}, {.done = [shade, backTime] {
            animate(shade, backTime, {.alpha = 0}, {.done = [shade] { shade->detach(); }});
          }});
}

// The shade stays in the container after the fade. Centering suits a container whose origin is in
// the middle of the screen.
void fadeScreenToColor(Sprite* container, double seconds, Color color, bool centered) {
  const Ref<Sprite> shade = screenShade(container, color);
  if (centered) shade->setPosition(-shade->width() / 2, -shade->height() / 2);
  animate(shade, seconds, {.alpha = 1});
}

void flashyCircle(Sprite* container, double radius, double delay, Color color) {
  const auto circle = make<Sprite>();
  // The color is almost solid up to 0.9 of the radius, and then fades to nothing at the edge.
  circle->graphics().radialGradient({{color, 1, 0}, {color, 0.95, 230.0 / 255}, {color, 0, 1}},
                                    {0, 0}, radius);
  circle->graphics().circle(0, 0, radius);
  circle->setPosition(Droskans::CENTER());
  circle->setAlpha(0);
  circle->setScale(0.3);
  container->add(circle);
  DisplayObject* burst = circle;
  // Grows from 0.3 to 1.1 in 0.5 seconds, and then to 1.5 while fading out for 0.35, so the circle
  // is gone 0.85 seconds after the delay.
  animate(burst, 0.5, {.scaleX = 1.1, .scaleY = 1.1, .rotation = 275, .alpha = 1},
          {.delay = delay, .done = [burst] {
             animate(burst, 0.35, {.scaleX = 1.5, .scaleY = 1.5, .alpha = 0},
                     {.ease = ease::backIn, .done = [burst] { burst->detach(); }});
           }});
}

}  // namespace Util
