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
  // Returns the last frame. Use this only while the window is hidden, because a visible window
  // doesn't keep its image.
  Ref<Pixels> screen() const;

  // Applies an object's position and colours to everything that is drawn until pop() is called.
  // Upright objects at the stage's own scale are aligned with whole pixels.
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
  // Draws the area `part` of a picture, in pixels, stretched to the rectangle `to`.
  void picture(const Pixels& pixels, const Rect& part, const Rect& to);
  void rectangle(const Rect& area, Color color, double alpha);

  // Returns the resolution for drawings, in device pixels per unit. It changes in large steps, so
  // that a drawing isn't rendered again whenever its size changes a little.
  double drawingScale() const;
  void setStageScale(double pixelsPerUnit);
  double stageScale() const;
  // Sets whether the edges of rotated objects are smoothed.
  void setSmoothEdges(bool smooth);

  // The time in milliseconds that a frame may spend on rendering and uploading new pictures.
  // frameBudget() returns the remaining time.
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
