#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "runtime/core/Budget.h"
#include "runtime/core/Geometry.h"
#include "runtime/core/Object.h"

// Returns the pixels that an area touches at this scale, with a margin on each side.
Rect pixelsAround(const Rect& area, double scale, int margin);

// A shadow, outline or glow in the shape of a picture. Lengths are in pixels.
struct Shadow {
  double distance = 0, angle = 0;  // degrees, clockwise from the right
  Color color = 0;
  double alpha = 1;
  double spread = 0;    // how far the shape grows before it is blurred
  double blur = 4;      // width of the soft edge
  double strength = 1;  // higher values make the soft edge harder
  bool inner = false;
  bool knockout = false;  // hides the picture itself

  // Returns the maximum distance between the shape and the outer edge of its shadow.
  int reach() const;
};

// A decoded picture as plain data, which can be created on any thread. Colours are premultiplied
// 0xAARRGGBB.
struct RawPicture {
  int width = 0, height = 0;
  std::vector<std::uint32_t> data;

  // Decodes a PNG or JPEG file. Throws std::runtime_error if the file is damaged or too large. JPEG
  // files may have up to four times `maxPixels`, and are then scaled down.
  static RawPicture decode(std::span<const std::uint8_t> file,
                           std::size_t maxPixels = Budget::pixelsToRead);

  // Returns the picture at half its width and height.
  RawPicture half() const;
};

// A picture in memory, which can be shown in several places. Colours are premultiplied 0xAARRGGBB.
class Pixels : public Object {
 public:
  static constexpr int maxSize = 8192;

  // Creates a transparent picture. Throws if the width or height is less than 1 or more than
  // maxSize.
  Pixels(int width, int height);
  explicit Pixels(RawPicture picture);

  // See RawPicture::decode.
  static Ref<Pixels> decode(std::span<const std::uint8_t> file);
  std::vector<std::uint8_t> encodePng() const;

  const RawPicture& raw() const { return raw_; }
  int width() const { return raw_.width; }
  int height() const { return raw_.height; }
  std::uint32_t* data() { return raw_.data.data(); }
  const std::uint32_t* data() const { return raw_.data.data(); }
  std::uint32_t& at(int x, int y) { return raw_.data[std::size_t(y) * width() + x]; }
  std::uint32_t at(int x, int y) const { return raw_.data[std::size_t(y) * width() + x]; }

  // Must be called after changing data(), so that the change becomes visible.
  void changed() {
    opaque_.reset();
    ++version_;
    ++changes_;
  }
  unsigned version() const { return version_; }
  // Returns the total number of changes to all pictures.
  static unsigned changes() { return changes_; }

  // Returns a large area that is fully opaque, or an empty rectangle if there is none.
  const Rect& opaque() const;

  Ref<Pixels> copy() const;
  // Returns the part inside the rectangle. Anything outside the picture is transparent.
  Ref<Pixels> cut(int x, int y, int width, int height) const;
  void greyscale();  // affects every place where the picture is shown

  // Returns a copy with the shadow. The copy has the same size, so there must be enough space
  // around the shape.
  Ref<Pixels> withShadow(const Shadow& shadow) const;

 private:
  friend class TextureCache;
  RawPicture raw_;
  unsigned version_ = 0;
  static inline unsigned changes_ = 0;
  mutable std::optional<Rect> opaque_;
  mutable std::shared_ptr<struct Texture> texture_;  // copy in graphics memory
};
