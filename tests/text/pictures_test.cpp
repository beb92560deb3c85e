#include <cmath>
#include <dlfcn.h>
#include <gdk-pixbuf/gdk-pixbuf.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <random>
#include <span>
#include <zlib.h>

#include "runtime/render/Pixels.h"

static uLong bytesDecompressed;

// Replaces the function of zlib, in order to count what it writes.
extern "C" int inflate(z_stream* stream, int flush) {
  static const auto original =
      reinterpret_cast<int (*)(z_stream*, int)>(dlsym(RTLD_NEXT, "inflate"));
  const uLong before = stream->total_out;
  const int result = original(stream, flush);
  bytesDecompressed += stream->total_out - before;
  return result;
}

namespace {

using testing::AllOf, testing::Each, testing::Gt, testing::Lt;
using testing::HasSubstr;
using testing::ThrowsMessage;
using Bytes = std::vector<std::uint8_t>;

// Returns a picture with many different colours and alpha values.
Ref<Pixels> colorful(int width, int height) {
  auto picture = make<Pixels>(width, height);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const std::uint32_t alpha = x * 255 / (width - 1), red = alpha * y / height;
      picture->at(x, y) = alpha << 24 | red << 16 | (alpha - red) << 8 | alpha / 2;
    }
  }
  return picture;
}

Bytes jpegOf(const Pixels& pixels) {
  const int width = pixels.width(), height = pixels.height();
  Bytes colors;
  for (int i = 0; i < width * height; ++i)
    for (int shift : {16, 8, 0}) colors.push_back(std::uint8_t(pixels.data()[i] >> shift));
  GdkPixbuf* picture = gdk_pixbuf_new_from_data(colors.data(), GDK_COLORSPACE_RGB, false, 8, width,
                                                height, 3 * width, nullptr, nullptr);
  gchar* file = nullptr;
  gsize size = 0;
  gdk_pixbuf_save_to_buffer(picture, &file, &size, "jpeg", nullptr, "quality", "95", nullptr);
  const Bytes bytes(file, file + size);
  g_free(file);
  g_object_unref(picture);
  return bytes;
}

// Returns the largest difference between the channel values of two pictures.
int difference(const Pixels& a, const Pixels& b) {
  if (a.width() != b.width() || a.height() != b.height()) return 256;
  int most = 0;
  for (int i = 0; i < a.width() * a.height(); ++i) {
    for (int shift : {0, 8, 16, 24})
      most = std::max(most,
                      std::abs(int(a.data()[i] >> shift & 255) - int(b.data()[i] >> shift & 255)));
  }
  return most;
}

TEST(Pictures, SurviveSavingAsPng) {
  const auto picture = colorful(40, 30);

  EXPECT_EQ(difference(*Pixels::decode(picture->encodePng()), *picture), 0);
}

TEST(Pictures, CanBeLoadedFromJpeg) {
  auto opaque = make<Pixels>(40, 30);
  for (int y = 0; y < 30; ++y) {
    for (int x = 0; x < 40; ++x)
      opaque->at(x, y) = 0xFF204060 + x * 0x010203;  // becomes lighter towards the right
  }

  const auto loaded = Pixels::decode(jpegOf(*opaque));

  constexpr int lossOfJpeg = 8;
  EXPECT_LE(difference(*loaded, *opaque), lossOfJpeg);
}

TEST(Pictures, LargeJpegIsLoadedAtLowerResolution) {
  const auto loaded = Pixels::decode(jpegOf(*make<Pixels>(6400, 1000)));

  EXPECT_EQ(loaded->width(), 6400 * 3 / 4);
  EXPECT_EQ(loaded->height(), 1000 * 3 / 4);
}

// Returns these bytes as they are compressed in PNG files.
Bytes compressed(const Bytes& data) {
  uLongf size = compressBound(data.size());
  Bytes packed(size);
  compress2(packed.data(), &size, data.data(), data.size(), Z_BEST_SPEED);
  packed.resize(size);
  return packed;
}

void append(Bytes& file, const Bytes& more) { file.insert(file.end(), more.begin(), more.end()); }

Bytes bigEndian(std::size_t number) {
  return {std::uint8_t(number >> 24), std::uint8_t(number >> 16), std::uint8_t(number >> 8),
          std::uint8_t(number)};
}

// Returns a part of a PNG file: the length of its data, its name, the data and a checksum.
Bytes chunk(const std::string& name, const Bytes& data) {
  Bytes content(name.begin(), name.end());
  append(content, data);
  Bytes chunk = bigEndian(data.size());
  append(chunk, content);
  append(chunk, bigEndian(crc32(0, content.data(), uInt(content.size()))));
  return chunk;
}

// Inkscape saves greyscale pictures like this one, with 16 bits per pixel and no colour profile.
TEST(Pictures, WithSixteenBitsAreNotLightened) {
  constexpr std::uint8_t width = 1, height = 1, bits = 16, grey = 0x80;
  Bytes file{0x89, 'P', 'N', 'G', '\r', '\n', 0x1A, '\n'};
  append(file, chunk("IHDR", {0, 0, 0, width, 0, 0, 0, height, bits, 0, 0, 0, 0}));
  append(file, chunk("IDAT", compressed({0, grey, grey})));  // an unfiltered row with one pixel
  append(file, chunk("IEND", {}));

  EXPECT_EQ(Pixels::decode(file)->at(0, 0), 0xFF808080);
}

// Cuts a file at every place. Only its end marker may be missing.
void expectRejectedIfCut(const Bytes& file, std::size_t endMarker) {
  for (std::size_t size = 0; size < file.size() - endMarker; ++size)
    EXPECT_THROW(Pixels::decode({file.data(), size}), std::runtime_error) << size;
}

TEST(Pictures, TruncatedFilesAreRejected) {
  const auto picture = colorful(20, 20);
  constexpr std::size_t pngEndMarker = 12, jpegEndMarker = 2;  // bytes

  expectRejectedIfCut(picture->encodePng(), pngEndMarker);
  expectRejectedIfCut(jpegOf(*picture), jpegEndMarker);
}

TEST(Pictures, OtherFormatsAreRejected) {
  const std::string gif = "GIF89a..............";
  const std::span file(reinterpret_cast<const std::uint8_t*>(gif.data()), gif.size());

  EXPECT_THAT([&] { Pixels::decode(file); },
              ThrowsMessage<std::runtime_error>(HasSubstr("neither PNG nor JPEG")));
}

TEST(Pictures, CanBeVeryWide) {
  EXPECT_EQ(Pixels::decode(make<Pixels>(8192, 1)->encodePng())->width(), 8192);
}

TEST(Pictures, JpegThatClaimsHugeSizeIsRejected) {
  Bytes file = jpegOf(*make<Pixels>(4, 4));
  // The frame header contains the height after its marker, length and depth.
  const Bytes marker{0xFF, 0xC0};
  const auto frame = std::search(file.begin(), file.end(), marker.begin(), marker.end());
  ASSERT_NE(frame, file.end());
  frame[5] = 0xFF;

  EXPECT_THAT([&] { Pixels::decode(file); },
              ThrowsMessage<std::runtime_error>(HasSubstr("size is out of range")));
}

TEST(Pictures, CannotBeCreatedEmptyOrTooLarge) {
  EXPECT_THROW(make<Pixels>(0, 5), std::runtime_error);
  EXPECT_THROW(make<Pixels>(5, Pixels::maxSize + 1), std::runtime_error);
}

constexpr int pngHead = 33;  // size of the signature and the first chunk

// Returns a picture whose small file contains a very long text.
Bytes pictureWithText(std::size_t length) {
  Bytes text{'a', 0, 0};  // its name, and the method of compression
  append(text, compressed(Bytes(length, ' ')));
  const Bytes textChunk = chunk("zTXt", text);
  Bytes file = colorful(8, 8)->encodePng();
  file.insert(file.begin() + pngHead, textChunk.begin(), textChunk.end());
  return file;
}

// By default, the PNG library decompresses all texts. A small file can contain so many of them that
// this takes many seconds.
TEST(Pictures, AreDecodedWithoutTextsInTheirFile) {
  constexpr std::size_t textLength = 1'000'000;
  const Bytes file = pictureWithText(textLength);
  bytesDecompressed = 0;

  Pixels::decode(file);

  EXPECT_GT(bytesDecompressed, 0u) << "the pixels";
  EXPECT_LT(bytesDecompressed, textLength);
}

// Returns a picture of one pixel, whose file contains many zeros after this pixel.
Bytes pixelFollowedByZeros(std::size_t count) {
  Bytes file = make<Pixels>(1, 1)->encodePng();
  const Bytes zeros = chunk("IDAT", compressed(Bytes(count, 0)));  // begin with the pixel
  file.insert(file.begin() + pngHead, zeros.begin(), zeros.end());
  return file;
}

// By default, the PNG library also decompresses data after the last pixel, which took half a minute
// for a file of 8 MB.
TEST(Pictures, ExtraDataAfterLastPixelIsRejected) {
  constexpr std::size_t moreThanLargestPicture = 70'000'000;
  constexpr std::size_t harmlessFile = 256 << 10;  // smaller files aren't checked
  const Bytes file = pixelFollowedByZeros(moreThanLargestPicture);
  ASSERT_GT(file.size(), harmlessFile);

  EXPECT_THROW(Pixels::decode(file), std::runtime_error);
}

// Replaces one to four bytes, and cuts off the end of every second file.
Bytes damaged(Bytes file, std::mt19937& random) {
  const unsigned replaced = 1 + random() % 4;
  for (unsigned i = 0; i < replaced; ++i)
    file[random() % file.size()] = static_cast<std::uint8_t>(random());

  const bool isCut = random() % 2 == 0;
  if (isCut) file.resize(random() % file.size());
  return file;
}

// Any other exception, a crash or a report by a sanitizer fails this test.
TEST(Pictures, DamagedFilesAreDecodedOrRejected) {
  std::mt19937 random(7);
  const auto picture = colorful(24, 24);
  for (const Bytes& whole : {picture->encodePng(), jpegOf(*picture)}) {
    for (int round = 0; round < 2000; ++round) {
      try {
        Pixels::decode(damaged(whole, random));
      } catch (const std::runtime_error&) {
      }
    }
  }
}

TEST(Pictures, PartsMayExtendBeyondEdge) {
  const auto picture = colorful(10, 10);

  const auto topLeft = picture->cut(-2, -2, 4, 4);
  EXPECT_EQ(topLeft->at(1, 1), 0u) << "beyond the edge";
  EXPECT_EQ(topLeft->at(3, 3), picture->at(1, 1));

  const auto bottomRight = picture->cut(8, 8, 4, 4);
  EXPECT_EQ(bottomRight->at(1, 1), picture->at(9, 9));
  EXPECT_EQ(bottomRight->at(2, 2), 0u) << "beyond the edge";
}

TEST(Pictures, PartsFarOutsideAreTransparent) {
  const auto picture = colorful(10, 10);

  for (const int far : {-2'000'000'000, 2'000'000'000})
    EXPECT_EQ(difference(*picture->cut(far, far, 3, 3), *make<Pixels>(3, 3)), 0) << far;
}

TEST(Pictures, GreyscaleKeepsBrightnessAndAlpha) {
  auto picture = make<Pixels>(3, 1);
  picture->at(0, 0) = 0xFF00FF00;
  picture->at(1, 0) = 0x80800000;  // half-transparent red
  picture->at(2, 0) = 0x40404040;
  picture->greyscale();

  EXPECT_EQ(picture->at(0, 0), 0xFFB8B8B8);  // 0.72 x 255
  EXPECT_EQ(picture->at(1, 0), 0x801B1B1B);  // 0.21 x 128
  EXPECT_EQ(picture->at(2, 0), 0x40404040u);
}

// Pixels of the square in whiteSquare(), counted from the left as well as from the top.
constexpr int squareStart = 20, squareEnd = 29, squareCenter = 25;

// Returns a transparent picture of 50 x 50 pixels with a white square.
Ref<Pixels> whiteSquare() {
  auto picture = make<Pixels>(50, 50);
  for (int y = squareStart; y <= squareEnd; ++y)
    for (int x = squareStart; x <= squareEnd; ++x) picture->at(x, y) = 0xFFFFFFFF;
  return picture;
}

int alpha(const Pixels& picture, int x, int y) { return picture.at(x, y) >> 24; }

// Returns the alpha at this distance from each side of the square.
std::vector<int> alphasAround(const Pixels& picture, int distance) {
  const int before = squareStart - distance, behind = squareEnd + distance;
  return {alpha(picture, before, squareCenter), alpha(picture, behind, squareCenter),
          alpha(picture, squareCenter, before), alpha(picture, squareCenter, behind)};
}

TEST(Shadows, GlowSurroundsShapeEvenly) {
  const auto glowing = whiteSquare()->withShadow({.distance = 0, .blur = 3});

  const std::vector<int> around = alphasAround(*glowing, 1);

  EXPECT_GT(around[0], 0);
  EXPECT_THAT(around, Each(around[0]));
}

TEST(Shadows, HardShadowIsMovedShape) {
  constexpr double downwards = 90;
  constexpr std::uint32_t halfTransparentBlack = 0x80000000, white = 0xFFFFFFFF;

  const auto shown = whiteSquare()->withShadow(
      {.distance = 4, .angle = downwards, .color = 0, .alpha = 0.5, .blur = 0});

  EXPECT_EQ(shown->at(squareCenter, squareEnd), white);
  EXPECT_EQ(shown->at(squareCenter, squareEnd + 4), halfTransparentBlack);
  EXPECT_EQ(shown->at(squareCenter, squareEnd + 5), 0u);
}

TEST(Shadows, RimHasExactWidthOnAllSides) {
  const auto shown = whiteSquare()->withShadow({.spread = 5.5, .blur = 0});

  EXPECT_THAT(alphasAround(*shown, 5), Each(255));
  EXPECT_THAT(alphasAround(*shown, 6), Each(AllOf(Gt(120), Lt(136)))) << "half of these pixels";
  EXPECT_THAT(alphasAround(*shown, 7), Each(0));
}

TEST(Shadows, RimHasRoundCorners) {
  const auto shown = whiteSquare()->withShadow({.spread = 5.5, .blur = 0});

  // On the diagonal, 5.5 pixels are 3.9 in each direction.
  EXPECT_EQ(alpha(*shown, squareStart - 3, squareStart - 3), 255);
  EXPECT_EQ(alpha(*shown, squareStart - 5, squareStart - 5), 0);
}

// A shape with a soft shadow behind it.
struct SoftShadow : testing::Test {
  int alphaOutside(int distance) const {
    return alpha(*shown, squareStart - distance, squareCenter);
  }
  const Shadow shadow{.blur = 6.5};
  const Ref<Pixels> shown = whiteSquare()->withShadow(shadow);
};

TEST_F(SoftShadow, IsHalfTransparentAtEdge) {
  constexpr int half = 128;

  EXPECT_NEAR(alphaOutside(1), half, 40);
}

TEST_F(SoftShadow, FadesOutwards) {
  for (int distance = 2; distance <= shadow.reach(); ++distance)
    EXPECT_LE(alphaOutside(distance), alphaOutside(distance - 1)) << distance;
}

TEST_F(SoftShadow, EndsBeyondItsReach) {
  const int beyond = shadow.reach() + 1;

  EXPECT_EQ(alphaOutside(beyond), 0);
}

TEST(Shadows, BlurIsTheSameOnOppositeSides) {
  const Shadow shadow{.blur = 6.5};
  const auto shown = whiteSquare()->withShadow(shadow);

  for (int distance = 1; distance <= shadow.reach(); ++distance) {
    const int left = alpha(*shown, squareStart - distance, squareCenter);
    const int right = alpha(*shown, squareEnd + distance, squareCenter);
    EXPECT_NEAR(left, right, 1) << distance;
  }
}

TEST(Shadows, StrengthHardensBlur) {
  const auto soft = whiteSquare()->withShadow({.blur = 6.5, .strength = 1});
  const auto hard = whiteSquare()->withShadow({.blur = 6.5, .strength = 10});

  EXPECT_LT(alpha(*soft, squareCenter, squareStart - 3), 100);
  EXPECT_EQ(alpha(*hard, squareCenter, squareStart - 3), 255);
}

TEST(Shadows, KnockoutLeavesOnlyShadow) {
  const auto shown = whiteSquare()->withShadow({.blur = 4, .knockout = true});

  EXPECT_EQ(alpha(*shown, squareCenter, squareCenter), 0);
  EXPECT_GT(alpha(*shown, squareCenter, squareStart - 1), 0);
}

const Shadow redInnerGlow{.color = 0xFF0000, .blur = 2.5, .inner = true, .knockout = true};

TEST(Shadows, InnerGlowFollowsEdgeInsideShape) {
  const auto glow = whiteSquare()->withShadow(redInnerGlow);

  EXPECT_EQ(alpha(*glow, squareStart - 1, squareCenter), 0) << "outside";
  EXPECT_GT(alpha(*glow, squareStart, squareCenter), 80) << "at the edge";
  EXPECT_EQ(alpha(*glow, squareCenter, squareCenter), 0) << "far from the edge";
  const std::uint32_t greenAndBlue = glow->at(squareStart, squareCenter) & 0xFFFF;
  EXPECT_EQ(greenAndBlue, 0u);
}

TEST(Shadows, InnerGlowFollowsEdgeOfPicture) {
  auto full = make<Pixels>(10, 10);
  std::fill_n(full->data(), 10 * 10, 0xFFFFFFFF);

  EXPECT_GT(alpha(*full->withShadow(redInnerGlow), 0, 5), 80);
}

// These calls must only not crash or take forever.
TEST(Shadows, OddValuesAreHarmless) {
  for (const double odd : {std::nan(""), -5.0, 1e9}) {
    whiteSquare()->withShadow(
        {.distance = odd, .angle = odd, .alpha = odd, .spread = 1, .blur = 2});
    whiteSquare()->withShadow({.spread = odd, .blur = odd, .strength = odd, .inner = true});
  }
}

TEST(Shadows, EmptyPictureCastsNone) {
  const auto empty = make<Pixels>(5, 5);

  EXPECT_EQ(difference(*empty->withShadow({}), *empty), 0);
}

}  // namespace
