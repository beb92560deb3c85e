#pragma once

#include <memory>

#include "runtime/core/Geometry.h"
#include "runtime/render/Pixels.h"

// Draws pictures and rectangles with OpenGL ES, in the order of the calls. Display objects push
// their own position and colours, and then draw in their own coordinates.
class Painter {
 public:
  // Returns the program's only painter. It draws into the window or, if there is no window, into
  // pictures in memory.
  static Painter& shared();

  // Everything that is drawn between begin and end goes to the screen or into a new picture.
  void beginScreen(int width, int height);
  void endScreen();
  void beginPicture(int width, int height);
  Ref<Pixels> endPicture();
  // Returns what was last drawn on the screen. The image is lost once a visible window has shown
  // it.
  Ref<Pixels> screen() const;

  // Objects that are upright and have the stage's own scale are moved to the nearest whole pixel.
  void push(const Matrix& matrix, const ColorTransform& color, double alpha);
  void pop();

  // Combines everything that an object draws between these calls into one picture. The object's
  // alpha then applies to the whole picture, so its layers don't show through each other.
  void beginGroup();
  void endGroup();

  // Hides everything outside the rectangle until popClip() is called. If the rectangle is rotated,
  // its bounding box is used instead.
  void pushClip(const Rect& area);
  void popClip();

  void picture(const Pixels& pixels, const Rect& to);
  // Draws a part of the picture, which is given in pixels.
  void picture(const Pixels& pixels, const Rect& part, const Rect& to);
  void rectangle(const Rect& area, Color color, double alpha);

  // Returns the number of device pixels per unit of the current coordinates. It changes in steps,
  // so that a drawing can be reused while its object grows or shrinks a little. At the stage's own
  // scale it is exact.
  double drawingScale() const;
  void setStageScale(double pixelsPerUnit);
  double stageScale() const;
  // Sets whether the edges of rotated objects are smoothed. Pictures are always filtered.
  void setSmoothEdges(bool smooth);

  // The time in milliseconds that a frame may spend on drawing things for the first time.
  // frameBudget() returns what is left of it. Pictures in memory have no limit.
  void setFrameBudget(double milliseconds);
  double frameBudget() const;
  static constexpr double PLAYER_FRAME_BUDGET = 5;

  // Returns the transformation to device pixels, for drawings that should be aligned with them.
  const Matrix& matrix() const;
  // True if any part of the rectangle can be seen at the moment.
  bool visible(const Rect& area) const;

  struct Counters {
    int quads = 0, batches = 0, uploads = 0;
    int textures = 0;  // number of existing textures
  };
  const Counters& counters() const;  // for the last frame

 private:
  Painter();
  ~Painter();
  struct Impl;
  std::unique_ptr<Impl> impl_;
};
