#include "ui/utility/DragAndDrop.h"

#include <cmath>

#include "Droskans.h"
#include "runtime/display/Stage.h"
#include "ui/game/GameContainer.h"
#include "ui/utility/RowList.h"
#include "ui/utility/Slot.h"

namespace {

// Distance at which a press becomes a drag. This is less than the swipe threshold of ScrollBar, so
// that drags are recognised first.
constexpr double threshold = 8;

RowList* listAround(const DisplayObject& object) {
  for (Sprite* at = object.parent(); at; at = at->parent()) {
    if (auto* list = dynamic_cast<RowList*>(at)) return list;
  }
  return nullptr;
}

// True if the player scrolls the list around an object, instead of dragging the object out of it.
// `distance` is how far the pointer has moved along each axis.
bool scrollsList(const DisplayObject& object, Point distance) {
  RowList* list = listAround(object);
  if (!list || !list->scrollBar().listensForSwipe()) return false;
  const bool everythingFits = list->atStart() && list->atEnd();
  if (everythingFits) return false;

  if (list->horizontal()) {
    // Players also drag tiles diagonally out of a horizontal list, so scroll the list only if the
    // movement is almost horizontal.
    return distance.x > 4 * distance.y;
  }
  return distance.y > 2 * distance.x;
}

// Follows the pointer from press to release. During a drag, it moves a copy of the object and
// covers the screen to block other input.
class Gesture : public GameSprite {
 public:
  Gesture(DisplayObject& source, const Drag& drag, Point start)
      : source_(&source), drag_(drag), start_(Droskans::CONTAINER()->toLocal(start)) {
    name = "drag";
    Droskans::STAGE()->on(event::move, this, &Gesture::onMove);
    Droskans::STAGE()->on(event::release, this, &Gesture::onRelease);
    source.on(event::fromStage, this, &Gesture::remove);
  }

  void remove() override {
    if (copy_ && source_) source_->setAlpha(sourceAlpha_);
    copy_ = nullptr;
    GameSprite::remove();
  }

 private:
  void onMove(const MouseEvent& event) {
    const Point at = Droskans::CONTAINER()->toLocal(event.stage);
    if (!copy_) {
      const Point distance{std::fabs(at.x - start_.x), std::fabs(at.y - start_.y)};
      if (std::hypot(distance.x, distance.y) <= threshold) return;
      if (!scrollsList(*source_.get(), distance)) startDragging();
      if (!copy_) return remove();
    }

    const Rect pointer{at.x, at.y, 0, 0};
    Util::fitInto(*copy_, pointer, Fit::none);
  }

  void startDragging() {
    const Ref<DisplayObject> copy = drag_.copy();
    const bool cancelled = !copy || isRemoved();  // drag_.copy() may have removed the source
    if (cancelled) return;

    copy_ = copy;
    if (RowList* list = listAround(*source_.get())) list->scrollBar().stopSwipe();
    sourceAlpha_ = source_->alpha();
    source_->setAlpha(0.3 * sourceAlpha_);
    addBGCantCloseByClickingOutside();
    mouseChildren = false;
    add(copy_);
  }

  void onRelease(const MouseEvent& event) {
    const bool wasDragging = copy_;
    remove();
    if (wasDragging) drag_.dropped(event.stage);
  }

  const Weak<DisplayObject> source_;
  const Drag drag_;
  const Point start_;
  Ref<DisplayObject> copy_;  // null until the press becomes a drag
  double sourceAlpha_ = 1;
};

}  // namespace

void Util::makeDraggable(DisplayObject* object, Drag drag) {
  object->on(event::press, object, [object, drag = std::move(drag)](const MouseEvent& event) {
    if (!object->stage()) return;  // another press listener may have removed it
    Droskans::CONTAINER()->addToLayer(make<Gesture>(*object, drag, event.stage),
                                      GameContainer::LAYER_DRAG);
  });
}

bool Util::liesOn(Point at, const DisplayObject& target) {
  if (!target.stage() || !target.hit(at)) return false;
  for (const DisplayObject* each = &target; each; each = each->parent()) {
    const bool isCutOff = each->clip() && !each->clip()->contains(each->toLocal(at));
    if (!each->visible() || isCutOff) return false;
  }
  return true;
}
