#pragma once

#include "runtime/display/Sprite.h"
#include "runtime/render/Pixels.h"

class Bitmap;

// Placing things on the screen, and taking them off it.
namespace Util {

// Which part of a wider or taller screen an element belongs to.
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

// Moves an element that was laid out for the design area along with its edge or centre. Each call
// moves it again.
void reposition(DisplayObject* element, int position);

// Puts an object in the place, the order and, unless told otherwise, the size of a placeholder,
// which is taken out.
void usePlaceHolder(DisplayObject* placeholder, const Ref<DisplayObject>& object,
                    bool resize = true);
// Fits an object into the box of a placeholder whose origin is its centre. The placeholder stays,
// hidden.
void usePlaceholderResizeWithinBounds(DisplayObject* placeholder, const Ref<DisplayObject>& object,
                                      bool keepRatio = true);

// A point of one object's coordinates in another's; the origin when either object is missing.
Point localizePoint(const DisplayObject* target, const DisplayObject* source, Point point = {});

// Whether the object and its children take the pointer.
void setInput(DisplayObject* object, bool on);

// Takes an object off the display in the way that its kind asks for. One without a parent is left
// alone.
void removeObject(DisplayObject* object);
int getDrawCount(const Sprite* container);

// A smooth picture of the object, placed where it covers the object in its own coordinates.
Ref<Bitmap> getBitmap(const DisplayObject& object);

double getDistance(double x1, double y1, double x2, double y2);
// The value folded back and forth between the bounds.
int pingPong(int min, int max, int value);

}  // namespace Util
