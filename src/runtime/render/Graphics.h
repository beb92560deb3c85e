#pragma once

#include <initializer_list>
#include <map>
#include <vector>

#include "runtime/core/Geometry.h"
#include "runtime/render/Pixels.h"

class Painter;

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
  bool empty() const { return shapes_.empty(); }

  void fill(Color color, double alpha = 1);
  // Runs along the line from one point to the other.
  void linearGradient(std::initializer_list<GradientStop> stops, Point from, Point to);
  void radialGradient(std::initializer_list<GradientStop> stops, Point center, double radius);
  void noFill();
  // A thickness of 0 draws no line.
  void line(double thickness, Color color = 0, double alpha = 1);

  void rect(double x, double y, double width, double height);
  void roundRect(double x, double y, double width, double height, double radius);
  void circle(double x, double y, double radius);
  void ellipse(double x, double y, double width, double height);
  void moveTo(double x, double y);
  void lineTo(double x, double y);
  void curveTo(double controlX, double controlY, double x, double y);

  // Around everything drawn, lines included.
  Rect bounds() const;
  // Whether a shape or line covers the point, also one of alpha 0.
  bool contains(Point point) const;

  void paint(Painter& painter) const;

 private:
  struct Style {
    enum Kind { none, solid, linear, radial } kind = none;
    Color color = 0;
    double alpha = 1;
    std::vector<GradientStop> stops;
    Point from, to;
    double radius = 0;
  };
  struct Step {
    enum Kind { move, line, curve, close } kind;
    Point to, control;
  };
  struct Shape {
    Style fill;
    double thickness;
    Color lineColor;
    double lineAlpha;
    std::vector<Step> steps;
    Rect rectangle;  // set when the shape is a plain rectangle
  };

  Shape& open();
  void changed();
  Ref<Pixels> draw(double scale) const;

  Style fill_;
  double thickness_ = 0;
  Color lineColor_ = 0;
  double lineAlpha_ = 1;
  std::vector<Shape> shapes_;
  bool newShape_ = true;
  Rect bounds_;
  mutable Ref<Pixels> drawn_;
  mutable double drawnScale_ = 0;
};
