#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <numbers>
#include <vector>

#include "runtime/render/Pixels.h"

namespace {

constexpr int blurPasses = 3;  // several box blurs are close to a Gaussian blur

// The coverage of a part of a picture, which may extend beyond the picture's edges.
template <class T>
struct Mask {
  int x = 0, y = 0, width = 0, height = 0;
  std::vector<T> data = std::vector<T>(static_cast<std::size_t>(width) * height);

  T* row(int index) { return &data[static_cast<std::size_t>(index) * width]; }
  const T* row(int index) const { return &data[static_cast<std::size_t>(index) * width]; }
};
using Shape = Mask<std::uint8_t>;
using SoftShape = Mask<float>;

// The rows and columns of a picture that aren't fully transparent. `right` and `bottom` are the
// first ones behind them.
struct Extent {
  int left, top, right, bottom;
};

bool isTransparent(std::uint32_t pixel) { return pixel >> 24 == 0; }

Extent extentOf(const Pixels& pixels) {
  // Begin with an empty extent, which every row with visible pixels enlarges.
  Extent extent{.left = pixels.width(), .top = pixels.height(), .right = 0, .bottom = 0};
  for (int y = 0; y < pixels.height(); ++y) {
    const std::uint32_t* row = pixels.data() + static_cast<std::size_t>(y) * pixels.width();
    int first = 0, end = pixels.width();
    while (first < end && isTransparent(row[first])) ++first;
    if (first == end) continue;
    while (isTransparent(row[end - 1])) --end;

    extent.left = std::min(extent.left, first);
    extent.right = std::max(extent.right, end);
    extent.top = std::min(extent.top, y);
    extent.bottom = y + 1;
  }
  return extent;
}

// Returns the alpha values of everything that isn't fully transparent, with a margin around it.
Shape shapeOf(const Pixels& pixels, int margin) {
  const auto [left, top, right, bottom] = extentOf(pixels);
  if (left >= right) return {};

  Shape shape{.x = left - margin,
              .y = top - margin,
              .width = right - left + 2 * margin,
              .height = bottom - top + 2 * margin};
  for (int y = top; y < bottom; ++y) {
    const std::uint32_t* from = pixels.data() + static_cast<std::size_t>(y) * pixels.width();
    std::uint8_t* to = shape.row(y - shape.y);
    for (int x = left; x < right; ++x) to[x - shape.x] = static_cast<std::uint8_t>(from[x] >> 24);
  }
  return shape;
}

// Extends each pixel by one to the left and right. The first and the last column don't change,
// because they belong to the margin.
void widen(const Shape& from, Shape& to) {
  for (int y = 0; y < from.height; ++y) {
    const std::uint8_t* in = from.row(y);
    std::uint8_t* __restrict out = to.row(y);
    for (int x = 1; x < from.width - 1; ++x)
      out[x] = std::max(std::max(in[x - 1], in[x]), in[x + 1]);
  }
}

// Numbers of 16 bits let the compiler handle many pixels at once.
using Small = std::int16_t;

// Converts a part from 0 to 1 for partOf(), which counts in steps of 1/128. The product with a
// value of up to 255 then fits into 16 bits.
Small toPart(double part) { return static_cast<Small>(128 * part); }

Small partOf(Small value, Small part) {
  const auto product = static_cast<Small>(value * part);
  return static_cast<Small>(product >> 7);  // divides by 128
}

// Mixes two rows: `inner` fully, and the pixels that only `outer` covers by `outerPart`. Then fades
// the result to `rowPart`.
void mixRows(const std::uint8_t* inner, const std::uint8_t* outer, Small outerPart, Small rowPart,
             std::vector<std::uint8_t>& mixed) {
  std::uint8_t* __restrict out = mixed.data();
  const int width = static_cast<int>(mixed.size());
  for (int x = 0; x < width; ++x) {
    const auto onlyOuter = static_cast<Small>(outer[x] - inner[x]);
    const auto both = static_cast<Small>(inner[x] + partOf(onlyOuter, outerPart));
    out[x] = static_cast<std::uint8_t>(partOf(both, rowPart));
  }
}

// Adds a row to a shape, unless the row is outside.
void addRow(Shape& shape, int y, const std::vector<std::uint8_t>& row) {
  if (y < 0 || y >= shape.height) return;
  std::uint8_t* __restrict out = shape.row(y);
  for (int x = 0; x < shape.width; ++x) out[x] = std::max(out[x], row[x]);
}

// A shape that is widened step by step.
struct WidenedShape {
  explicit WidenedShape(const Shape& shape) : inner(shape), outer(shape) { widen(inner, outer); }

  void widenTo(int pixels) {
    for (; widenedBy < pixels; ++widenedBy) {
      std::swap(inner, outer);
      widen(inner, outer);
    }
  }

  int widenedBy = 0;   // pixels on each side
  Shape inner, outer;  // widened by this number of pixels, and by one more
};

// Returns half the width of a disc in one of its rows, which is `rise` pixels away from its middle.
double halfWidth(double radius, int rise) {
  // Measure at the edge of the row that is nearer to the middle, because the disc is wider there.
  const double edge = std::max(0.0, rise - 0.5);
  return std::sqrt(std::max(0.0, radius * radius - edge * edge));
}

// Grows a shape by replacing each pixel with a disc. The rows of the disc are applied one by one,
// from its top and bottom to its middle.
Shape grown(const Shape& shape, double radius) {
  Shape result = shape;
  WidenedShape widened(shape);
  std::vector<std::uint8_t> covered(shape.width);
  for (int rise = static_cast<int>(std::ceil(radius)); rise >= 0; --rise) {
    const double reach = halfWidth(radius, rise);
    widened.widenTo(static_cast<int>(reach));

    // The disc may cover only a part of the pixels at the ends of a row, and of those in its top
    // row.
    const Small endPart = toPart(reach - widened.widenedBy);
    const Small rowPart = toPart(std::min(1.0, radius + 1 - rise));
    for (int y = 0; y < shape.height; ++y) {
      mixRows(widened.inner.row(y), widened.outer.row(y), endPart, rowPart, covered);
      addRow(result, y - rise, covered);
      addRow(result, y + rise, covered);
    }
  }
  return result;
}

// Returns a row. Beyond the edges, this is the nearest row of the shape.
const float* nearestRow(const SoftShape& shape, int y) {
  return shape.row(std::clamp(y, 0, shape.height - 1));
}

// Returns the sum of some rows for each column.
std::vector<float> sumsOf(const SoftShape& shape, int firstRow, int lastRow) {
  std::vector<float> sums(shape.width);
  for (int y = firstRow; y <= lastRow; ++y)
    std::transform(sums.begin(), sums.end(), nearestRow(shape, y), sums.begin(), std::plus<>());
  return sums;
}

// Replaces each pixel with the average of `size` pixels in its column.
void blurColumns(const SoftShape& from, SoftShape& to, double size) {
  // On each side of the pixel, `reach` neighbours count fully, and the next one counts partly.
  const double neighbours = (size - 1) / 2;
  const int reach = static_cast<int>(neighbours);
  const float part = static_cast<float>(neighbours - reach);
  const float norm = static_cast<float>(1 / size);

  // The sums of the pixels that count fully. They begin with those for the row above the shape, and
  // move down by one row in each step.
  std::vector<float> sums = sumsOf(from, -1 - reach, -1 + reach);
  for (int y = 0; y < from.height; ++y) {
    const float* above = nearestRow(from, y - reach - 1);
    const float* lowest = nearestRow(from, y + reach);
    const float* below = nearestRow(from, y + reach + 1);
    float* __restrict out = to.row(y);
    float* __restrict sum = sums.data();
    for (int x = 0; x < from.width; ++x) {
      sum[x] += lowest[x] - above[x];
      const float partial = part * (above[x] + below[x]);
      out[x] = (sum[x] + partial) * norm;
    }
  }
}

// Returns a shape whose rows are the columns of this one.
SoftShape transposed(const SoftShape& shape) {
  SoftShape result{shape.y, shape.x, shape.height, shape.width};
  for (int y = 0; y < shape.height; ++y) {
    const float* in = shape.row(y);
    float* out = result.data.data() + y;
    for (int x = 0; x < shape.width; ++x) out[static_cast<std::size_t>(x) * result.width] = in[x];
  }
  return result;
}

SoftShape blurred(const Shape& shape, double size) {
  SoftShape soft{shape.x, shape.y, shape.width, shape.height};
  std::copy(shape.data.begin(), shape.data.end(), soft.data.begin());
  if (size <= 1) return soft;

  // Blur the columns, and then the rows. Transposing the shape twice restores it.
  for (int direction = 0; direction < 2; ++direction) {
    SoftShape other{soft.x, soft.y, soft.width, soft.height};
    for (int pass = 0; pass < blurPasses; ++pass) {
      blurColumns(soft, other, size);
      std::swap(soft, other);
    }
    soft = transposed(soft);
  }
  return soft;
}

std::uint32_t share(std::uint32_t value, std::uint32_t part) { return (value * part + 127) / 255; }

std::uint32_t faded(std::uint32_t pixel, std::uint32_t part) {
  const std::uint32_t alpha = share(pixel >> 24, part);
  const std::uint32_t red = share((pixel >> 16) & 255, part);
  const std::uint32_t green = share((pixel >> 8) & 255, part);
  const std::uint32_t blue = share(pixel & 255, part);
  return (alpha << 24) | (red << 16) | (green << 8) | blue;
}

// Returns valid settings that keep the amount of work within limits.
Shadow usable(Shadow shadow) {
  const auto limit = [](double& value, double max) {
    value = value >= 0 ? std::min(value, max) : 0;  // also handles NaN
  };
  limit(shadow.distance, 255);
  limit(shadow.spread, 32);
  limit(shadow.blur, 255);
  limit(shadow.strength, 255);
  limit(shadow.alpha, 1);
  if (!std::isfinite(shadow.angle)) shadow.angle = 0;
  return shadow;
}

}  // namespace

int Shadow::reach() const {
  const Shadow shadow = usable(*this);
  const double blurReach =
      shadow.blur > 1 ? blurPasses * (std::floor((shadow.blur - 1) / 2) + 1) : 0;
  return static_cast<int>(std::ceil(shadow.distance) + std::ceil(shadow.spread) + blurReach) + 1;
}

// Returns the colour of a shadow for each alpha, premultiplied.
static std::array<std::uint32_t, 256> shadesOf(Color color) {
  std::array<std::uint32_t, 256> shades;
  for (std::uint32_t alpha = 0; alpha < 256; ++alpha)
    shades[alpha] = faded(0xFF000000 | color, alpha);
  return shades;
}

// Returns a pixel behind which a shadow was drawn, or in front of which an inner shadow was drawn.
// `amount` is the opacity of the shadow, and `above` that of the picture that casts it. The colours
// are added all at once. This can't overflow, because a shadow only fills what is left transparent.
static std::uint32_t shaded(std::uint32_t pixel, std::uint32_t amount, std::uint32_t above,
                            const std::array<std::uint32_t, 256>& shades, bool inner) {
  if (inner) return faded(pixel, 255 - amount) + shades[share(amount, above)];
  return pixel + shades[share(amount, 255 - above)];
}

// Moves a shadow away from the picture that casts it.
static void move(SoftShape& soft, const Shadow& shadow) {
  const double radians = shadow.angle * std::numbers::pi / 180;
  soft.x += static_cast<int>(std::lround(shadow.distance * std::cos(radians)));
  soft.y += static_cast<int>(std::lround(shadow.distance * std::sin(radians)));
}

// Draws a shadow behind a picture, or an inner shadow in front of it. `caster` is the picture that
// casts the shadow, and `soft` the shape of the shadow.
static void addShadow(Pixels& picture, const Pixels& caster, const SoftShape& soft,
                      const Shadow& shadow) {
  const std::array<std::uint32_t, 256> shades = shadesOf(shadow.color);
  const float strength = static_cast<float>(shadow.strength);
  const float alpha = static_cast<float>(shadow.alpha);

  // Skip the parts of the shadow that are outside the picture.
  const int left = std::max(0, soft.x), right = std::min(picture.width(), soft.x + soft.width);
  const int top = std::max(0, soft.y), bottom = std::min(picture.height(), soft.y + soft.height);
  for (int y = top; y < bottom; ++y) {
    const float* row = soft.row(y - soft.y);
    for (int x = left; x < right; ++x) {
      const float opacity = std::min(255.f, row[x - soft.x] * strength) * alpha;
      const auto amount = static_cast<std::uint32_t>(opacity + 0.5f);
      if (amount == 0) continue;

      std::uint32_t& pixel = picture.at(x, y);
      pixel = shaded(pixel, amount, caster.at(x, y) >> 24, shades, shadow.inner);
    }
  }
}

Ref<Pixels> Pixels::withShadow(const Shadow& wanted) const {
  const Shadow shadow = usable(wanted);
  auto result = shadow.knockout ? make<Pixels>(width(), height()) : copy();
  Shape shape = shapeOf(*this, shadow.reach());
  if (shape.data.empty()) return result;

  // An inner shadow is cast by everything around the picture.
  if (shadow.inner) {
    for (std::uint8_t& value : shape.data) value = 255 - value;
  }
  if (shadow.spread > 0) shape = grown(shape, shadow.spread);
  SoftShape soft = blurred(shape, shadow.blur);
  move(soft, shadow);
  addShadow(*result, *this, soft, shadow);
  return result;
}
