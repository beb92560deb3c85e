#pragma once

#include <functional>
#include <string>

#include "runtime/display/Motion.h"
#include "runtime/display/Sprite.h"

class Glow;

// Tints, glows and movements that every screen shares.
namespace Util {

constexpr double TWEEN_DURATION = 0.5;        // seconds of a slide
constexpr double TWEEN_POSITION_OFFSET = 20;  // how far windows slide in and out
constexpr double TWEEN_SCALE_OFFSET = 0.15;
constexpr Color PALE_YELLOW = 0xFFFFCC;
constexpr Color LIGHT_GREEN = 0xB6F06A, GREEN = 0x46A822, LIGHT_RED = 0xFF6A5A;

// Colours
Color RGBToHex(int r, int g, int b);
Color ARGBToHex(int a, int r, int g, int b);
Color interpolateColor(Color from, Color to, double t);
// Brighter or darker by the same on every channel; multipliers stay.
void offsetColorTransform(DisplayObject* object, double offset);
// Blends towards a colour: 0 clears any tint, 1 leaves nothing but the colour.
void adjustColor(DisplayObject* object, double amount = 1, Color color = 0);
void addColor(DisplayObject* object, double amount = 1, Color color = 0);
// Gives grey artwork a colour, and keeps its light and shade.
void colorize(DisplayObject* object, Color color);
// A short white flash.
void flash(DisplayObject* object);

// Slides. They move an object by its shift(), so however they follow each other it comes to rest at
// its own place. They set its scale and alpha, too. What slides out is `leaving`.
struct SlideIn {
  double dx = 0, dy = 0, dScale = 0, alpha = 1, scale = 1, durationFactor = 1;
};
struct SlideOut {
  double dx = 0, dy = 0, dScale = 0, scale = 1, durationFactor = 1;
  bool destroy = true;  // else the object is only taken off the display
};
void tweenIn(DisplayObject* object, const SlideIn& slide = {});
void tweenOut(DisplayObject* object, const SlideOut& slide = {});
// Ends every movement; an object that slid or shook is at its place at once.
void stopTween(DisplayObject* object);
void fadeIn(DisplayObject* object, double seconds, double delay = 0);
// For what says that one has to wait. Most waits are over before it shows, and nothing flickers.
void fadeInAfterMoment(DisplayObject* object);
void zoomIn(DisplayObject* object, double scale = 1, std::function<void()> done = {});
void shake(DisplayObject* object, double duration = 1, double amplitude = 1);

// A pulse of brightness until the object is pressed or closed. It disturbs no movement.
void highlight(DisplayObject* object);
void disableHighlight(DisplayObject* object);

struct GlowLook {
  double blur = 14, strength = 2;
  Color color = PALE_YELLOW;
  bool inner = false;
};
// A glow that is not shown yet, in the object's coordinates.
Ref<Glow> makeGlow(DisplayObject* object, const GlowLook& look = {});
// A pulsing glow around a sprite, until removeGlow.
Glow* addGlow(DisplayObject* object, const GlowLook& look = {});
// The same until the trigger (the object itself when none is given) is pressed or closed.
void glow(DisplayObject* object, DisplayObject* trigger = nullptr, bool highlightToo = true,
          const GlowLook& look = {});
void removeGlow(DisplayObject* object);
// Ends the glow of what the tutorial pointed at last.
void clearPriorTutorialHighlightedObject();
// A glow that is on or off.
void setGlow(DisplayObject* object, bool on, const GlowLook& look = {});

// A mark at the upper right corner that tells that something waits: "!", or the text, such as a
// count. Its middle lies so far from the right edge.
void setBadge(Sprite* object, bool on, const std::string& text = {}, double fromRight = 6);

// Flashes and fades over the whole screen.
void flashScreenToWhite(Sprite* container);
void flashScreenToColor(Sprite* container, Color color, double time = 0.75, double backTime = 0.35);
void fadeScreenToColor(Sprite* container, double seconds, Color color, bool centered = false);
void flashyCircle(Sprite* container, double radius, double delay = 0, Color color = 0xF2F1D0);

}  // namespace Util
