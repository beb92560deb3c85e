#pragma once

#include <gmock/gmock.h>
#include <iomanip>

#include "runtime/display/Bitmap.h"
#include "runtime/display/Sprite.h"
#include "runtime/render/Painter.h"

constexpr std::uint32_t red = 0xFFFF0000, green = 0xFF00FF00, blue = 0xFF0000FF, white = 0xFFFFFFFF,
                        black = 0xFF000000, nothing = 0;

inline Ref<Pixels> filled(int width, int height, std::uint32_t color) {
  const auto pixels = make<Pixels>(width, height);
  std::fill_n(pixels->data(), width * height, color);
  return pixels;
}

inline Ref<Bitmap> picture(int width, int height, std::uint32_t color, Point at = {}) {
  const auto bitmap = make<Bitmap>(filled(width, height, color));
  bitmap->setPosition(at);
  return bitmap;
}

// Returns the colour that results from drawing one opaque colour over another with this alpha.
inline std::uint32_t mixed(std::uint32_t color, double alpha, std::uint32_t background) {
  std::uint32_t result = 0xFF000000;
  for (const int shift : {0, 8, 16}) {
    const double above = color >> shift & 0xFF, below = background >> shift & 0xFF;
    result |= static_cast<std::uint32_t>(alpha * above + (1 - alpha) * below) << shift;
  }
  return result;
}

inline std::string hex(std::uint32_t color) {
  std::ostringstream text;
  text << std::hex << std::setfill('0') << std::setw(8) << color;
  return text.str();
}

// Allows small differences, because graphics drivers round differently.
MATCHER_P(LooksLike, expected, "is about " + hex(expected)) {
  for (int shift = 0; shift < 32; shift += 8) {
    const int difference = int(arg >> shift & 0xFF) - int(expected >> shift & 0xFF);
    if (std::abs(difference) > 2) {
      *result_listener << "which is " << hex(arg);
      return false;
    }
  }
  return true;
}

// Checks that two pictures of the same size look the same.
inline void expectSamePixels(const Pixels& actual, const Pixels& expected) {
  ASSERT_EQ(actual.width(), expected.width());
  ASSERT_EQ(actual.height(), expected.height());
  for (int y = 0; y < actual.height(); ++y) {
    for (int x = 0; x < actual.width(); ++x) {
      // The matcher is slow, so use it only for pixels that aren't exactly the same.
      const bool isSame = actual.at(x, y) == expected.at(x, y);
      if (!isSame) ASSERT_THAT(actual.at(x, y), LooksLike(expected.at(x, y))) << x << ' ' << y;
    }
  }
}

// Returns how many pictures were uploaded to graphics memory for the last drawing.
inline int uploads() { return Painter::shared().counters().uploads; }

// Draws the children of `root` into a picture of 100 x 100 pixels.
struct Scene : testing::Test {
  Scene() { Painter::shared().setStageScale(1); }
  Ref<Pixels> show() const {
    Painter& painter = Painter::shared();
    painter.beginPicture(100, 100);
    root->paint(painter);
    return painter.endPicture();
  }
  // Returns a pixel of the scene, which is drawn by the first call.
  std::uint32_t at(int x, int y) {
    if (!shot) shot = show();
    return shot->at(x, y);
  }
  // Lets at() draw the scene again, after something has changed.
  void redraw() { shot = nullptr; }

  const Ref<Sprite> root = make<Sprite>();

 private:
  Ref<Pixels> shot;
};
