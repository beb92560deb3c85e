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

// Draws the children of `root` into a picture of 100 x 100 pixels.
struct Scene : testing::Test {
  Scene() { Painter::shared().setStageScale(1); }
  Ref<Pixels> show() const {
    Painter& painter = Painter::shared();
    painter.beginPicture(100, 100);
    root->paint(painter);
    return painter.endPicture();
  }
  std::uint32_t at(int x, int y) {
    if (!shot) shot = show();
    return shot->at(x, y);
  }
  const Ref<Sprite> root = make<Sprite>();
  Ref<Pixels> shot;  // drawn by the first call to at()
};
