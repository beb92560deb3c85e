#pragma once

#include <memory>
#include <optional>
#include <string>

#include "runtime/core/Dispatcher.h"
#include "runtime/core/Geometry.h"
#include "runtime/display/Events.h"

class Painter;
class Pixels;
class Sprite;
class Stage;

// Base class of everything that can be shown. Positions are in the parent's coordinates. The origin
// of the object's own coordinates is its registration point.
class DisplayObject : public Dispatcher {
 public:
  std::string name;
  // Whether the object itself receives pointer events. This doesn't affect its children.
  bool mouseEnabled = true;
  // True while the object is disappearing. It no longer counts as open, and the pointer ignores it.
  bool leaving = false;
  // Lets clicks pass through the object for a while. Use this for objects that appear unexpectedly,
  // because the player may be about to click something behind them.
  void letClicksThrough(double seconds = 0.4);
  bool unseen() const;  // true while clicks pass through the object

  double x() const { return x_; }
  double y() const { return y_; }
  double rotation() const { return rotation_; }  // degrees, clockwise
  double alpha() const { return alpha_; }
  bool visible() const { return visible_; }
  const ColorTransform& color() const { return color_; }
  virtual double scaleX() const { return scaleX_; }
  virtual double scaleY() const { return scaleY_; }
  // The size of the object's bounding box in its parent. Hidden children are included, and clipping
  // is ignored.
  virtual double width() const;
  virtual double height() const;

  void setX(double x);
  void setY(double y);
  void setPosition(double x, double y);
  void setPosition(Point p) { setPosition(p.x, p.y); }
  Point position() const { return {x_, y_}; }
  // An additional offset, for example for animations. x() and y() don't include it.
  Point shift() const { return shift_; }
  void setShift(Point shift);
  // A scale factor that makes the object smaller while it is pressed. It only affects drawing.
  double squeeze() const { return squeeze_; }
  void setSqueeze(double factor);
  void setRotation(double degrees);
  void setAlpha(double alpha);
  virtual void setVisible(bool visible);
  void setColor(const ColorTransform& color);
  virtual void setScaleX(double scale);
  virtual void setScaleY(double scale);
  void setScale(double scale) {
    setScaleX(scale);
    setScaleY(scale);
  }
  // Scales the object to this size. Has no effect if the object is empty.
  virtual void setWidth(double width);
  virtual void setHeight(double height);
  void setSize(double width, double height) {
    setWidth(width);
    setHeight(height);
  }

  // Hides everything outside this rectangle, which is in the object's own coordinates. The pointer
  // ignores the hidden parts.
  void setClip(std::optional<Rect> area);
  const std::optional<Rect>& clip() const { return clip_; }

  Sprite* parent() const { return parent_; }
  Stage* stage() const { return stage_; }
  // Removes the object from its parent, if it has one.
  void detach();

  // Return the transformation from the object's own coordinates to those of its parent, or of the
  // stage.
  Matrix matrix() const;
  Matrix globalMatrix() const;
  Point toGlobal(Point local) const { return globalMatrix().apply(local); }
  Point toLocal(Point global) const { return globalMatrix().inverse().apply(global); }

  // Returns the bounding box in the object's own coordinates or in those of another object.
  Rect bounds() const;
  Rect bounds(const DisplayObject* space) const;

  // True if a point of the stage is inside the bounding box.
  bool hit(Point global) const;
  // True if the object is drawn at a point of the stage.
  bool hitShape(Point global) const;

  // Returns a picture of the object, or null if the object is empty or too large. Ignores its
  // position, rotation, scale and colour.
  Ref<Pixels> snapshot(double scale = 1) const;

  // Draws the object in its parent's coordinates.
  void paint(Painter& painter) const;

 protected:
  friend class Sprite;
  friend class Stage;

  // Draws the object and its children in its own coordinates.
  virtual void draw(Painter& painter) const = 0;
  // Returns the bounding box of everything that draw() draws.
  virtual Rect contentBounds() const = 0;
  // True if something is drawn at this point of the object's own coordinates.
  virtual bool covers(Point local) const { return contentBounds().contains(local); }
  // Returns the object that receives pointer events at this point, or null.
  virtual DisplayObject* pointerTarget(Point local);

  // Must be called whenever the object looks different.
  void changed() const;
  void appearanceChanged() const;
  Dispatcher* eventParent() const override;

  // Called when the object or one of its ancestors is added to a stage or removed from it. `stage`
  // is null after a removal.
  virtual void setStage(Stage* stage);

  DisplayObject() = default;
  ~DisplayObject() override;

 private:
  void paintContent(Painter& painter) const;
  Matrix contentMatrix() const;
  // True if the object can't be seen at this point, because it is clipped or has a scale of 0.
  bool hides(Point local) const {
    return !scaleX_ || !scaleY_ || (clip_ && !clip_->contains(local));
  }
  bool takesPointer() const;

  double x_ = 0, y_ = 0, scaleX_ = 1, scaleY_ = 1, rotation_ = 0, sin_ = 0, cos_ = 1, alpha_ = 1;
  Point shift_;
  double squeeze_ = 1;
  bool visible_ = true;
  double seenAt_ = 0;
  ColorTransform color_;
  std::optional<Rect> clip_;
  Sprite* parent_ = nullptr;
  Stage* stage_ = nullptr;
};
