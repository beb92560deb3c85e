#pragma once

#include <GLES2/gl2.h>
#include <list>
#include <memory>
#include <optional>
#include <vector>

#include "runtime/render/Pixels.h"

class Painter;

// A texture that several small pictures can share, so that they can be drawn together.
class TexturePage {
 public:
  struct Place {
    int x, y, width, height;
  };

  TexturePage(int width, int height, bool hasWhite = false);
  ~TexturePage();

  static int count() { return count_; }

  // The shelves on which a picture may be placed. On a shelf of similar height, it wastes little
  // space.
  enum class Shelves { similar, all };

  // Returns space for a picture, or nothing if there is none. Pictures are placed side by side on
  // shelves.
  std::optional<Place> allocate(int width, int height, Shelves allowed = Shelves::similar);
  void release(const Place& place);
  // Copies the pixels of a picture into this place.
  void write(const Place& place, const std::vector<std::uint32_t>& pixels) const;

  const int width, height;
  const bool hasWhite;  // whether the page has a white corner for drawing plain rectangles
  GLuint texture = 0;

 private:
  struct Gap {
    int x, width;
  };
  struct Shelf {
    int y, height;
    std::vector<Gap> gaps;
  };
  using ShelfPosition = std::vector<Shelf>::iterator;

  static std::vector<Gap>::iterator gapFor(int width, Shelf& shelf);
  ShelfPosition shelfFor(int width, int height, Shelves allowed);
  ShelfPosition divide(ShelfPosition shelf, int height);
  void mergeWithNext(ShelfPosition shelf);
  static void addGap(std::vector<Gap>& gaps, const Gap& added);
  bool unused(const Shelf& shelf) const {
    return shelf.gaps.size() == 1 && shelf.gaps[0].width == width;
  }

  static inline int count_ = 0;
  unsigned context_;
  std::vector<Shelf> shelves_;
};

// The location of a picture in graphics memory, including a border that repeats its outermost
// pixels.
struct Copy {
  std::shared_ptr<TexturePage> page;
  TexturePage::Place place{};
  bool alone() const { return place.x < 0; }  // true if the page contains nothing else
  std::size_t bytes() const { return std::size_t{4} * place.width * place.height; }
};

// Copies pictures to graphics memory when they are drawn, and keeps the copies until the
// pictures change or are destroyed. If a budget is exceeded, copies that haven't been drawn
// recently are deleted.
class TextureCache {
 public:
  static TextureCache& shared();

  // Frees the space of deleted copies. Must be called when nothing is waiting to be drawn.
  void begin(unsigned context);

  // Returns the picture with its size halved `level` times. This prevents flickering when a large
  // picture is shown at a small size.
  const Copy& find(const Pixels& pixels, int level);
  // Returns a tile of a huge picture. Only the visible tiles of such pictures are uploaded. `left`
  // and `top` must be multiples of the tile size.
  const Copy& findTile(const Pixels& pixels, int left, int top);
  static constexpr int tileSize = 510;
  static bool isHuge(const Pixels& pixels) {
    return pixels.width() * pixels.height() > 4 * tileSize * tileSize;
  }
  // True if any part of the picture is in graphics memory.
  bool holds(const Pixels& pixels) const;
  // Prepares a picture for being drawn for the first time in the rectangle `to`. Uploads the
  // visible tiles of a huge picture, while find() uploads any other. Returns false if the frame has
  // no time left, so that the caller can try again in the next frame.
  bool prepare(const Pixels& pixels, const Rect& to, const Painter& painter);
  static constexpr int whiteSize = 4;
  // Returns a page with a white area for plain rectangles, and creates the page if necessary.
  const TexturePage& sharedPage() { return pages_.empty() ? *newSharedPage() : *pages_.front(); }

  // The format of all textures. Devices without BGRA use RGBA, and the shader swaps red and blue.
  GLenum format() const { return format_; }
  int largest() const { return largest_; }
  int sharedSize() const { return sharedSize_; }
  int uploads() const { return uploads_; }

 private:
  friend struct Texture;
  friend class TexturePage;

  static constexpr int lowPage = 256;
  static constexpr std::size_t budget = 24 << 20;
  static constexpr double gracePeriod = 500;  // milliseconds

  void readLimits();
  void forgetUnused();
  void freeForgotten();
  void deleteEmptyPages();
  bool reserveUpload(const Pixels& pixels, const Painter& painter);
  bool prepareTiles(const Pixels& pixels, const Rect& to, const Painter& painter);
  Texture& use(const Pixels& pixels);
  Copy upload(const RawPicture& picture);
  void fill(const Copy& copy, const TexturePage::Place& place,
            const std::vector<std::uint32_t>& pixels);
  Copy findRoom(int width, int height);
  std::optional<Copy> findRoomInPages(int width, int height) const;
  std::shared_ptr<TexturePage> newSharedPage();

  unsigned context_ = 0;
  GLenum format_ = GL_RGBA;
  int largest_ = 2048, sharedSize_ = 2048;
  int uploads_ = 0;
  bool uploadedLarge_ = false;  // whether this frame has uploaded a large picture
  std::vector<std::shared_ptr<TexturePage>> pages_;
  std::vector<Copy> forgotten_;
  std::list<Texture*> textures_;  // most recently drawn first
  std::size_t bytes_ = 0;
  double now_ = 0, before_ = 0;  // the last two times at which something was drawn
};
