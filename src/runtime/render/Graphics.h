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

// Vector drawing: shapes are filled and outlined by the styles that were set before them. The
// result is drawn once for each scale and kept as a picture.
class Graphics {
 public:
  void clear();

  void fill(Color color, double alpha = 1);
  // Runs along the line from one point to the other.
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

  // Around everything drawn, lines included.
  const Rect& bounds() const { return bounds_; }
  // Whether a shape or line covers the point, also one of alpha 0.
  bool contains(Point point) const;

  void paint(Painter& painter) const;

  // Pixels for each unit at which it is drawn in every size, until it is cleared; 0 follows the
  // size. A large soft thing needs few.
  double detail = 0;

 private:
  struct Style {
    enum Kind { none, solid, linear, radial } kind = none;
    std::vector<GradientStop> stops;  // one for a solid fill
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
    Rect box;            // around the steps
    bool plain = false;  // a rectangle of one colour without a line
  };

  Shape& open();
  void add(Shape& shape, const Step& step, const Rect& box);
  void addFigure(const std::vector<Step>& steps, const Rect& box);
  void draw(double scale) const;
  static void trace(_cairo* context, const Shape& shape);
  static void setFill(_cairo* context, const Style& style);

  Style fill_;
  Line line_;
  std::vector<Shape> shapes_;
  Point pen_;
  bool pathOpen_ = false;
  Rect bounds_;

  // The picture of the shapes, and where it belongs.
  mutable Ref<Pixels> drawn_;
  mutable Rect drawnTo_;
  mutable double drawnScale_ = 0;
};
