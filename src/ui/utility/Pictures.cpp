#include "ui/utility/Pictures.h"

#include <algorithm>
#include <map>
#include <string_view>
#include <tuple>

#include "Droskans.h"
#include "runtime/core/Numbers.h"
#include "runtime/display/Motion.h"
#include "runtime/display/TextField.h"

namespace Util {
namespace {

// Returns the scale at which a picture of an object looks as sharp as the object itself.
double pictureScale() { return std::max(1.0, Droskans::STAGE_SCALE()); }

// Returns a cache key made of everything that affects how a shadow looks.
auto fingerprint(const Pixels& shape, const Shadow& look) {
  const std::string_view bytes(reinterpret_cast<const char*>(shape.data()),
                               sizeof(*shape.data()) * shape.width() * shape.height());
  return std::tuple(std::hash<std::string_view>()(bytes), shape.width(), shape.height(),
                    look.distance, look.angle, look.color, look.alpha, look.spread, look.blur,
                    look.strength, look.inner, look.knockout);
}

// Draws a picture with its shadow. `room` is the space that the shadow needs at each side.
Ref<Pixels> drawWithShadow(const Pixels& shape, const Shadow& look, int room) {
  const int width = shape.width() + 2 * room, height = shape.height() + 2 * room;
  return shape.cut(-room, -room, width, height)->withShadow(look);
}

// Like drawWithShadow(), but returns an equal picture if there still is one. Blurring is slow, and
// the tiles of a list often look alike.
Ref<Pixels> withShadow(const Pixels& shape, const Shadow& look, int room) {
  auto key = fingerprint(shape, look);  // without `room`, which depends only on `look`
  static std::map<decltype(key), Weak<Pixels>> pictures;
  std::erase_if(pictures, [](const auto& entry) { return !entry.second; });

  Weak<Pixels>& existing = pictures[key];
  if (existing) return existing.get();
  const Ref<Pixels> picture = drawWithShadow(shape, look, room);
  existing = picture.get();
  return picture;
}

// Converts a shadow from the units of an object to the pixels of its picture.
Shadow inPixels(Shadow shadow, double scale) {
  shadow.distance *= scale;
  shadow.blur *= scale;
  return shadow;
}

// Cuts a letter out of a picture of its text. `box` is the letter's place in the text field. The
// origin of the result is its centre.
Ref<Sprite> cutLetter(const Pixels& textPicture, const Rect& box) {
  const double scale = pictureScale();
  const int x = toInt(box.x * scale), y = toInt(box.y * scale);
  // Add a pixel, because toInt() rounds down.
  const int width = toInt(box.width * scale) + 1, height = toInt(box.height * scale) + 1;
  const auto picture = make<Bitmap>(textPicture.cut(x, y, width, height), scale);
  picture->setPosition(-box.width / 2, -box.height / 2);

  auto letter = make<Sprite>();
  letter->add(picture);
  return letter;
}

// Lets a large, transparent letter shrink to its normal look.
void dropLetter(DisplayObject& letter, double seconds, double delay) {
  letter.setAlpha(0);
  letter.setScale(2.5);
  animate(&letter, seconds, {.scaleX = 1, .scaleY = 1, .alpha = 1}, {.delay = delay});
}

}  // namespace

Ref<Bitmap> getBitmap(const DisplayObject& object) {
  const double scale = pictureScale();
  auto bitmap = make<Bitmap>(object.snapshot(scale), scale);
  const Rect bounds = object.bounds();
  bitmap->setPosition(bounds.x, bounds.y);
  return bitmap;
}

Ref<Bitmap> getBitmap(const DisplayObject& object, const Shadow& shadow) {
  auto bitmap = getBitmap(object);
  const Ref<Pixels> shape = bitmap->pixels();
  if (!shape) return bitmap;

  const double scale = pictureScale();
  // An outer shadow makes the picture larger on all sides.
  const int addedPixels = shadow.inner ? 0 : toInt((shadow.distance + shadow.blur) * scale);
  bitmap->setPixels(withShadow(*shape, inPixels(shadow, scale), addedPixels), scale);

  const double added = addedPixels / scale;  // in the units of the object
  bitmap->setPosition(bitmap->x() - added, bitmap->y() - added);
  return bitmap;
}

void addDropshadowToSprite(Sprite& sprite) {
  const auto picture = getBitmap(sprite, {.alpha = 0.75, .blur = 1.5, .strength = 10});
  sprite.removeChildren();
  sprite.graphics().clear();
  sprite.add(picture);
}

Ref<Pixels> cropBitmap(const Pixels& picture) {
  // The smallest box around all pixels that aren't black.
  int left = picture.width(), top = picture.height(), right = 0, bottom = 0;
  for (int y = 0; y < picture.height(); ++y) {
    for (int x = 0; x < picture.width(); ++x) {
      const bool isBlack = (picture.at(x, y) & 0xFFFFFF) == 0;
      if (isBlack) continue;
      left = std::min(left, x);
      top = std::min(top, y);
      right = std::max(right, x + 1);
      bottom = y + 1;
    }
  }

  const bool isAllBlack = right == 0;
  return isAllBlack ? nullptr : picture.cut(left, top, right - left, bottom - top);
}

void scrollBitmap(Pixels& picture, int dx, int dy) {
  const int width = picture.width(), height = picture.height();
  // The column and row that move to the left and upper edge.
  const int firstColumn = (width - dx % width) % width;
  const int firstRow = (height - dy % height) % height;

  std::rotate(picture.data(), picture.data() + firstRow * width, picture.data() + width * height);
  for (int y = 0; y < height; ++y) {
    std::uint32_t* row = &picture.at(0, y);
    std::rotate(row, row + firstColumn, row + width);
  }
  picture.changed();
}

void animateText(TextField* field, double duration, double stagger) {
  Sprite* parent = field->parent();
  const Ref<Pixels> text = field->snapshot(pictureScale());
  if (!parent || !text) return;

  const Ref<TextField> keep = field;
  field->detach();
  for (int i = 0; i < field->length(); ++i) {
    const Rect box = field->characterBounds(i).value_or(Rect{});
    if (box.empty()) continue;

    Sprite& letter = parent->add(cutLetter(*text, box));
    letter.setPosition(field->x() + box.center().x, field->y() + box.center().y);
    dropLetter(letter, duration, i * stagger);
  }
}

}  // namespace Util
