#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

class TexturePage;

// Everything that is drawn in one frame or picture, in order. The list is completed before OpenGL
// starts to draw, so that hidden parts can be left out.
struct DrawList {
  // A rectangle in whole device pixels, measured from the top left corner.
  struct Area {
    int left = 0, top = 0, right = 0, bottom = 0;

    bool operator==(const Area&) const = default;
    // `box` can be of any type with these four sides.
    bool meets(const auto& box) const {
      return box.left < right && box.top < bottom && box.right > left && box.bottom > top;
    }
    bool contains(const auto& box) const {
      return box.left >= left && box.top >= top && box.right <= right && box.bottom <= bottom;
    }
    int size() const { return (right - left) * (bottom - top); }
    Area intersection(const Area& other) const {
      const Area both{std::max(left, other.left), std::max(top, other.top),
                      std::min(right, other.right), std::min(bottom, other.bottom)};
      return both.left < both.right && both.top < both.bottom ? both : Area{};
    }
  };

  // Multipliers and offsets for the shader. 4096 means a multiplier of 1 or an offset of 255.
  using Tint = std::array<std::int16_t, 8>;

  struct Vertex {
    float x, y, u, v;
    Tint tint;
  };

  // Quads that are drawn with one call.
  struct Batch {
    const TexturePage* page;  // null if there are only plain rectangles
    bool tinted;              // false if all quads have the page's own colours
    Area clip;
    std::size_t first, count;
  };

  // An opaque area, which hides everything that was drawn before this quad.
  struct Cover {
    Area area;
    std::size_t quad;
  };

  std::vector<Vertex> vertices;  // four per quad
  std::vector<Batch> batches;
  std::vector<Cover> covers;

  std::size_t quads() const { return vertices.size() / 4; }
  void clear();
  // Removes hidden parts. This saves a lot of time, because an open window hides most of the
  // screen.
  void removeHidden();

 private:
  std::vector<Vertex> visible_;
};
