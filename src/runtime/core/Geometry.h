#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

struct Point {
  double x = 0, y = 0;
  bool operator==(const Point&) const = default;
};

struct Rect {
  double x = 0, y = 0, width = 0, height = 0;

  double right() const { return x + width; }
  double bottom() const { return y + height; }
  Point center() const { return {x + width / 2, y + height / 2}; }
  bool empty() const { return !(width > 0 && height > 0); }
  bool contains(Point p) const { return p.x >= x && p.y >= y && p.x < right() && p.y < bottom(); }
  bool intersects(const Rect& other) const {
    return x < other.right() && other.x < right() && y < other.bottom() && other.y < bottom();
  }
  Rect intersection(const Rect& other) const {
    const double left = std::max(x, other.x), top = std::max(y, other.y);
    return {left, top, std::max(0.0, std::min(right(), other.right()) - left),
            std::max(0.0, std::min(bottom(), other.bottom()) - top)};
  }
  // Returns the smallest rectangle that contains both. Empty rectangles are ignored.
  Rect united(const Rect& other) const {
    if (other.empty()) return *this;
    if (empty()) return other;
    const double left = std::min(x, other.x), top = std::min(y, other.y);
    return {left, top, std::max(right(), other.right()) - left,
            std::max(bottom(), other.bottom()) - top};
  }
  Rect grown(double by) const { return {x - by, y - by, width + 2 * by, height + 2 * by}; }
  bool operator==(const Rect&) const = default;
};

// x' = a x + c y + tx,  y' = b x + d y + ty
struct Matrix {
  double a = 1, b = 0, c = 0, d = 1, tx = 0, ty = 0;

  // True if the matrix neither rotates nor skews.
  bool upright() const { return b == 0 && c == 0; }
  Point apply(Point p) const { return {a * p.x + c * p.y + tx, b * p.x + d * p.y + ty}; }
  // Returns a matrix that applies this one first and then `m`.
  Matrix then(const Matrix& m) const {
    return {m.a * a + m.c * b, m.b * a + m.d * b,          m.a * c + m.c * d,
            m.b * c + m.d * d, m.a * tx + m.c * ty + m.tx, m.b * tx + m.d * ty + m.ty};
  }
  // Returns the zero matrix if this matrix can't be inverted.
  Matrix inverse() const {
    const double determinant = a * d - b * c;
    if (determinant == 0) return {0, 0, 0, 0, 0, 0};
    return {d / determinant,
            -b / determinant,
            -c / determinant,
            a / determinant,
            (c * ty - d * tx) / determinant,
            (b * tx - a * ty) / determinant};
  }
  // Returns the bounding box of the transformed rectangle.
  Rect apply(const Rect& r) const {
    if (upright()) {
      const double left = a * r.x + tx, top = d * r.y + ty;
      const double width = a * r.width, height = d * r.height;
      return {std::min(left, left + width), std::min(top, top + height), std::fabs(width),
              std::fabs(height)};
    }

    const Point topLeft = apply(Point{r.x, r.y}), topRight = apply(Point{r.right(), r.y});
    const Point bottomLeft = apply(Point{r.x, r.bottom()}),
                bottomRight = apply(Point{r.right(), r.bottom()});
    const auto [left, right] = std::minmax({topLeft.x, topRight.x, bottomLeft.x, bottomRight.x});
    const auto [top, bottom] = std::minmax({topLeft.y, topRight.y, bottomLeft.y, bottomRight.y});
    return {left, top, right - left, bottom - top};
  }
  // Returns the average scale factor.
  double scale() const { return std::sqrt(std::fabs(a * d - b * c)); }

  static Matrix translation(double x, double y) { return {1, 0, 0, 1, x, y}; }
  static Matrix scaling(double x, double y) { return {x, 0, 0, y, 0, 0}; }
  static Matrix rotation(double radians) {
    return {std::cos(radians), std::sin(radians), -std::sin(radians), std::cos(radians), 0, 0};
  }
  bool operator==(const Matrix&) const = default;
};

// 0xRRGGBB
using Color = std::uint32_t;

// Changes each colour channel to channel * multiplier + offset. Channels range from 0 to 255.
struct ColorTransform {
  double redMultiplier = 1, greenMultiplier = 1, blueMultiplier = 1;
  double redOffset = 0, greenOffset = 0, blueOffset = 0;
  double light = 0;  // blend mode: 0 covers the background, 1 adds the colours to it

  bool operator==(const ColorTransform&) const = default;
  // Returns a transform that applies this one first and then `outer`.
  ColorTransform then(const ColorTransform& outer) const {
    return {redMultiplier * outer.redMultiplier,
            greenMultiplier * outer.greenMultiplier,
            blueMultiplier * outer.blueMultiplier,
            redOffset * outer.redMultiplier + outer.redOffset,
            greenOffset * outer.greenMultiplier + outer.greenOffset,
            blueOffset * outer.blueMultiplier + outer.blueOffset,
            std::max(light, outer.light)};
  }
};
