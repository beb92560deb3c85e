#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "runtime/display/DisplayObject.h"
#include "runtime/render/Graphics.h"

// A display object that contains others. They are drawn from first to last, in front of the
// sprite's own vector graphics.
class Sprite : public DisplayObject {
 public:
  Sprite() = default;
  ~Sprite() override;

  // Whether the children receive pointer events. If not, the sprite receives them instead.
  bool mouseChildren = true;
  // Whether the pointer becomes a hand over the sprite.
  bool handCursor = false;

  int count() const { return static_cast<int>(children_.size()); }
  bool empty() const { return children_.empty(); }
  DisplayObject* at(int index) const;             // null if out of range
  int indexOf(const DisplayObject* child) const;  // -1 if it isn't a child
  // True if the object is the sprite itself or anywhere inside it.
  bool contains(const DisplayObject* object) const;

  // Adds an object in front of all others, or at an index. It is removed from its previous parent.
  template <class T>
  T& add(const Ref<T>& child) {
    insert(child, count());
    return *child;
  }
  void insert(const Ref<DisplayObject>& child, int index);
  void removeChild(DisplayObject* child);
  void removeChildren();
  void setIndex(DisplayObject* child, int index);
  // Replaces a child with another object at the same index.
  void replace(DisplayObject* child, const Ref<DisplayObject>& by);

  // Returns the child with this name, or null.
  DisplayObject* find(std::string_view name) const;
  // Returns the child with this name. Throws if it doesn't exist or has another type.
  template <class T = DisplayObject>
  T& child(std::string_view name) const {
    T* found = dynamic_cast<T*>(find(name));
    if (!found) missing(name);
    return *found;
  }

  Graphics& graphics();

 protected:
  void draw(Painter& painter) const override;
  Rect contentBounds() const override;
  bool covers(Point local) const override;
  DisplayObject* pointerTarget(Point local) override;
  void setStage(Stage* stage) override;

 private:
  friend class DisplayObject;
  [[noreturn]] void missing(std::string_view name) const;

  std::vector<Ref<DisplayObject>> children_;
  std::unique_ptr<Graphics> graphics_;
};
