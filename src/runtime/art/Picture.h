#pragma once

#include <memory>
#include <optional>

#include "runtime/art/Drawing.h"
#include "runtime/art/Slice.h"
#include "runtime/display/Sprite.h"

// Shows a drawing behind its children. A named picture receives pointer events wherever something
// is drawn. An unnamed picture passes them to its parent.
class Picture : public Sprite {
 public:
  enum class Role { named, scenery };

  Picture(std::shared_ptr<const Drawing> drawing, Role role, std::optional<Slice> slice = {});

  // Fixed resolution in pixels per unit, or 0 to match the size on the screen.
  double detail = 0;

 protected:
  void draw(Painter& painter) const override;
  Rect contentBounds() const override;
  bool covers(Point local) const override;
  DisplayObject* pointerTarget(Point local) override;

 private:
  void drawWithoutChildren(Painter& painter, Point stretch) const;
  double scaleFor(const Painter& painter) const;
  const Raster* rasterFor(const Painter& painter, Point stretch) const;
  void drawSliced(Painter& painter, const Raster& raster, Point stretch) const;
  bool drawnAt(Point local) const;
  Point stretch() const;

  std::shared_ptr<const Drawing> drawing_;
  Role role_;
  std::optional<Slice> slice_;
};
