#pragma once

#include <initializer_list>
#include <vector>

#include "runtime/core/Geometry.h"
#include "runtime/render/Pixels.h"

class Painter;
struct _cairo;

struct GradientStop {
  Color color;
  double alpha;
  double ratio;  // 0 to 1
};

// Vector graphics. Shapes use the fill and line styles that were set before them. The result is
// rendered once for each scale and cached as a picture.
class Graphics {
 public:
  void clear();

  void fill(Color color, double alpha = 1);
  // Sets a gradient that runs from one point to the other.
  void linearGradient(std::initializer_list<GradientStop> stops, Point from, Point to);
  void radialGradient(std::initializer_list<GradientStop> stops, Point center, double radius);
  // A thickness of 0 draws no line.
  void line(double thickness, Color color = 0, double alpha = 1);

  void rect(double x, double y, double width, double height);
  void roundRect(double x, double y, double width, double height, double radius);
  void circle(double x, double y, double radius);
  void moveTo(double x, double y);
  void lineTo(double x, double y);
  void curveTo(double controlX, double controlY, double x, double y);

  // Returns the bounding box of everything drawn, including lines.
  const Rect& bounds() const { return bounds_; }
  // True if a shape or line covers the point, even if it is fully transparent.
  bool contains(Point point) const;

  void paint(Painter& painter) const;

  // Fixed resolution in pixels per unit, or 0 to match the size on the screen. A low resolution is
  // enough for large soft shapes. clear() resets it.
  double detail = 0;

 private:
  struct Style {
    enum Kind { none, solid, linear, radial } kind = none;
    std::vector<GradientStop> stops;  // a solid fill has only one
    Point from, to;
    double radius = 0;
  };
  struct Line {
    double thickness = 0;
    Color color = 0;
    double alpha = 1;
  };
  struct Step {
    enum Kind { move, line, curve, close } kind;
    Point to, control1, control2;
  };
  struct Shape {
    Style fill;
    Line line;
    std::vector<Step> steps;
    Rect box;            // bounding box of the steps
    bool plain = false;  // true for a rectangle of one colour without a line
  };

  Shape& open();
  void add(Shape& shape, const Step& step, const Rect& box);
  void addFigure(const std::vector<Step>& steps, const Rect& box);
  static bool covers(const Shape& shape, Point point);
  void draw(double scale) const;
  static void draw(_cairo* context, const Shape& shape);
  static void trace(_cairo* context, const Shape& shape);
  static void setFill(_cairo* context, const Style& style);

  Style fill_;
  Line line_;
  std::vector<Shape> shapes_;
  Point pen_;
  bool pathOpen_ = false;
  Rect bounds_;

  // The rendered shapes, and the area that they fill.
  mutable Ref<Pixels> drawn_;
  mutable Rect drawnTo_;
  mutable double drawnScale_ = 0;
};
