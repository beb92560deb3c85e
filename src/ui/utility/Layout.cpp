#include "ui/utility/Layout.h"

#include <cmath>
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
  const double dw = Droskans::BOUNDS().width - Droskans::DEFAULT_BOUNDS.width;
  const double dh = Droskans::BOUNDS().height - Droskans::DEFAULT_BOUNDS.height;
  const double dx = Droskans::CENTER().x - Droskans::DEFAULT_CENTER.x;
  const double dy = Droskans::CENTER().y - Droskans::DEFAULT_CENTER.y;
  const Point shifts[] = {{0, 0},   {dx, 0}, {dw, 0}, {dw, dy}, {dw, dh},
                          {dx, dh}, {0, dh}, {0, dy}, {dx, dy}};
  return position < 0 || position > POSITION_CENTER ? Point{} : shifts[position];
}

}  // namespace

void followScreen(DisplayObject* owner, std::function<void()> layOut) {
  layOut();
  Droskans::STAGE()->on(event::resize, owner, [layOut = std::move(layOut)] { layOut(); });
}

void reposition(DisplayObject* element, int position) {
  const Point shift = shiftOf(position);
  element->setPosition(element->x() + shift.x, element->y() + shift.y);
}

void anchor(DisplayObject* element, int position, int parentPosition) {
  followScreen(element, [=, moved = Point{}]() mutable {
    const Point own = shiftOf(position), parents = shiftOf(parentPosition);
    const Point shift{own.x - parents.x, own.y - parents.y};
    element->setPosition(element->x() - moved.x + shift.x, element->y() - moved.y + shift.y);
    moved = shift;
  });
}

// Artwork with an irregular edge has a child named "extent", which marks the area that must cover
// the screen.
void coverScreen(DisplayObject* picture, double minScale) {
  followScreen(picture, [picture, minScale] {
    const auto* scene = dynamic_cast<const Sprite*>(picture);
    const DisplayObject* extent = scene ? scene->find("extent") : nullptr;
    const Rect own = extent ? extent->bounds(picture) : picture->bounds(),
               screen = Droskans::BOUNDS();
    picture->setScale(std::max({minScale, screen.width / own.width, screen.height / own.height}));
  });
}

void usePlaceHolder(DisplayObject* placeholder, const Ref<DisplayObject>& object) {
  if (!object) return;
  object->setPosition(roundHalfUp(placeholder->x()), roundHalfUp(placeholder->y()));
  object->setSize(roundHalfUp(placeholder->width()), roundHalfUp(placeholder->height()));
  if (placeholder->parent()) placeholder->parent()->replace(placeholder, object);
}

void usePlaceHolderPosition(DisplayObject* placeholder, const Ref<DisplayObject>& object) {
  if (!object) return;
  object->setPosition(roundHalfUp(placeholder->x()), roundHalfUp(placeholder->y()));
  if (placeholder->parent()) placeholder->parent()->replace(placeholder, object);
}

void usePlaceholderResizeWithinBounds(DisplayObject* placeholder, const Ref<DisplayObject>& object,
                                      bool keepRatio) {
  Sprite* parent = placeholder->parent();
  if (!parent) throw std::logic_error("Cannot use placeholder when placeholder parent is null.");
  parent->insert(object, parent->indexOf(placeholder));
  placeholder->setVisible(false);
  const Rect box = object->bounds();
  if (box.empty()) return;
  double scaleX = placeholder->width() / object->width();
  double scaleY = placeholder->height() / object->height();
  if (keepRatio) scaleX = scaleY = std::min(scaleX, scaleY);
  const double width = object->width() * scaleX, height = object->height() * scaleY;
  object->setSize(width, height);
  object->setPosition(placeholder->x() + (-box.x / box.width - 0.5) * width,
                      placeholder->y() + (-box.y / box.height - 0.5) * height);
}

Ref<Sprite> replaceOldBackgroundWithNew(const DisplayObject& old, bool stroke) {
  Ref<Sprite> panel = Art::create(stroke ? "PanelInteriorStroke" : "PanelInteriorPlain");
  panel->setSize(old.width(), old.height());
  panel->setPosition(old.position());
  return panel;
}

void addToRow(Sprite& row, const Ref<DisplayObject>& object, double gap) {
  if (!row.empty())
    object->setX(row.bounds().right() + gap - object->bounds().x * object->scaleX());
  row.add(object);
}

void addToColumn(Sprite& column, const Ref<DisplayObject>& object, double gap) {
  if (!column.empty())
    object->setY(column.bounds().bottom() + gap - object->bounds().y * object->scaleY());
  column.add(object);
}

Point localizePoint(const DisplayObject* target, const DisplayObject* source, Point point) {
  return target && source ? target->toLocal(source->toGlobal(point)) : Point{};
}

bool isShown(const DisplayObject* object) {
  if (!object || !object->stage()) return false;
  for (; object; object = object->parent())
    if (!object->visible()) return false;
  return true;
}

void enableInput(DisplayObject* object, bool enabled) {
  object->mouseEnabled = enabled;
  if (auto* sprite = dynamic_cast<Sprite*>(object)) sprite->mouseChildren = enabled;
}

void disableInput(DisplayObject* object) { enableInput(object, false); }

void removeObject(DisplayObject* object) {
  if (!object) return;
  if (auto* display = dynamic_cast<GameDisplay*>(object)) {
    display->remove();
  } else if (object->parent()) {
    const Ref<DisplayObject> keep = object;
    object->detach();
    object->dispatch(event::close);
  }
}

void destroyObjects(DisplayObject* object) {
  if (!object) return;
  const KeepAlive keep;
  const auto tearDown = [](const auto& self, DisplayObject& each) -> void {
    if (auto* display = dynamic_cast<GameDisplay*>(&each)) return display->remove();
    const auto* holder = dynamic_cast<Sprite*>(&each);
    // Check the count each time, because removing a child may also remove its siblings.
    for (int i = holder ? holder->count() - 1 : -1; i >= 0; i = std::min(i, holder->count()) - 1)
      self(self, *holder->at(i));
  };
  tearDown(tearDown, *object);
  object->detach();
}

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

int getDrawCount(const Sprite* container) {
  int count = 0;
  for (int i = 0; container && i < container->count(); ++i)
    count += 1 + getDrawCount(dynamic_cast<const Sprite*>(container->at(i)));
  return count;
}

std::vector<DisplayObject*> getObjectsUnderPoint(
    const Sprite& container, Point global, const std::function<bool(const DisplayObject&)>& wanted,
    int limit) {
  std::vector<DisplayObject*> found;
  const auto full = [&] { return limit > 0 && static_cast<int>(found.size()) >= limit; };
  const auto search = [&](const auto& self, const Sprite& holder) -> void {
    for (int i = holder.count() - 1; i >= 0 && !full(); --i) {
      DisplayObject* object = holder.at(i);
      if (!object->visible() || !object->hitShape(global)) continue;
      if (const auto* sprite = dynamic_cast<Sprite*>(object)) self(self, *sprite);
      if (!full() && wanted(*object)) found.push_back(object);
    }
  };
  search(search, container);
  return found;
}

double getDistance(double x1, double y1, double x2, double y2) {
  return std::hypot(x1 - x2, y1 - y2);
}

double getRotation(double x1, double y1, double x2, double y2) {
  return std::atan2(y1 - y2, x1 - x2) * 180 / std::numbers::pi;
}

double roundToNearest(double step, double value) { return roundHalfUp(value / step) * step; }

int pingPong(int min, int max, int value) {
  const int range = max - min;
  if (range == 0) return min;
  const int rest = value % range;
  return value / range % 2 == 0 ? rest + min : max - rest;
}

}  // namespace Util
