#include "ui/utility/Slot.h"

#include <algorithm>

#include "ui/assets/ImageLoader.h"
#include "ui/utility/Layout.h"

namespace Util {
namespace {

// Destroys the contents of a placeholder. It keeps its bounds, because its area is drawn on the
// placeholder itself.
Sprite& emptied(DisplayObject& placeholder) {
  auto& holder = dynamic_cast<Sprite&>(placeholder);
  destroyChildren(holder);
  return holder;
}

}  // namespace

void fitInto(DisplayObject& object, const Rect& box, Fit fit) {
  const Rect own = object.bounds();
  if (fit != Fit::none && !own.empty()) {
    double scale = std::min(box.width / own.width, box.height / own.height);
    if (fit == Fit::shrink) scale = std::min(scale, 1.0);
    object.setScaleX(std::copysign(scale, object.scaleX()));  // a mirrored object stays mirrored
    object.setScaleY(scale);
  }

  const Point middle = own.empty() ? Point{} : own.center();
  object.setPosition(box.center().x - middle.x * object.scaleX(),
                     box.center().y - middle.y * object.scaleY());
}

Rect vacate(DisplayObject& placeholder) { return emptied(placeholder).bounds(); }

void showIn(DisplayObject& placeholder, const Ref<DisplayObject>& object, Fit fit) {
  if (object) object->detach();  // it may already be in this placeholder
  Sprite& holder = emptied(placeholder);
  if (!object) return;
  fitInto(*object, holder.bounds(), fit);
  holder.add(object);
}

ImageLoader* showPicture(DisplayObject& placeholder, const std::string& path) {
  Sprite& holder = emptied(placeholder);
  if (path.empty()) return nullptr;

  const Rect box = holder.bounds();
  auto& picture = holder.add(make<ImageLoader>(
      path, ImageLoader::Options{.width = box.width, .height = box.height, .keepRatio = true}));
  picture.setPosition(box.center());
  return &picture;
}

}  // namespace Util
