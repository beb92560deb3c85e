#include "runtime/render/DrawList.h"

#include <span>

namespace {

using Covers = std::span<const DrawList::Cover>;
using Vertex = DrawList::Vertex;

struct Box {
  float left, top, right, bottom;
};

Box boxAround(const Vertex* quad) {
  const auto [left, right] = std::minmax({quad[0].x, quad[1].x, quad[2].x, quad[3].x});
  const auto [top, bottom] = std::minmax({quad[0].y, quad[1].y, quad[2].y, quad[3].y});
  return {left, top, right, bottom};
}

// Adds the parts of a box that this cover doesn't hide. The box and the cover must overlap.
void addRest(std::vector<Box>& pieces, const Box& box, const DrawList::Area& cover) {
  const float left = cover.left, top = cover.top, right = cover.right, bottom = cover.bottom;
  if (box.top < top) pieces.push_back({box.left, box.top, box.right, top});
  if (box.bottom > bottom) pieces.push_back({box.left, bottom, box.right, box.bottom});

  // The pieces at the sides are only as high as the part that they have in common with the cover.
  const float upper = std::max(box.top, top), lower = std::min(box.bottom, bottom);
  if (box.left < left) pieces.push_back({box.left, upper, left, lower});
  if (box.right > right) pieces.push_back({right, upper, box.right, lower});
}

// Reduces the boxes to the parts that aren't covered.
void cutOut(std::vector<Box>& pieces, const Covers& covers) {
  for (const DrawList::Cover& cover : covers) {
    // Go backwards, so that all pieces behind this one have already been cut. The last of them can
    // then fill the gap, and the rest of this piece can be added at the end.
    for (std::size_t i = pieces.size(); i-- > 0;) {
      const Box piece = pieces[i];
      if (!cover.area.meets(piece)) continue;

      pieces[i] = pieces.back();
      pieces.pop_back();
      addRest(pieces, piece, cover.area);
    }
  }
}

// Returns the vertex at a point inside an upright quad.
Vertex between(const Vertex* quad, float x, float y) {
  const Vertex &from = quad[0], &to = quad[2];
  const double across = (double(x) - from.x) / (double(to.x) - from.x);
  const double down = (double(y) - from.y) / (double(to.y) - from.y);
  return {x, y, float(from.u + across * (to.u - from.u)), float(from.v + down * (to.v - from.v)),
          from.tint};
}

// True if the quad is an upright rectangle, and its texture is upright too.
bool isUpright(const Vertex* quad) {
  const Vertex &a = quad[0], &b = quad[1], &c = quad[2], &d = quad[3];
  return a.y == b.y && b.x == c.x && c.y == d.y && d.x == a.x && a.v == b.v && b.u == c.u &&
         a.tint == c.tint;
}

// Adds a part of an upright quad.
void addPart(std::vector<Vertex>& visible, const Vertex* quad, const Box& part) {
  visible.push_back(between(quad, part.left, part.top));
  visible.push_back(between(quad, part.right, part.top));
  visible.push_back(between(quad, part.right, part.bottom));
  visible.push_back(between(quad, part.left, part.bottom));
}

// Adds the parts of an upright quad that aren't covered.
void addUncovered(std::vector<Vertex>& visible, const Vertex* quad, const Covers& covers) {
  static std::vector<Box> pieces;  // static, so that its memory is used again
  pieces.assign(1, boxAround(quad));
  cutOut(pieces, covers);
  for (const Box& piece : pieces) addPart(visible, quad, piece);
}

// Adds the parts of a quad that aren't covered. A quad that isn't upright can't be cut, so all of
// it is added unless it is completely hidden.
void addVisible(std::vector<Vertex>& visible, const Vertex* quad, const Covers& covers) {
  const Box box = boxAround(quad);
  const bool isEmpty = box.left == box.right || box.top == box.bottom;
  if (isEmpty) return;

  const auto hidesAll = [&](const DrawList::Cover& cover) { return cover.area.contains(box); };
  if (std::ranges::any_of(covers, hidesAll)) return;

  const auto hidesPart = [&](const DrawList::Cover& cover) { return cover.area.meets(box); };
  if (isUpright(quad) && std::ranges::any_of(covers, hidesPart))
    addUncovered(visible, quad, covers);
  else
    visible.insert(visible.end(), quad, quad + 4);
}

}  // namespace

void DrawList::clear() {
  vertices.clear();
  batches.clear();
  covers.clear();
}

void DrawList::removeHidden() {
  if (covers.empty()) return;
  constexpr std::size_t corners = 4;  // vertices per quad
  visible_.clear();
  Covers laterCovers = covers;
  for (Batch& batch : batches) {
    const std::size_t first = visible_.size() / corners;
    for (std::size_t quad = batch.first; quad < batch.first + batch.count; ++quad) {
      // A quad can be hidden only by what is drawn after it.
      while (!laterCovers.empty() && laterCovers.front().quad <= quad)
        laterCovers = laterCovers.subspan(1);
      addVisible(visible_, &vertices[quad * corners], laterCovers);
    }
    batch.first = first;
    batch.count = visible_.size() / corners - first;
  }
  vertices.swap(visible_);
}
