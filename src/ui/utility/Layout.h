#pragma once

#include <functional>
#include <vector>

#include "runtime/display/Sprite.h"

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
// The same, now and whenever the screen changes its size. Once for each element, which may be moved
// in between. One whose parent is anchored too names where that is.
void anchor(DisplayObject* element, int position, int parentPosition = POSITION_TOP_LEFT);
// For a layout that no anchor gives: calls now and whenever the screen changes its size.
void followScreen(DisplayObject* owner, std::function<void()> layOut);
// Scales a picture whose middle stands at that of the screen so that it covers it, in every size.
// Scenery that is drawn to reach beyond the design area has a least scale of 1.
void coverScreen(DisplayObject* picture, double minScale = 0);

// Puts an object in the place, the order and, unless told otherwise, the size of a placeholder,
// which is taken out.
void usePlaceHolder(DisplayObject* placeholder, const Ref<DisplayObject>& object,
                    bool resize = true);
// Fits an object into the box of a placeholder whose origin is its centre. The placeholder stays,
// hidden.
void usePlaceholderResizeWithinBounds(DisplayObject* placeholder, const Ref<DisplayObject>& object,
                                      bool keepRatio = true);

// An inner panel in the place of a plain background; where it goes is up to the caller.
Ref<Sprite> replaceOldBackgroundWithNew(const DisplayObject& old, bool stroke = false);

// Adds an object to the right of what a container holds, or below it. The first stays where it is.
void addToRow(Sprite& row, const Ref<DisplayObject>& object, double gap = 0);
void addToColumn(Sprite& column, const Ref<DisplayObject>& object, double gap = 0);

// A point of one object's coordinates in another's; the origin when either object is missing.
Point localizePoint(const DisplayObject* target, const DisplayObject* source, Point point = {});

// Whether an object is on the stage, with nothing hidden that holds it. False for none.
bool isShown(const DisplayObject* object);

// Whether the object and its children take the pointer.
void setInput(DisplayObject* object, bool on);

// Takes an object off the display in the way that its kind asks for. Game sprites and clips end
// with it, also without a parent.
void removeObject(DisplayObject* object);
// Takes an object off the display and removes every game sprite and clip in it, however deep.
void destroyObjects(DisplayObject* object);
// A click as the player's: it rises to the parents. It arrives even where no pointer could.
void click(DisplayObject* object);
// Takes away for good all that a container holds.
void destroyChildren(Sprite& container);
// Above all others of its parent.
void bringToTop(DisplayObject* object);
int getDrawCount(const Sprite* container);
// What shows at a point of the stage and is wanted, from the topmost object down, each before what
// holds it. With a limit, the first ones.
std::vector<DisplayObject*> getObjectsUnderPoint(
    const Sprite& container, Point global, const std::function<bool(const DisplayObject&)>& wanted,
    int limit = 0);

double getDistance(double x1, double y1, double x2, double y2);
double getRotation(double x1, double y1, double x2, double y2);  // degrees from the second point
double roundToNearest(double step, double value);
inline bool isOdd(int number) { return number % 2 != 0; }
inline bool isEven(int number) { return number % 2 == 0; }
// The value folded back and forth between the bounds.
int pingPong(int min, int max, int value);

}  // namespace Util
