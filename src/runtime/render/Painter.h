#pragma once

#include <memory>

#include "runtime/core/Geometry.h"
#include "runtime/render/Pixels.h"

// Draws pictures and rectangles with OpenGL ES, in the order in which they come. Display objects
// push their own placement and colours and draw in their own coordinates.
class Painter {
 public:
  // The one painter of the program. It draws into the window when there is one; without a window
  // it makes itself a context for pictures in memory.
  static Painter& shared();

  // Everything between begin and end goes to the screen, or into a new picture.
  void beginScreen(int width, int height);
  void endScreen();
  void beginPicture(int width, int height);
  Ref<Pixels> endPicture();
  // What was last drawn to the screen; lost once a visible window has shown it.
  Ref<Pixels> screen() const;

  // What stands upright at the stage's own scale moves to the nearest whole pixel.
  void push(const Matrix& matrix, const ColorTransform& color, double alpha);
  void pop();

  // What one object draws between the two is put together first. It then fades as one picture, by
  // the alpha that the object pushes, and its layers do not shine through each other.
  void beginGroup();
  void endGroup();

  // Nothing shows outside the rectangle, or the box around it when it is turned, until it is
  // popped.
  void pushClip(const Rect& area);
  void popClip();

  void picture(const Pixels& pixels, const Rect& to);
  // A part of the picture, given in its pixels.
  void picture(const Pixels& pixels, const Rect& part, const Rect& to);
  void rectangle(const Rect& area, Color color, double alpha);

  // Device pixels per unit of the current coordinates, in steps, so that a drawing made at this
  // scale can be kept while its object grows or shrinks a little. Exact at the scale that the stage
  // itself has.
  double drawingScale() const;
  void setStageScale(double pixelsPerUnit);
  double stageScale() const;
  // Of what is turned. Pictures are always filtered.
  void setSmoothEdges(bool smooth);

  // How many milliseconds first drawings may hold up a frame on the screen, and what is left of
  // them now. Without a limit, as in every picture, there is no end to it.
  void setFrameBudget(double milliseconds);
  double frameBudget() const;
  static constexpr double PLAYER_FRAME_BUDGET = 5;

  // The place of the current coordinates on the device, for drawings that should meet its pixels.
  const Matrix& matrix() const;
  // False when nothing inside the rectangle can be seen now.
  bool visible(const Rect& area) const;

  struct Counters {
    int quads = 0, batches = 0, uploads = 0;
    int textures = 0;  // that exist now
  };
  const Counters& counters() const;  // of the last frame

 private:
  Painter();
  ~Painter();
  struct Impl;
  std::unique_ptr<Impl> impl_;
};
