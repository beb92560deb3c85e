#include "runtime/render/Pixels.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>
#include <string>

// Returns the average colour of four pixels. Two channels are added at a time, because each has 16
// bits for its sum. This is much faster than handling them one by one.
static std::uint32_t average(std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t d) {
  constexpr std::uint32_t channels = 0x00FF00FF, rounding = 0x00020002;
  const auto first = [](std::uint32_t pixel) { return pixel & channels; };
  const auto second = [](std::uint32_t pixel) { return (pixel >> 8) & channels; };
  const std::uint32_t firstSum = first(a) + first(b) + first(c) + first(d) + rounding;
  const std::uint32_t secondSum = second(a) + second(b) + second(c) + second(d) + rounding;
  const std::uint32_t firstAverage = (firstSum >> 2) & channels;
  const std::uint32_t secondAverage = (secondSum >> 2) & channels;
  return firstAverage | (secondAverage << 8);
}

RawPicture RawPicture::half() const {
  RawPicture image{(width + 1) / 2, (height + 1) / 2, {}};
  image.data.reserve(static_cast<std::size_t>(image.width) * image.height);
  for (int y = 0; y < height; y += 2) {
    // If the number of rows or columns is odd, use the last one twice.
    const std::uint32_t* above = &data[static_cast<std::size_t>(y) * width];
    const std::uint32_t* below = y + 1 < height ? above + width : above;
    for (int x = 0; x < width; x += 2) {
      const int next = std::min(x + 1, width - 1);
      image.data.push_back(average(above[x], above[next], below[x], below[next]));
    }
  }
  return image;
}

Pixels::Pixels(int width, int height) : Pixels(RawPicture{width, height, {}}) {}

Pixels::Pixels(RawPicture picture) : raw_(std::move(picture)) {
  if (width() < 1 || height() < 1 || width() > maxSize || height() > maxSize)
    throw std::runtime_error("a picture can't be " + std::to_string(width()) + " x " +
                             std::to_string(height()));
  raw_.data.resize(static_cast<std::size_t>(width()) * height());
}

Rect pixelsAround(const Rect& area, double scale, int margin) {
  const double left = std::floor(area.x * scale) - margin;
  const double top = std::floor(area.y * scale) - margin;
  const double right = std::ceil(area.right() * scale) + margin;
  const double bottom = std::ceil(area.bottom() * scale) + margin;
  return {left, top, right - left, bottom - top};
}

Ref<Pixels> Pixels::decode(std::span<const std::uint8_t> file) {
  return make<Pixels>(RawPicture::decode(file));
}

constexpr int block = 16;  // pixels; opaque areas consist of whole blocks

// True if a block of the picture contains only opaque pixels.
static bool isOpaque(const Pixels& pixels, int column, int row) {
  constexpr std::uint32_t opaque = 0xFF000000;
  std::uint32_t all = opaque;
  for (int y = row * block; y < (row + 1) * block && all == opaque; ++y) {
    const std::uint32_t* line = &pixels.data()[std::size_t(y) * pixels.width() + column * block];
    for (int x = 0; x < block; ++x) all &= line[x];
  }
  return all == opaque;
}

// Returns the largest opaque rectangle that ends in a row of blocks, in blocks. For each column,
// `heights` contains the number of consecutive opaque blocks that end in this row.
static Rect largestEndingIn(int row, const std::vector<int>& heights) {
  const int columns = static_cast<int>(heights.size());
  Rect largest;
  for (int from = 0; from < columns; ++from) {
    int height = heights[from];
    for (int to = from; to < columns && height > 0; ++to) {
      height = std::min(height, heights[to]);
      const int width = to - from + 1;
      if (width * height > largest.width * largest.height)
        largest = {double(from), double(row + 1 - height), double(width), double(height)};
    }
  }
  return largest;
}

// Returns the largest opaque rectangle that consists of whole blocks, in pixels.
static Rect findOpaque(const Pixels& pixels) {
  const int columns = pixels.width() / block, rows = pixels.height() / block;
  Rect largest;
  std::vector<int> heights(columns);  // see largestEndingIn()
  for (int row = 0; row < rows; ++row) {
    for (int column = 0; column < columns; ++column)
      heights[column] = isOpaque(pixels, column, row) ? heights[column] + 1 : 0;

    const Rect found = largestEndingIn(row, heights);
    if (found.width * found.height > largest.width * largest.height) largest = found;
  }
  return {largest.x * block, largest.y * block, largest.width * block, largest.height * block};
}

const Rect& Pixels::opaque() const {
  if (!opaque_) opaque_ = findOpaque(*this);
  return *opaque_;
}

Ref<Pixels> Pixels::copy() const { return make<Pixels>(raw_); }

// Returns where a range ends, but at most `limit`. Very large numbers don't overflow.
static int endOf(int start, int length, int limit) {
  return static_cast<int>(std::min(std::int64_t{start} + length, std::int64_t{limit}));
}

Ref<Pixels> Pixels::cut(int x, int y, int width, int height) const {
  auto part = make<Pixels>(width, height);

  // The area that the part has in common with the picture.
  const int left = std::max(x, 0), right = endOf(x, width, raw_.width);
  const int top = std::max(y, 0), bottom = endOf(y, height, raw_.height);
  if (left >= right) return part;

  for (int row = top; row < bottom; ++row) {
    const std::uint32_t* from = &raw_.data[static_cast<std::size_t>(row) * raw_.width + left];
    std::copy_n(from, right - left, &part->at(left - x, row - y));
  }
  return part;
}

// Converts the picture to greyscale. The weights add up to 1, so that no colour exceeds its alpha.
void Pixels::greyscale() {
  for (std::uint32_t& pixel : raw_.data) {
    const std::uint32_t red = (pixel >> 16) & 255, green = (pixel >> 8) & 255, blue = pixel & 255;
    const std::uint32_t grey = (21 * red + 72 * green + 7 * blue + 50) / 100;
    pixel = (pixel & 0xFF000000) | grey * 0x010101;
  }
  changed();
}
