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
  for (int i = 0; i < 40 * 30; ++i) opaque->data()[i] = 0xFF204060 + i % 40 * 0x010203;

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

TEST(Pictures, TruncatedFilesAreRejected) {
  const auto picture = colorful(20, 20);
  const Bytes png = picture->encodePng(), jpeg = jpegOf(*picture);
  constexpr std::size_t pngEnd = 12;  // size of the end marker, which may be missing
  for (std::size_t size = 0; size < png.size() - pngEnd; ++size)
    EXPECT_THROW(Pixels::decode({png.data(), size}), std::runtime_error) << size;
  for (std::size_t size = 0; size < jpeg.size() - 2; ++size)
    EXPECT_THROW(Pixels::decode({jpeg.data(), size}), std::runtime_error) << size;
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

// By default, the PNG library decompresses all texts in a file. In a small file, they can be so
// long that this takes many seconds.
TEST(Pictures, TakeNoTimeForTextsInFile) {
  const Bytes text = packedChunk("zTXt", {'a', 0, 0}, 7'900'000);
  const auto picture = colorful(8, 8);
  Bytes file = picture->encodePng();
  for (int i = 0; i < 100; ++i) file.insert(file.begin() + pngHead, text.begin(), text.end());

  const std::clock_t start = std::clock();
  const auto decoded = Pixels::decode(file);
  const double seconds = double(std::clock() - start) / CLOCKS_PER_SEC;

  EXPECT_EQ(difference(*decoded, *picture), 0);
  EXPECT_LT(seconds, 0.2);
}

// By default, the PNG library also decompresses data after the last pixel, which took half a minute
// for 8 MB.
TEST(Pictures, ExtraDataAfterLastPixelIsRejected) {
  Bytes file = make<Pixels>(1, 1)->encodePng();
  const Bytes chunk = packedChunk("IDAT", {}, 70'000'000);
  ASSERT_GT(chunk.size(), 1u << 18) << "smaller files aren't checked, because they can't do harm";

  file.insert(file.begin() + pngHead, chunk.begin(), chunk.end());

  EXPECT_THROW(Pixels::decode(file), std::runtime_error);
}

TEST(Pictures, DamagedFilesDoNoHarm) {
  std::mt19937 random(7);
  const auto picture = colorful(24, 24);
  for (const Bytes& whole : {picture->encodePng(), jpegOf(*picture)}) {
    for (int round = 0; round < 2000; ++round) {
      Bytes file = whole;
      for (int i = random() % 4; i >= 0; --i) file[random() % file.size()] = random();
      if (random() % 2) file.resize(random() % file.size());
      try {
        Pixels::decode(file);
      } catch (const std::runtime_error&) {
      }
    }
  }
}

TEST(Pictures, PartsMayExtendBeyondEdge) {
  const auto picture = colorful(10, 10);
  const auto part = picture->cut(-2, 7, 6, 6);
  EXPECT_EQ(part->at(1, 0), 0u);
  EXPECT_EQ(part->at(5, 0), picture->at(3, 7));
  EXPECT_EQ(part->at(5, 2), picture->at(3, 9));
  EXPECT_EQ(part->at(5, 3), 0u);
  for (int far : {-2000000000, 2000000000})
    EXPECT_EQ(difference(*picture->cut(far, far, 3, 3), *make<Pixels>(3, 3)), 0);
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

TEST(Shadows, GlowSurroundsShapeEvenly) {
  const auto picture = make<Pixels>(60, 60);
  const int x = 15, y = 40;
  picture->at(x, y) = 0xFFFFFFFF;
  const Ref<Pixels> glow = picture->withShadow({.distance = 0, .blur = 3, .strength = 8});
  const std::uint32_t left = glow->at(x - 2, y);
  EXPECT_NE(left, 0u);
  for (std::uint32_t side : {glow->at(x + 2, y), glow->at(x, y - 2), glow->at(x, y + 2)})
    EXPECT_EQ(side, left);
}

TEST(Shadows, HardShadowIsMovedShape) {
  constexpr int distance = 4;
  constexpr double downwards = 90;
  const auto shown = whiteSquare()->withShadow(
      {.distance = distance, .angle = downwards, .color = 0x102030, .alpha = 0.5, .blur = 0});

  EXPECT_EQ(shown->at(squareCenter, squareCenter), 0xFFFFFFFF) << "the square covers its shadow";
  EXPECT_EQ(shown->at(squareCenter, squareEnd + distance), 0x80081018)
      << "the colour at half opacity";
  EXPECT_EQ(alpha(*shown, squareCenter, squareEnd + distance + 1), 0);
  EXPECT_EQ(alpha(*shown, squareCenter, squareStart - 1), 0);
}

TEST(Shadows, RimHasExactWidth) {
  const auto shown = whiteSquare()->withShadow({.spread = 5.5, .blur = 0});

  EXPECT_EQ(alpha(*shown, squareCenter, squareStart - 5), 255);
  EXPECT_NEAR(alpha(*shown, squareCenter, squareStart - 6), 128, 3)
      << "the rim covers half of this pixel";
  EXPECT_EQ(alpha(*shown, squareCenter, squareStart - 7), 0);
}

TEST(Shadows, RimHasRoundCorners) {
  const auto shown = whiteSquare()->withShadow({.spread = 5.5, .blur = 0});

  // On the diagonal, 5.5 pixels are 3.9 in each direction.
  EXPECT_EQ(alpha(*shown, squareStart - 3, squareStart - 3), 255);
  EXPECT_EQ(alpha(*shown, squareStart - 5, squareStart - 5), 0);
}

TEST(Shadows, BlurFadesOutwardsUntilItsReach) {
  const Shadow shadow{.blur = 6.5};
  const auto shown = whiteSquare()->withShadow(shadow);

  int previous = 255 / 2;  // the shadow is half transparent at the edge of the square
  for (int distance = 1; distance <= shadow.reach(); ++distance) {
    const int here = alpha(*shown, squareStart - distance, squareCenter);
    EXPECT_LE(here, previous) << distance;
    EXPECT_NEAR(here, alpha(*shown, squareEnd + distance, squareCenter), 1)
        << "both sides are alike";
    previous = here;
  }
  EXPECT_GT(alpha(*shown, squareStart - 1, squareCenter), 90);
  EXPECT_EQ(alpha(*shown, squareStart - shadow.reach() - 1, squareCenter), 0);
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

TEST(Shadows, OddValuesAndEmptyPicturesAreHarmless) {
  const double nan = std::nan("");
  for (double odd : {nan, -5.0, 1e9}) {
    whiteSquare()->withShadow(
        {.distance = odd, .angle = odd, .alpha = odd, .spread = 1, .blur = 2});
    whiteSquare()->withShadow({.spread = odd, .blur = odd, .strength = odd, .inner = true});
  }
  EXPECT_EQ(difference(*make<Pixels>(5, 5)->withShadow({}), *make<Pixels>(5, 5)), 0);
}

}  // namespace
