#include "runtime/display/Sprite.h"

#include <algorithm>
#include <typeinfo>

// True if an object is a sprite that contains the other object.
static bool holds(const DisplayObject* object, const DisplayObject* other) {
  const auto* sprite = dynamic_cast<const Sprite*>(object);
  return sprite && sprite->contains(other);
}

Sprite::~Sprite() {
  for (const auto& child : children_) child->parent_ = nullptr;
}

DisplayObject* Sprite::at(int index) const {
  return index >= 0 && index < count() ? children_[index].get() : nullptr;
}

int Sprite::indexOf(const DisplayObject* child) const {
  const auto found = std::find(children_.begin(), children_.end(), child);
  return found == children_.end() ? -1 : static_cast<int>(found - children_.begin());
}

bool Sprite::contains(const DisplayObject* object) const {
  while (object && object != this) object = object->parent();
  return object != nullptr;
}

void Sprite::insert(const Ref<DisplayObject>& child, int index) {
  if (!child) return;
  if (holds(child, this)) throw std::logic_error("an object can't contain itself");
  if (child->parent_ == this) {
    setIndex(child, index);
    return;
  }

  // Copy the reference, because detach() deletes it if it is in the previous parent's list.
  const Ref<DisplayObject> keep = child;
  keep->detach();
  // A listener that was told about the removal may have added the child to another sprite, or this
  // sprite to the child.
  const bool movedByListener = keep->parent_ || holds(keep, this);
  if (movedByListener) return;

  children_.insert(children_.begin() + std::clamp(index, 0, count()), keep);
  keep->parent_ = this;
  changed();
  keep->setStage(stage());
}

void Sprite::removeChild(DisplayObject* child) {
  if (!child || child->parent_ != this) return;
  const Ref<DisplayObject> keep = child;  // the list may hold the last reference

  children_.erase(children_.begin() + indexOf(child));
  child->parent_ = nullptr;
  changed();

  child->dispatch(event::removed);
  // If a listener has added the child to another sprite, that sprite has already set its stage.
  const bool addedByListener = child->parent_ != nullptr;
  if (!addedByListener) child->setStage(nullptr);
}

void Sprite::removeChildren() {
  const auto current = children_;
  for (auto child = current.rbegin(); child != current.rend(); ++child) removeChild(*child);
}

void Sprite::setIndex(DisplayObject* child, int index) {
  const int from = indexOf(child);
  if (from < 0) return;
  const Ref<DisplayObject> moved = children_[from];
  children_.erase(children_.begin() + from);
  children_.insert(children_.begin() + std::clamp(index, 0, count()), moved);
  changed();
}

void Sprite::replace(DisplayObject* child, const Ref<DisplayObject>& by) {
  if (indexOf(child) < 0 || child == by) return;
  const Ref<DisplayObject> keep = child;
  by->detach();
  insert(by, indexOf(child));
  removeChild(child);
}

DisplayObject* Sprite::find(std::string_view name) const {
  for (const auto& child : children_) {
    if (child->name == name) return child;
  }
  return nullptr;
}

void Sprite::missing(std::string_view name) const {
  throw std::runtime_error("no matching child \"" + std::string(name) + "\" in " +
                           (this->name.empty() ? typeid(*this).name() : this->name));
}

Graphics& Sprite::graphics() {
  if (!graphics_) graphics_ = std::make_unique<Graphics>();
  changed();  // the caller is about to draw something
  return *graphics_;
}

void Sprite::draw(Painter& painter) const {
  if (graphics_) graphics_->paint(painter);
  for (const auto& child : children_) child->paint(painter);
}

Rect Sprite::contentBounds() const {
  Rect box = graphics_ ? graphics_->bounds() : Rect{};
  for (const auto& child : children_)
    box = box.united(child->matrix().apply(child->contentBounds()));
  return box;
}

bool Sprite::covers(Point local) const {
  for (const auto& child : children_) {
    if (!child->visible_) continue;
    const Point inChild = child->matrix().inverse().apply(local);
    if (!child->hides(inChild) && child->covers(inChild)) return true;
  }
  return graphics_ && graphics_->contains(local);
}

DisplayObject* Sprite::pointerTarget(Point local) {
  if (!mouseChildren) {
    // The pointer hits the whole sprite, even where only a child is drawn.
    const bool isHit = mouseEnabled && covers(local);
    return isHit ? this : nullptr;
  }

  // Later children are in front of earlier ones.
  for (int i = count() - 1; i >= 0; --i) {
    DisplayObject& child = *children_[i];
    if (!child.takesPointer()) continue;
    const Point inChild = child.matrix().inverse().apply(local);
    const bool isHidden = child.hides(inChild);
    if (isHidden) continue;
    if (DisplayObject* target = child.pointerTarget(inChild)) return target;
  }

  const bool hitsOwnDrawing = mouseEnabled && graphics_ && graphics_->contains(local);
  return hitsOwnDrawing ? this : nullptr;
}

void Sprite::setStage(Stage* stage) {
  DisplayObject::setStage(stage);
  const auto current = children_;
  for (const auto& child : current) {
    if (child->parent_ == this) child->setStage(this->stage());
  }
}
