#pragma once

#include <GLES2/gl2.h>
#include <list>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "runtime/render/Pixels.h"

class Painter;

// One texture. Small pictures share it, so that they can be drawn together.
class TexturePage {
 public:
  struct Place {
    int x, y, width, height;
  };

  TexturePage(int width, int height, bool hasWhite = false);
  ~TexturePage();

  static int count() { return count_; }

  // Room for a picture. Pictures stand side by side on shelves of about their height, or with
  // `anyShelf` on a higher one.
  std::optional<Place> allocate(int width, int height, bool anyShelf = false);
  void release(const Place& place);

  const int width, height;
  const bool hasWhite;  // a white place at the top left corner, for plain rectangles
  GLuint texture = 0;

 private:
  struct Gap {
    int x, width;
  };
  struct Shelf {
    int y, height;
    std::vector<Gap> gaps;
  };
  bool unused(const Shelf& shelf) const {
    return shelf.gaps.size() == 1 && shelf.gaps[0].width == width;
  }

  static inline int count_ = 0;
  unsigned context_;
  std::vector<Shelf> shelves_;
};

// Where a picture lies in the graphics memory. A border of one pixel around it repeats its edge.
struct Copy {
  std::shared_ptr<TexturePage> page;
  TexturePage::Place place{};
  bool alone() const { return place.x < 0; }  // the page holds nothing else
  std::size_t bytes() const { return std::size_t{4} * place.width * place.height; }
};

// Brings pictures into the graphics memory when they are drawn, and keeps them there while they
// live and do not change. Beyond a budget it forgets those that were not drawn lately.
class TextureCache {
 public:
  static TextureCache& shared();

  // To be called when nothing is waiting to be drawn: only now what was forgotten makes room.
  void begin(unsigned context);

  // The picture, halved in size `level` times: shown much smaller than it is, it would flicker.
  const Copy& find(const Pixels& pixels, int level);
  // The piece of a picture that begins at these multiples of the tile size. Its border shows the
  // neighbours. Of scenery far larger than the screen, only what is seen then takes memory twice.
  const Copy& findTile(const Pixels& pixels, int left, int top);
  static constexpr int tileSize = 510;
  static bool isHuge(const Pixels& pixels) {
    return pixels.width() * pixels.height() > 4 * tileSize * tileSize;
  }
  // Whether any of it is in the graphics memory.
  bool holds(const Pixels& pixels) const;
  // Before a picture is shown that is not there yet: brings the tiles of a huge one that the
  // painter needs. What a frame has no time for waits for the next ones; then this gives false, and
  // something else can stand in.
  bool prepare(const Pixels& pixels, const Rect& to, const Painter& painter);
  static constexpr int whiteSize = 4;
  // One with a white place; makes it when there is none.
  const TexturePage& sharedPage() { return pages_.empty() ? *newSharedPage() : *pages_.front(); }

  // Where the device can't take the pictures as they are, their blue stands in place of the red.
  GLenum format() const { return format_; }
  int largest() const { return largest_; }
  int sharedSize() const { return sharedSize_; }
  int uploads() const { return uploads_; }

 private:
  friend struct Texture;
  friend class TexturePage;

  static constexpr int lowPage = 256;
  static constexpr std::size_t budget = 24 << 20;
  static constexpr double lately = 500;  // milliseconds

  void forgetUnused();
  Texture& use(const Pixels& pixels);
  void fill(const Copy& copy, std::span<const std::uint32_t> data, int width, int left, int top);
  void upload(Copy& copy, const Pixels& pixels, int level);
  Copy findRoom(int width, int height);
  std::shared_ptr<TexturePage> newSharedPage();

  unsigned context_ = 0;
  GLenum format_ = GL_RGBA;
  int largest_ = 2048, sharedSize_ = 2048;
  int uploads_ = 0;
  bool broughtLarge_ = false;                        // in this frame
  std::vector<std::shared_ptr<TexturePage>> pages_;  // the shared ones
  std::vector<Copy> forgotten_;
  std::list<Texture*> textures_;  // the last drawn first
  std::size_t bytes_ = 0;
  double now_ = 0, before_ = 0;  // the last two times at which something was drawn
};
