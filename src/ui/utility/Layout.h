#pragma once

#include <functional>
#include <vector>

#include "runtime/display/Sprite.h"

// Helpers to position, find and remove display objects.
namespace Util {

// Part of the screen to which an element is anchored.
enum Position {
  POSITION_TOP_LEFT,
  POSITION_TOP_CENTER,
  POSITION_TOP_RIGHT,
  POSITION_CENTER_RIGHT,
  POSITION_BOTTOM_RIGHT,
  POSITION_BOTTOM_CENTER,
  POSITION_BOTTOM_LEFT,
  POSITION_LEFT_CENTER,
  POSITION_CENTER
};

// Moves an element from its position in the design area to the matching position on the screen.
// Call it only once per element.
void reposition(DisplayObject* element, int position);
// Keeps an element anchored to a part of the screen when the screen size changes. Call it only once
// per element. If the parent is anchored too, pass its position as `parentPosition`.
void anchor(DisplayObject* element, int position, int parentPosition = POSITION_TOP_LEFT);
// Calls `layOut` now and whenever the screen size changes, for layouts that anchor() can't express.
void followScreen(DisplayObject* owner, std::function<void()> layOut);
// Scales a centred picture so that it always covers the screen. `minScale` is the smallest scale to
// use.
void coverScreen(DisplayObject* picture, double minScale = 0);

// Replaces a placeholder with an object at the same position and depth, and with the same size.
void usePlaceHolder(DisplayObject* placeholder, const Ref<DisplayObject>& object);
// Like usePlaceHolder(), but the object keeps its own size.
void usePlaceHolderPosition(DisplayObject* placeholder, const Ref<DisplayObject>& object);
// Scales an object to fit a placeholder, and hides the placeholder. The origin of the placeholder
// must be its centre.
void usePlaceholderResizeWithinBounds(DisplayObject* placeholder, const Ref<DisplayObject>& object,
                                      bool keepRatio = true);

// Returns a new panel with the size and position of an old background. The caller adds the panel to
// the display.
Ref<Sprite> replaceOldBackgroundWithNew(const DisplayObject& old, bool stroke = false);

// Adds an object after the existing ones in a row or column. The first object keeps its position.
void addToRow(Sprite& row, const Ref<DisplayObject>& object, double gap = 0);
void addToColumn(Sprite& column, const Ref<DisplayObject>& object, double gap = 0);

// Converts a point from the source's coordinates to the target's. Returns the origin if either
// object is null.
Point localizePoint(const DisplayObject* target, const DisplayObject* source, Point point = {});

// True if the object is on the stage and neither it nor any of its parents is hidden.
bool isShown(const DisplayObject* object);

// Set whether the object and its children receive pointer events.
void enableInput(DisplayObject* object, bool enabled = true);
void disableInput(DisplayObject* object);

// Removes an object from the display. Calls GameDisplay::remove() if the object has that method.
void removeObject(DisplayObject* object);
// Detaches an object and removes every GameDisplay inside it.
void destroyObjects(DisplayObject* object);
// Simulates a click on an object, even if it is hidden or covered.
void click(DisplayObject* object);
void destroyChildren(Sprite& container);
void bringToTop(DisplayObject* object);
int getDrawCount(const Sprite* container);
// Returns the visible objects at a point on the stage that match `wanted`, topmost first. Children
// come before their parents. `limit` is the maximum number of objects, or 0 for no limit.
std::vector<DisplayObject*> getObjectsUnderPoint(
    const Sprite& container, Point global, const std::function<bool(const DisplayObject&)>& wanted,
    int limit = 0);

double getDistance(double x1, double y1, double x2, double y2);
// Returns the direction from the second point to the first, in degrees.
double getRotation(double x1, double y1, double x2, double y2);
double roundToNearest(double step, double value);
inline bool isOdd(int number) { return number % 2 != 0; }
inline bool isEven(int number) { return number % 2 == 0; }
// Returns a number that moves back and forth between `min` and `max` as `value` increases.
int pingPong(int min, int max, int value);

}  // namespace Util
