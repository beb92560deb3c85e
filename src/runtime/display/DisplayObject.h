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

// Everything that can be shown. Positions are in the units of the parent; the origin of an object
// is its registration point.
class DisplayObject : public Dispatcher {
 public:
  std::string name;
  // Whether the pointer finds this object. Its children are asked all the same.
  bool mouseEnabled = true;
  // Whether it is on its way out: the pointer passes through it and all below it, and it no longer
  // counts as open.
  bool leaving = false;
  // For what comes or changes by itself: until the player can have seen it, clicks go to what lies
  // below. Each call begins anew, and nothing else that keeps the pointer off ends with it.
  void letClicksThrough(double seconds = 0.4);
  bool unseen() const;  // for as long

  double x() const { return x_; }
  double y() const { return y_; }
  double rotation() const { return rotation_; }  // degrees, clockwise
  double alpha() const { return alpha_; }
  bool visible() const { return visible_; }
  const ColorTransform& color() const { return color_; }
  virtual double scaleX() const { return scaleX_; }
  virtual double scaleY() const { return scaleY_; }
  // The size of the box around the object in its parent. Hidden children count; clips change
  // nothing.
  virtual double width() const;
  virtual double height() const;

  void setX(double x);
  void setY(double y);
  void setPosition(double x, double y);
  void setPosition(Point p) { setPosition(p.x, p.y); }
  Point position() const { return {x_, y_}; }
  // By how much the object shows off its position, for as long as it slides or shakes: whoever lays
  // it out meanwhile need not know.
  Point shift() const { return shift_; }
  void setShift(Point shift);
  // Shows the object smaller around its middle while it is pressed. Only the drawing knows of it.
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
  // Scales the object to the size. One that has no size stays as it is.
  virtual void setWidth(double width);
  virtual void setHeight(double height);
  void setSize(double width, double height) {
    setWidth(width);
    setHeight(height);
  }

  // Shows only what lies inside the rectangle of the object's own coordinates. The pointer finds
  // nothing outside it either.
  void setClip(std::optional<Rect> area);
  const std::optional<Rect>& clip() const { return clip_; }

  Sprite* parent() const { return parent_; }
  Stage* stage() const { return stage_; }
  // Takes the object from its parent, if it has one.
  void detach();

  // From the object's own coordinates to those of its parent, or of the stage.
  Matrix matrix() const;
  Matrix globalMatrix() const;
  Point toGlobal(Point local) const { return globalMatrix().apply(local); }
  Point toLocal(Point global) const { return globalMatrix().inverse().apply(global); }

  // The box around the object: in its own coordinates or in another object's.
  Rect bounds() const;
  Rect bounds(const DisplayObject* space) const;

  // Whether the point of the stage lies in the object's box, or on what it really draws.
  bool hit(Point global, bool exactShape = false) const;

  // A picture of the object as it is now, its own placement and colours left out. The top left
  // corner of its bounds is that of the picture. None for an object without size.
  Ref<Pixels> snapshot(double scale = 1) const;

  // Draws the object into its parent's coordinates.
  void paint(Painter& painter) const;

 protected:
  friend class Sprite;
  friend class Stage;

  // What the object itself draws, in its own coordinates, children included.
  virtual void draw(Painter& painter) const = 0;
  // The box around that.
  virtual Rect contentBounds() const = 0;
  // Whether it is drawn at this point of its own coordinates.
  virtual bool covers(Point local) const { return contentBounds().contains(local); }
  // What the pointer meets at a point of the object's own coordinates, if anything: an object that
  // takes no part in pointer events itself names its parent.
  virtual DisplayObject* pointerTarget(Point local);

  // To be called whenever the object looks different from before.
  void changed() const;
  void appearanceChanged() const;
  Dispatcher* eventParent() const override;

  // Entering (or leaving, with none) a stage; runs for every object below as well.
  virtual void setStage(Stage* stage);

  DisplayObject() = default;
  ~DisplayObject() override;

 private:
  void paintContent(Painter& painter) const;
  Matrix contentMatrix() const;
  // What is shrunk to nothing would have every point inside it.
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
