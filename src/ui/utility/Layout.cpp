/*
 * Places, scales, replaces, removes and finds display objects. Layout that depends on the screen
 * starts from shiftOf(), which compares the current screen with the design area. reposition()
 * applies such a shift once, while anchor() and coverScreen() pass a callback to followScreen(),
 * which runs it immediately and after each resize. For removal, removeObject() handles a single
 * object, and destroyObjects() first removes the GameDisplays nested inside it.
 */
#include "ui/utility/Layout.h"

#include <cmath>
#include <limits>
#include <numbers>

#include "Droskans.h"
#include "runtime/art/Art.h"
#include "runtime/core/Numbers.h"
#include "runtime/display/Stage.h"
#include "ui/game/GameDisplay.h"

namespace Util {

namespace {

// Returns the offset between a part of the screen and the same part of the design area.
Point shiftOf(int position) {
  // Left and top are zero because only the far edges and the centre move with the screen size. If
  // the design is 800 wide and the screen 1000, the right edge shifts by 200.
  const double left = 0, top = 0;
  const double right = Droskans::BOUNDS().width - Droskans::DEFAULT_BOUNDS.width;
  const double bottom = Droskans::BOUNDS().height - Droskans::DEFAULT_BOUNDS.height;
  const double centerX = Droskans::CENTER().x - Droskans::DEFAULT_CENTER.x;
  const double centerY = Droskans::CENTER().y - Droskans::DEFAULT_CENTER.y;
  switch (position) {
    case POSITION_TOP_LEFT:
      return {left, top};
    case POSITION_TOP_CENTER:
      return {centerX, top};
    case POSITION_TOP_RIGHT:
      return {right, top};
    case POSITION_CENTER_RIGHT:
      return {right, centerY};
    case POSITION_BOTTOM_RIGHT:
      return {right, bottom};
    case POSITION_BOTTOM_CENTER:
      return {centerX, bottom};
    case POSITION_BOTTOM_LEFT:
      return {left, bottom};
    case POSITION_LEFT_CENTER:
      return {left, centerY};
    case POSITION_CENTER:
      return {centerX, centerY};
    default:
      return {};
  }
}

// Moves an object so that its centre is at a point of its parent. `box` are the object's bounds
// before it was scaled to its present width and height.
void centerAt(DisplayObject& object, Point place, const Rect& box, double width, double height) {
  // The origin's place in the box, from 0 at the upper left to 1 at the lower right.
  const double originX = -box.x / box.width, originY = -box.y / box.height;
  // With box.x = -10 and box.width = 40, originX is 0.25. At a final width of 80 the origin goes
  // 20 left of the place, so the object reaches 40 to either side. The box must not have a zero
  // side, because the shares are divided by it.
  object.setPosition(place.x + (originX - 0.5) * width, place.y + (originY - 0.5) * height);
}

// Removes every GameDisplay inside an object, and the object itself if it is one.
void removeDisplays(DisplayObject& object) {
  // Doesn't descend into a GameDisplay, but leaves its contents to its own remove().
  if (auto* display = dynamic_cast<GameDisplay*>(&object)) return display->remove();
  const auto* holder = dynamic_cast<Sprite*>(&object);
  if (!holder) return;

  // Goes backwards, so that a child that leaves the list doesn't shift the ones still to be
  // visited.
  for (int i = holder->count() - 1; i >= 0; --i) {
    // The child is null if removing one of its siblings has shortened the list.
    if (DisplayObject* child = holder->at(i)) removeDisplays(*child);
  }
}

// Adds the wanted objects below a point to `found`, until it contains `limit` objects.
void findObjects(const Sprite& container, Point global,
                 const std::function<bool(const DisplayObject&)>& wanted, std::size_t limit,
                 std::vector<DisplayObject*>& found) {
  // Starts at the highest index and adds children before their container, so the frontmost objects
  // come first. An object that is hidden or not hit also rules out everything inside it.
  for (int i = container.count() - 1; i >= 0 && found.size() < limit; --i) {
    DisplayObject* object = container.at(i);
    if (!object->visible() || !object->hitShape(global)) continue;
    if (const auto* sprite = dynamic_cast<Sprite*>(object))
      findObjects(*sprite, global, wanted, limit, found);
    // Checks the limit again, because the recursive call may have reached it.
    if (found.size() < limit && wanted(*object)) found.push_back(object);
  }
}

}  // namespace

void followScreen(DisplayObject* owner, std::function<void()> layOut) {
  // Calls the function before moving it into the listener, so state that it keeps, such as
  // `previous` in anchor(), carries over to the first resize.
  layOut();
  Droskans::STAGE()->on(event::resize, owner, [layOut = std::move(layOut)] { layOut(); });
}

// Adds to the current position, so a second call shifts the element again.
void reposition(DisplayObject* element, int position) {
  const Point shift = shiftOf(position);
  element->setPosition(element->x() + shift.x, element->y() + shift.y);
}

void anchor(DisplayObject* element, int position, int parentPosition) {
  // The parent has already moved by its own shift, so only the difference is applied. `previous`
  // is taken back first: with shifts of 100 and then 150, an x of 20 becomes 120 and then 170.
  // Moves made elsewhere in between are kept.
  followScreen(element, [=, previous = Point{}]() mutable {
    const Point own = shiftOf(position), parents = shiftOf(parentPosition);
    const Point shift{own.x - parents.x, own.y - parents.y};
    element->setPosition(element->x() - previous.x + shift.x, element->y() - previous.y + shift.y);
    previous = shift;
  });
}

// Artwork with an irregular edge has a child named "extent", which marks the area that must cover
// the screen.
void coverScreen(DisplayObject* picture, double minScale) {
  followScreen(picture, [picture, minScale] {
    const auto* scene = dynamic_cast<const Sprite*>(picture);
    const DisplayObject* extent = scene ? scene->find("extent") : nullptr;
    const Rect own = extent ? extent->bounds(picture) : picture->bounds();
    const Rect screen = Droskans::BOUNDS();
    // The larger ratio leaves no gap on either axis. Artwork of 1000 x 500 on a screen of 1200 x
    // 700 gets max(1.2, 1.4) = 1.4 and extends beyond the sides.
    picture->setScale(std::max({minScale, screen.width / own.width, screen.height / own.height}));
  });
}

// Stretches the object to the placeholder's size without keeping its ratio. If the placeholder has
// no parent, the object gets the position and size but isn't added anywhere.
void usePlaceHolder(DisplayObject* placeholder, const Ref<DisplayObject>& object) {
  if (!object) return;
  object->setPosition(roundHalfUp(placeholder->x()), roundHalfUp(placeholder->y()));
  object->setSize(roundHalfUp(placeholder->width()), roundHalfUp(placeholder->height()));
  if (placeholder->parent()) placeholder->parent()->replace(placeholder, object);
}

// Like usePlaceHolder(), but the object keeps its own size.
void usePlaceHolderPosition(DisplayObject* placeholder, const Ref<DisplayObject>& object) {
  if (!object) return;
  object->setPosition(roundHalfUp(placeholder->x()), roundHalfUp(placeholder->y()));
  if (placeholder->parent()) placeholder->parent()->replace(placeholder, object);
}

void usePlaceholderResizeWithinBounds(DisplayObject* placeholder, const Ref<DisplayObject>& object,
                                      bool keepRatio) {
  Sprite* parent = placeholder->parent();
  if (!parent) throw std::logic_error("Cannot use placeholder when placeholder parent is null.");
  // Takes over the placeholder's depth. The placeholder stays in the parent, only hidden, and its
  // size and position are still read below.
  parent->insert(object, parent->indexOf(placeholder));
  placeholder->setVisible(false);
  const Rect box = object->bounds();
  // An empty object can't be scaled to a size, and the divisions below and in centerAt() need
  // nonzero sides.
  if (box.empty()) return;

  double scaleX = placeholder->width() / object->width();
  double scaleY = placeholder->height() / object->height();
  // The smaller factor fits both sides: a 40 x 40 object in a 100 x 50 placeholder gets min(2.5,
  // 1.25) and becomes 50 x 50.
  if (keepRatio) scaleX = scaleY = std::min(scaleX, scaleY);
  const double width = object->width() * scaleX;
  const double height = object->height() * scaleY;
  object->setSize(width, height);
  // The object's centre goes to the placeholder's origin, wherever that lies in the placeholder.
  centerAt(*object, placeholder->position(), box, width, height);
}

// Only creates the panel. The caller has to add it and take away the old background.
Ref<Sprite> replaceOldBackgroundWithNew(const DisplayObject& old, bool stroke) {
  Ref<Sprite> panel = Art::create(stroke ? "PanelInteriorStroke" : "PanelInteriorPlain");
  panel->setSize(old.width(), old.height());
  panel->setPosition(old.position());
  return panel;
}

void addToRow(Sprite& row, const Ref<DisplayObject>& object, double gap) {
  // Subtracts the scaled left edge, so that the gap is measured from the visible edge. With a row
  // ending at 100, a gap of 5, bounds().x = -10 and a scale of 2, x is 125 and the edge lies at
  // 105. The first object keeps its x.
  if (!row.empty())
    object->setX(row.bounds().right() + gap - object->bounds().x * object->scaleX());
  row.add(object);
}

// Works like addToRow() along the y axis.
void addToColumn(Sprite& column, const Ref<DisplayObject>& object, double gap) {
  if (!column.empty())
    object->setY(column.bounds().bottom() + gap - object->bounds().y * object->scaleY());
  column.add(object);
}

Point localizePoint(const DisplayObject* target, const DisplayObject* source, Point point) {
  // Converts by way of global coordinates. The zero point returned for a null object looks the
  // same as a real result of (0, 0).
  return target && source ? target->toLocal(source->toGlobal(point)) : Point{};
}

bool isShown(const DisplayObject* object) {
  if (!object || !object->stage()) return false;
  // A hidden ancestor hides the object too, although its own flag stays true.
  for (const DisplayObject* each = object; each; each = each->parent()) {
    if (!each->visible()) return false;
  }
  return true;
}

void enableInput(DisplayObject* object, bool enabled) {
  object->mouseEnabled = enabled;
  if (auto* sprite = dynamic_cast<Sprite*>(object)) sprite->mouseChildren = enabled;
}

void disableInput(DisplayObject* object) { enableInput(object, false); }

// An object that is neither a GameDisplay nor in a parent is left alone, so it gets no second
// close event.
void removeObject(DisplayObject* object) {
  if (!object) return;
  if (auto* display = dynamic_cast<GameDisplay*>(object)) {
    display->remove();
  } else if (object->parent()) {
    const Ref<DisplayObject> keep = object;  // its parent may hold the last reference
    object->detach();
    object->dispatch(event::close);  // GameDisplay::remove() does the same
  }
}

void destroyObjects(DisplayObject* object) {
  if (!object) return;
  const KeepAlive keep;
  // Detaches last, so that the displays are removed while they are still inside the object.
  removeDisplays(*object);
  object->detach();
}

// Each pass takes out the first child, and the next one moves to index 0.
void destroyChildren(Sprite& container) {
  while (!container.empty()) destroyObjects(container.at(0));
}

void click(DisplayObject* object) {
  const KeepAlive keep;
  object->dispatch(MouseEvent(event::click, object->bounds(nullptr).center()));
}

void bringToTop(DisplayObject* object) {
  if (object && object->parent()) object->parent()->setIndex(object, object->parent()->count());
}

// Counts all descendants but not the container: two children, one of which holds three more, give
// 5. A child that isn't a Sprite becomes null in the cast and adds 0 for its contents.
int getDrawCount(const Sprite* container) {
  if (!container) return 0;
  int count = container->count();
  for (int i = 0; i < container->count(); ++i)
    count += getDrawCount(dynamic_cast<const Sprite*>(container->at(i)));
  return count;
}

std::vector<DisplayObject*> getObjectsUnderPoint(
    const Sprite& container, Point global, const std::function<bool(const DisplayObject&)>& wanted,
    int limit) {
  // A limit of zero or less means no limit.
  const std::size_t most = limit > 0 ? limit : std::numeric_limits<std::size_t>::max();
  std::vector<DisplayObject*> found;
  findObjects(container, global, wanted, most, found);
  return found;
}

double getDistance(double x1, double y1, double x2, double y2) {
  return std::hypot(x1 - x2, y1 - y2);
}

double getRotation(double x1, double y1, double x2, double y2) {
  // The angle in degrees of the line from the second point to the first: (0, 10) and (0, 0) give
  // 90.
  return std::atan2(y1 - y2, x1 - x2) * 180 / std::numbers::pi;
}

// With a step of 5, 13 becomes 2.6, then 3, then 15. The step must not be zero.
double roundToNearest(double step, double value) { return roundHalfUp(value / step) * step; }

// Between 0 and 3, increasing values return 0, 1, 2, 3, 2, 1, 0, 1 and so on. `value` must not be
// negative.
int pingPong(int min, int max, int value) {
  const int range = max - min;
  // Avoids dividing by zero below.
  if (range == 0) return min;
  const int distance = value % range;
  // Even passes through the range rise and odd ones fall. For 2 to 5, a value of 4 has distance 1
  // in pass 1 and returns 5 - 1 = 4.
  const bool rises = value / range % 2 == 0;
  return rises ? distance + min : max - distance;
}

}  // namespace Util
