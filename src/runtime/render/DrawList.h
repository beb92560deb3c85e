#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

class TexturePage;

// What is drawn between a begin and its end, in its order. It is collected first: pictures can then
// go to the graphics memory without waiting for what uses it, and what is hidden can be left out.
struct DrawList {
  // Whole pixels of the device, from the top left.
  struct Area {
    int left = 0, top = 0, right = 0, bottom = 0;

    bool operator==(const Area&) const = default;
    // Boxes of any kind have these four sides, too.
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

  // Multipliers and offsets as the shader takes them: 4096 is 1, or 255 for an offset.
  using Tint = std::array<std::int16_t, 8>;

  struct Vertex {
    float x, y, u, v;
    Tint tint;
  };

  // Quads that are drawn with one call.
  struct Batch {
    const TexturePage* page;  // none while it has only plain rectangles
    bool tinted;              // otherwise they show the page's own colours
    Area clip;
    std::size_t first, count;
  };

  // Nothing shines through here from the quads before this one.
  struct Cover {
    Area area;
    std::size_t quad;
  };

  std::vector<Vertex> vertices;  // four for each quad
  std::vector<Batch> batches;
  std::vector<Cover> covers;

  std::size_t quads() const { return vertices.size() / 4; }
  void clear();
  // Most of a frame's time goes into filling pixels, and an open window hides most of the screen.
  void leaveOutHidden();

 private:
  std::vector<Vertex> seen_;
};
