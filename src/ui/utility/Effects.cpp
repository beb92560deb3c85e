#include "ui/utility/Effects.h"

#include <optional>

#include "Droskans.h"
#include "model/character/Character.h"
#include "model/tutorial/TutorialRailManager.h"
#include "runtime/art/Art.h"
#include "runtime/core/Loop.h"
#include "runtime/core/Numbers.h"
#include "ui/game/GameSprite.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Glow.h"
#include "ui/utility/Layout.h"

namespace Util {
namespace {

double red(Color color) { return color >> 16 & 255; }
double green(Color color) { return color >> 8 & 255; }
double blue(Color color) { return color & 255; }

// Animates the object's shift(), an offset that is added to its position.
void slide(DisplayObject* object, double seconds, Point to, TweenOptions options = {}) {
  const auto apply = [object, to, start = std::optional<Point>()](double t) mutable {
    if (!start) start = object->shift();  // in the first step, when the delay is over
    object->setShift({start->x + (to.x - start->x) * t, start->y + (to.y - start->y) * t});
  };
  Tween::run(object, seconds, nullptr, apply, std::move(options));
}

void finishSlidingOut(DisplayObject* object, bool destroy) {
  object->setShift({});
  if (destroy) {
    removeObject(object);
  } else {
    object->leaving = false;  // it may be shown again
    object->detach();
  }
}

// Fades an object out and then detaches it.
void fadeAway(DisplayObject* object, double seconds) {
  object->leaving = true;
  animate(object, seconds, {.alpha = 0}, {.done = [object] { object->detach(); }});
}

constexpr Name highlightEnd{"highlightEnd"};

// Returns an owner for listeners and tweens that must end when `object` dispatches `end` or is
// destroyed.
Ref<Object> ownerUntil(Name end, DisplayObject* object) {
  const auto owner = make<Object>();
  // This listener keeps the owner alive until endBonds() removes the listener.
  object->on(end, owner, [owner] { owner->endBonds(); });
  return owner;
}

Glow* glowOf(const DisplayObject* object) {
  return getChildByClass<Glow>(dynamic_cast<const Sprite*>(object));
}

// Adds a transparent rectangle as large as the screen.
Ref<Sprite> screenShade(Sprite* container, Color color) {
  auto shade = make<Sprite>();
  const Rect bounds = Droskans::BOUNDS();
  shade->graphics().fill(color);
  shade->graphics().rect(0, 0, bounds.width, bounds.height);
  shade->setAlpha(0);
  container->add(shade);
  return shade;
}

// Returns a disc that fades out at its edge.
Ref<Sprite> softDisc(double radius, Color color) {
  constexpr double fadeStart = 230.0 / 255;  // share of the radius
  auto disc = make<Sprite>();
  Graphics& graphics = disc->graphics();
  graphics.radialGradient({{color, 1, 0}, {color, 0.95, fadeStart}, {color, 0, 1}}, {0, 0}, radius);
  graphics.circle(0, 0, radius);
  graphics.detail = 128 / radius;  // a low resolution is enough for a soft gradient
  return disc;
}

// Enlarges an object while it fades out, and then detaches it.
void burst(DisplayObject* object) {
  object->leaving = true;
  animate(object, 0.35, {.scaleX = 1.5, .scaleY = 1.5, .alpha = 0},
          {.ease = ease::backIn, .done = [object] { object->detach(); }});
}

constexpr const char* badgeName = "badge";

Ornament& addBadge(Sprite& object) {
  auto& badge = object.add(make<Ornament>());
  badge.name = badgeName;
  Art::fill(badge, "Badge");
  badge.setScale(0);
  animate(&badge, 0.35, {.scaleX = 1, .scaleY = 1}, {.ease = ease::backOut});
  return badge;
}

}  // namespace

Color RGBToHex(int r, int g, int b) { return r << 16 | g << 8 | b; }

Color ARGBToHex(int a, int r, int g, int b) {
  return static_cast<Color>(a) << 24 | RGBToHex(r, g, b);
}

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

void adjustColor(DisplayObject* object, double amount, Color color) {
  const double rest = 1 - amount;
  const double redOffset = roundHalfUp(red(color) * amount);
  const double greenOffset = roundHalfUp(green(color) * amount);
  const double blueOffset = roundHalfUp(blue(color) * amount);
  object->setColor({rest, rest, rest, redOffset, greenOffset, blueOffset});
}

void colorize(DisplayObject* object, Color color) {
  object->setColor({red(color) / 255.0, green(color) / 255.0, blue(color) / 255.0});
}

// Like adjustColor(), but the object also keeps the colour offsets that it had before.
void addColor(DisplayObject* object, double amount, Color color) {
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
  if (!object) return;
  Tween::stop(object);
  object->setShift({});
}

void tweenIn(DisplayObject* object, const SlideIn& in) {
  Tween::stop(object);

  // The offsets say how much the start differs from the object's current position and scale.
  object->setAlpha(0);
  object->setShift({in.dx, in.dy});
  object->setScaleX(object->scaleX() + in.dScale);
  object->setScaleY(object->scaleY() + in.dScale);

  // `in.scale` and `in.alpha` are the values at the end.
  const double seconds = TWEEN_DURATION * in.durationFactor;
  slide(object, seconds, {});  // to its own position
  animate(object, seconds, {.scaleX = in.scale, .scaleY = in.scale, .alpha = in.alpha});
}

// Does nothing if the object is disabled.
void tweenOut(DisplayObject* object, const SlideOut& out) {
  const auto* sprite = dynamic_cast<GameSprite*>(object);
  const bool isDisabled = sprite && sprite->disabled();
  if (!object->parent() || isDisabled) return;

  const double seconds = TWEEN_DURATION * out.durationFactor;
  const double endScale = out.scale + out.dScale;
  Tween::stop(object);
  object->leaving = true;
  slide(object, seconds, {out.dx, out.dy});
  animate(object, seconds, {.scaleX = endScale, .scaleY = endScale, .alpha = 0},
          {.done = [object, destroy = out.destroy] { finishSlidingOut(object, destroy); },
           .stopped = [object] { object->leaving = false; }});
}

void fadeIn(DisplayObject* object, double seconds, double delay) {
  object->setAlpha(0);
  animate(object, seconds, {.alpha = 1}, {.delay = delay});
}

void fadeInAfterMoment(DisplayObject* object) {
  constexpr double seconds = 0.5, delay = 0.4;
  fadeIn(object, seconds, delay);
}

// Shows an object by shrinking it to its final scale.
void zoomIn(DisplayObject* object, double scale, std::function<void()> done) {
  constexpr double startFactor = 1.5;
  object->setScale(startFactor * scale);
  object->setAlpha(0);
  animate(object, 0.5, {.alpha = 1}, {.ease = ease::backOut});
  animate(object, 0.5, {.scaleX = scale, .scaleY = scale},
          {.ease = ease::backInOut, .done = std::move(done)});
}

// Moves the object right and left in five steps, which together take three eighths of `duration`.
// Ignores very short durations.
void shake(DisplayObject* object, double duration, double amplitude) {
  constexpr double tooShort = 0.25;
  if (duration <= tooShort) return;

  object->setShift({});
  const double step = 0.075 * duration;
  double delay = 0;
  for (double offset : {8.0, -6.0, 4.0, -2.0}) {
    slide(object, step, {offset * amplitude, 0}, {.delay = delay, .ease = ease::linear});
    delay += step;
  }
  slide(object, step, {}, {.delay = delay});  // back to the object's position
}

void highlight(DisplayObject* object) {
  disableHighlight(object);
  // The object can't own the tween, because tweenIn() and similar functions stop all tweens of the
  // object.
  const Ref<Object> pulse = ownerUntil(highlightEnd, object);
  for (Name type : {event::press, event::close})
    object->on(type, pulse, [object] { disableHighlight(object); });

  constexpr double darkest = 0, brightest = 40, seconds = 0.5;
  Tween::value(pulse, darkest, brightest, seconds,
               [object](double offset) { offsetColorTransform(object, offset); },
               {.ease = ease::linear, .reverse = true});
}

void disableHighlight(DisplayObject* object) {
  object->dispatch(highlightEnd);
  object->setColor({});
}

Ref<Glow> makeGlow(DisplayObject* object, const GlowLook& look) {
  return object ? make<Glow>(object, look) : nullptr;
}

Glow* addGlow(DisplayObject* object, const GlowLook& look) {
  auto* holder = dynamic_cast<Sprite*>(object);
  if (!holder) return nullptr;
  removeGlow(object);
  return &holder->add(makeGlow(object, look));
}

// If `highlightToo` is true, the object itself pulses as well.
void glow(DisplayObject* object, DisplayObject* trigger, bool highlightToo, const GlowLook& look) {
  Glow* added = addGlow(object, look);
  if (!added) return;

  if (!trigger) trigger = object;
  for (Name type : {event::press, event::close})
    trigger->once(type, added, [added] { added->remove(); });
  if (highlightToo) highlight(object);
}

void removeGlow(DisplayObject* object) {
  if (Glow* glow = glowOf(object)) glow->remove();
}

void clearPriorTutorialHighlightedObject() {
  const Character* player = Character::current();
  if (!player || !player->railManager()) return;
  TutorialRail* rail = player->railManager()->getActiveRail();
  if (!rail) return;

  removeGlow(rail->lastHighlightedObject.get());
  rail->lastHighlightedObject = {};
}

void setGlow(DisplayObject* object, bool on, const GlowLook& look) {
  if (!on)
    removeGlow(object);
  else if (!glowOf(object))
    addGlow(object, look);
}

void setBadge(Sprite* object, bool on, const BadgeLook& look) {
  auto* badge = dynamic_cast<Ornament*>(object->find(badgeName));
  if (!on) return removeObject(badge);
  if (!badge) badge = &addBadge(*object);

  constexpr double fromTop = 6;
  const Rect box = object->bounds();
  badge->setPosition(box.right() - look.fromRight, box.y + fromTop);
  badge->child("mark").setVisible(look.text.empty());
  badge->child("disc").setVisible(!look.text.empty());
  setFittedText(badge->child<TextField>("countTxt"), look.text);
}

void flashScreenToWhite(Sprite* container) { flashScreenToColor(container, 0xF2F1D0); }

void flashScreenToColor(Sprite* container, Color color, double time, double backTime) {
  DisplayObject* shade = screenShade(container, color);
  animate(shade, time, {.alpha = 1}, {.done = [=] { fadeAway(shade, backTime); }});
}

void fadeScreenToColor(Sprite* container, const ScreenFade& fade) {
  const Ref<Sprite> shade = screenShade(container, fade.color);
  if (fade.centered) shade->setPosition(-shade->width() / 2, -shade->height() / 2);
  animate(shade, fade.seconds, {.alpha = 1});
}

// Shows a circle that grows and turns at the centre of the screen, and then bursts.
void flashyCircle(Sprite* container, double radius, double delay, Color color) {
  DisplayObject* circle = &container->add(softDisc(radius, color));
  circle->setPosition(Droskans::CENTER());
  circle->setAlpha(0);
  circle->setScale(0.3);
  animate(circle, 0.5, {.scaleX = 1.1, .scaleY = 1.1, .rotation = 275, .alpha = 1},
          {.delay = delay, .done = [circle] { burst(circle); }});
}

}  // namespace Util
