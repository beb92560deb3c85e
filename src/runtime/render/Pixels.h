#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "runtime/core/Budget.h"
#include "runtime/core/Geometry.h"
#include "runtime/core/Object.h"

// A shadow, outline or glow, drawn from the shape of a picture. Lengths are pixels.
struct Shadow {
  double distance = 0, angle = 0;  // degrees, clockwise from the right
  Color color = 0;
  double alpha = 1;
  double spread = 0;    // how far the shape grows first, with round corners and a crisp edge
  double blur = 4;      // how wide the soft edge is
  double strength = 1;  // more makes the soft edge harder
  bool inner = false;
  bool knockout = false;  // leaves out the picture itself

  // How far it reaches beyond the shape at most.
  int reach() const;
};

// A decoded picture as plain data, which any thread may make. Colours are premultiplied 0xAARRGGBB.
struct RawPicture {
  int width = 0, height = 0;
  std::vector<std::uint32_t> data;

  // PNG or JPEG. Throws std::runtime_error for anything else, for files cut short and for those
  // with more pixels. A JPEG may have up to four times as many, and comes coarser.
  static RawPicture decode(std::span<const std::uint8_t> file,
                           std::size_t maxPixels = Budget::pixelsToRead);

  // Each pixel is the mean of four. An odd last row or column counts twice.
  RawPicture half() const;
};

// A picture in memory, shared by all that show it. Colours are premultiplied 0xAARRGGBB.
class Pixels : public Object {
 public:
  static constexpr int maxSize = 8192;

  // Fully transparent. A size below 1 or above maxSize throws.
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

  // To be called after changing data(), so that the change is shown.
  void changed() {
    opaque_.reset();
    ++version_;
    ++changes_;
  }
  unsigned version() const { return version_; }
  // Of all pictures together.
  static unsigned changes() { return changes_; }

  // A large area in which nothing shines through, if there is one.
  const Rect& opaque() const;

  Ref<Pixels> copy() const;
  // The part inside the rectangle; what lies outside the picture is transparent.
  Ref<Pixels> cut(int x, int y, int width, int height) const;
  void greyscale();  // changes the picture itself, for all that show it

  // The picture with its shadow. It keeps its size: leave room for the shadow around the shape.
  Ref<Pixels> withShadow(const Shadow& shadow) const;

 private:
  friend class TextureCache;
  RawPicture raw_;
  unsigned version_ = 0;
  static inline unsigned changes_ = 0;
  mutable std::optional<Rect> opaque_;
  mutable std::shared_ptr<struct Texture> texture_;  // its copy in the graphics memory
};
