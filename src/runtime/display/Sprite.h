#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "runtime/display/DisplayObject.h"
#include "runtime/render/Graphics.h"

// An object that holds others, drawn from the first to the last, and its own vector drawing below
// them.
class Sprite : public DisplayObject {
 public:
  Sprite() = default;
  ~Sprite() override;

  // Whether the pointer finds the children. When not, the sprite itself stands for all of them.
  bool mouseChildren = true;
  // Shows the pointer as a hand.
  bool handCursor = false;

  int count() const { return static_cast<int>(children_.size()); }
  bool empty() const { return children_.empty(); }
  DisplayObject* at(int index) const;             // none outside the range
  int indexOf(const DisplayObject* child) const;  // -1 when it is not here
  // Whether the object is this one or stands anywhere below it.
  bool contains(const DisplayObject* object) const;

  // Puts an object on top or at an index; it leaves its former parent.
  template <class T>
  T& add(const Ref<T>& child) {
    insert(child, count());
    return *child;
  }
  void insert(const Ref<DisplayObject>& child, int index);
  void removeChild(DisplayObject* child);
  void removeChildren();
  void setIndex(DisplayObject* child, int index);
  // Gives another object the place of a child in the order of drawing, and detaches the child.
  void replace(DisplayObject* child, const Ref<DisplayObject>& by);

  // The child with this name, or none.
  DisplayObject* find(std::string_view name) const;
  // The child that must be there: says what is missing when it is not, or is of another kind.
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
