#pragma once

#include <functional>
#include <string>

#include "runtime/display/Motion.h"
#include "runtime/display/Sprite.h"

class Glow;

// Colour effects, glows and movements shared by all screens.
namespace Util {

constexpr double TWEEN_DURATION = 0.5;        // seconds
constexpr double TWEEN_POSITION_OFFSET = 20;  // distance that windows slide when they open or close
constexpr double TWEEN_SCALE_OFFSET = 0.15;
constexpr Color PALE_YELLOW = 0xFFFFCC;
constexpr Color LIGHT_GREEN = 0xB6F06A, GREEN = 0x46A822, LIGHT_RED = 0xFF6A5A;

Color RGBToHex(int r, int g, int b);
Color ARGBToHex(int a, int r, int g, int b);
Color interpolateColor(Color from, Color to, double t);
// Brightens the object, or darkens it if the offset is negative.
void offsetColorTransform(DisplayObject* object, double offset);
// Blends the object with a colour. An amount of 0 removes any tint, and 1 shows only the colour.
void adjustColor(DisplayObject* object, double amount = 1, Color color = 0);
void addColor(DisplayObject* object, double amount = 1, Color color = 0);
// Tints grey artwork with a colour and keeps its shading.
void colorize(DisplayObject* object, Color color);
// Turns the object white for a moment.
void flash(DisplayObject* object);

// Parameters of tweenIn() and tweenOut(). Offsets are relative to the object's position. Both also
// set the object's scale, so pass `scale` if it isn't 1.
struct SlideIn {
  double dx = 0, dy = 0, dScale = 0, alpha = 1, scale = 1, durationFactor = 1;
};
struct SlideOut {
  double dx = 0, dy = 0, dScale = 0, scale = 1, durationFactor = 1;
  bool destroy = true;  // whether to destroy the object or only detach it
};
void tweenIn(DisplayObject* object, const SlideIn& slide = {});
// Marks the object as `leaving` while it slides out.
void tweenOut(DisplayObject* object, const SlideOut& slide = {});
// Stops all movements. An object that was sliding or shaking returns to its position immediately.
void stopTween(DisplayObject* object);
void fadeIn(DisplayObject* object, double seconds, double delay = 0);
// Fades in a loading indicator after a delay, so that it doesn't flicker when loading is quick.
void fadeInAfterMoment(DisplayObject* object);
void zoomIn(DisplayObject* object, double scale = 1, std::function<void()> done = {});
void shake(DisplayObject* object, double duration = 1, double amplitude = 1);

// Makes the object's brightness pulse until the object is pressed or closed.
void highlight(DisplayObject* object);
void disableHighlight(DisplayObject* object);

struct GlowLook {
  double blur = 14, strength = 2;
  Color color = PALE_YELLOW;
  bool inner = false;
};
// Creates a glow in the object's coordinates without adding it to the display. Returns null if
// `object` is null.
Ref<Glow> makeGlow(DisplayObject* object, const GlowLook& look = {});
// Adds a pulsing glow to a sprite. Returns null if `object` is not a sprite.
Glow* addGlow(DisplayObject* object, const GlowLook& look = {});
// Adds a glow that disappears when `trigger` is pressed or closed. By default, the trigger is the
// object itself.
void glow(DisplayObject* object, DisplayObject* trigger = nullptr, bool highlightToo = true,
          const GlowLook& look = {});
void removeGlow(DisplayObject* object);
// Removes the glow from the object that the tutorial highlighted last.
void clearPriorTutorialHighlightedObject();
void setGlow(DisplayObject* object, bool on, const GlowLook& look = {});

struct BadgeLook {
  std::string text = {};  // an exclamation mark if empty
  double fromRight = 6;   // distance from the badge's centre to the object's right edge
};
// Shows or hides a badge at the object's upper right corner.
void setBadge(Sprite* object, bool on, const BadgeLook& look = {});

void flashScreenToWhite(Sprite* container);
void flashScreenToColor(Sprite* container, Color color, double time = 0.75, double backTime = 0.35);
struct ScreenFade {
  double seconds = 1;
  Color color = 0;
  bool centered = false;  // set this if the container's origin is the centre of the screen
};
void fadeScreenToColor(Sprite* container, const ScreenFade& fade);
void flashyCircle(Sprite* container, double radius, double delay = 0, Color color = 0xF2F1D0);

}  // namespace Util
