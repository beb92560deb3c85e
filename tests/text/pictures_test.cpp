#include <cmath>
#include <ctime>
#include <gdk-pixbuf/gdk-pixbuf.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <random>
#include <span>
#include <zlib.h>

#include "runtime/render/Pixels.h"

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

// Inkscape saves greyscale pictures like this one, with 16 bits per pixel and no colour profile.
TEST(Pictures, WithSixteenBitsAreNotLightened) {
  const unsigned char grey[] =
      "\x89PNG\r\n\x1A\n\0\0\0\rIHDR\0\0\0\1\0\0\0\1\x10\0\0\0\0\x6A\xEE\x47\x16"
      "\0\0\0\x0BIDAT\x78\x9C\x63\x68\x68\0\0\1\x83\1\1\x18\x35\x22\x15"
      "\0\0\0\0IEND\xAE\x42\x60\x82";

  EXPECT_EQ(Pixels::decode({grey, sizeof grey - 1})->at(0, 0), 0xFF808080);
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

// Returns a PNG chunk that contains `before`, followed by `count` compressed zeros.
static Bytes packedChunk(const std::string& name, const Bytes& before, std::size_t count) {
  const Bytes data(count, 0);
  uLongf size = compressBound(data.size());
  Bytes packed(size);
  compress2(packed.data(), &size, data.data(), data.size(), Z_BEST_SPEED);
  Bytes chunk(4);
  chunk.insert(chunk.end(), name.begin(), name.end());
  chunk.insert(chunk.end(), before.begin(), before.end());
  chunk.insert(chunk.end(), packed.begin(), packed.begin() + long(size));
  const auto length = std::uint32_t(chunk.size() - 8);
  const auto sum = std::uint32_t(crc32(0, &chunk[4], uInt(chunk.size() - 4)));
  for (int i = 0; i < 4; ++i) chunk[i] = std::uint8_t(length >> (24 - 8 * i));
  for (int i = 0; i < 4; ++i) chunk.push_back(std::uint8_t(sum >> (24 - 8 * i)));
  return chunk;
}

constexpr int pngHead = 33;  // size of the signature and the first chunk

// Returns the processor time that this takes.
template <class Action>
double secondsFor(Action action) {
  const std::clock_t start = std::clock();
  action();
  return double(std::clock() - start) / CLOCKS_PER_SEC;
}

// Returns a picture whose small file contains many compressed texts of this length.
Bytes pictureWithTexts(int count, std::size_t length) {
  const Bytes text = packedChunk("zTXt", {'a', 0, 0}, length);
  Bytes file = colorful(8, 8)->encodePng();
  for (int i = 0; i < count; ++i) file.insert(file.begin() + pngHead, text.begin(), text.end());
  return file;
}

// By default, the PNG library decompresses all texts in a file, which can take many seconds.
TEST(Pictures, AreDecodedWithoutTextsInTheirFile) {
  constexpr int count = 100;
  constexpr std::size_t length = 7'900'000;
  const Bytes file = pictureWithTexts(count, length);

  const double decoding = secondsFor([&] { Pixels::decode(file); });

  const double writingTexts = secondsFor([] {
    for (int i = 0; i < count; ++i) Bytes(length, 'a');
  });
  EXPECT_LT(decoding, writingTexts);
}

// Returns a picture of one pixel, whose file contains many zeros after this pixel.
Bytes pixelFollowedByZeros(std::size_t count) {
  Bytes file = make<Pixels>(1, 1)->encodePng();
  const Bytes zeros = packedChunk("IDAT", {}, count);  // the first of them are the pixel
  file.insert(file.begin() + pngHead, zeros.begin(), zeros.end());
  return file;
}

// By default, the PNG library also decompresses data after the last pixel, which took half a minute
// for 8 MB.
TEST(Pictures, ExtraDataAfterLastPixelIsRejected) {
  const Bytes file = pixelFollowedByZeros(70'000'000);
  constexpr std::size_t harmless = 256 << 10;  // smaller files aren't checked
  ASSERT_GT(file.size(), harmless);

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
  constexpr int left = -2, top = 7;

  const auto part = picture->cut(left, top, 6, 6);

  const auto shownAt = [&](int x, int y) { return part->at(x - left, y - top); };
  EXPECT_EQ(shownAt(-1, 7), 0u) << "beyond the left edge";
  EXPECT_EQ(shownAt(3, 7), picture->at(3, 7));
  EXPECT_EQ(shownAt(3, 9), picture->at(3, 9));
  EXPECT_EQ(shownAt(3, 10), 0u) << "beyond the bottom edge";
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
