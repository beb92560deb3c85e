#include "Scene.h"
#include "runtime/core/Loop.h"

namespace {

// Returns a checkered picture, which reveals any blur.
Ref<Pixels> checkered(int width, int height) {
  const auto pixels = make<Pixels>(width, height);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) pixels->at(x, y) = (x + y) % 2 ? white : black;
  }
  return pixels;
}

// Both the holder and the picture inside it are moved to whole pixels.
TEST_F(Scene, PicturesStayCrispAtAnyPosition) {
  const auto source = checkered(9, 7);
  const auto holder = make<Sprite>();
  holder->add(make<Bitmap>(source)).setPosition(10.3, 10.7);
  root->add(holder);

  for (const double x : {0.0, 0.25, 0.5, 0.99, 7.4}) {
    SCOPED_TRACE(x);
    const double y = x / 2;
    holder->setPosition(x, y);

    const int left = static_cast<int>(std::lround(x)) + 10;
    const int top = static_cast<int>(std::lround(y)) + 11;
    expectSamePixels(*show()->cut(left, top, 9, 7), *source);
  }
}

// Returns the leftmost pixel of this colour in the top row.
int leftEdge(std::uint32_t color, const Pixels& shown) {
  int x = 0;
  while (x < shown.width() && shown.at(x, 0) != color) ++x;
  return x;
}

// The parts of a window must not jitter while it slides in. Each of them is aligned with the pixels
// of the window, here with the pixels 0 and 21, and not with those of the screen.
TEST_F(Scene, ObjectsThatMoveTogetherKeepTheirDistance) {
  const auto window = make<Sprite>();
  window->add(picture(10, 10, red, {0.3, 0}));
  window->add(picture(10, 10, green, {20.6, 0}));
  root->add(window);

  for (double x = 0; x < 3; x += 0.1) {
    window->setPosition(x, 0);
    const auto shown = show();
    EXPECT_EQ(leftEdge(green, *shown) - leftEdge(red, *shown), 21) << x;
  }
}

// A red picture of 20 x 20 pixels at (50, 50), whose top left quarter is green.
struct TurnedPicture : Scene {
  TurnedPicture() {
    const auto pixels = filled(20, 20, red);
    for (int y = 0; y < 10; ++y) std::fill_n(&pixels->at(0, y), 10, green);
    shown = &root->add(make<Bitmap>(pixels));
    shown->setPosition(50, 50);
  }
  Ref<Bitmap> shown;
};

TEST_F(TurnedPicture, TurnsByRightAngle) {
  shown->setRotation(90);

  EXPECT_THAT(at(45, 55), LooksLike(green));
  EXPECT_THAT(at(35, 55), LooksLike(red));
  EXPECT_EQ(at(55, 55), nothing);
}

TEST_F(TurnedPicture, TurnsByAnyAngle) {
  shown->setRotation(45);

  EXPECT_THAT(at(50, 55), LooksLike(green));
  EXPECT_THAT(at(50, 74), LooksLike(red));
  EXPECT_EQ(at(60, 52), nothing);
}

TEST_F(TurnedPicture, IsMirroredByNegativeScale) {
  shown->setScaleX(-1);

  EXPECT_THAT(at(45, 55), LooksLike(green));
  EXPECT_THAT(at(35, 55), LooksLike(red));
}

// Counts the pixels that are neither white nor transparent.
int blendedPixels(const Pixels& shown) {
  int count = 0;
  for (int y = 0; y < shown.height(); ++y) {
    for (int x = 0; x < shown.width(); ++x) {
      const bool isBlended = shown.at(x, y) != nothing && shown.at(x, y) != white;
      if (isBlended) ++count;
    }
  }
  return count;
}

TEST_F(Scene, RotatedEdgesAreSmoothOnRequest) {
  constexpr int side = 60, perimeter = 4 * side;
  const auto square = make<Sprite>();
  square->graphics().fill(0xFFFFFF);
  square->graphics().rect(-side / 2, -side / 2, side, side);
  square->setPosition(50, 50);
  square->setRotation(10);
  root->add(square);

  Painter::shared().setSmoothEdges(true);
  const int whenSmooth = blendedPixels(*show());
  Painter::shared().setSmoothEdges(false);
  const int whenSharp = blendedPixels(*show());

  EXPECT_GT(whenSmooth, 0.8 * perimeter);
  EXPECT_LT(whenSmooth, 2.5 * perimeter);
  EXPECT_EQ(whenSharp, 0);
}

TEST_F(Scene, EnlargedPicturesAreFiltered) {
  const auto redAndWhite = filled(2, 1, white);
  redAndWhite->at(0, 0) = red;
  const auto bitmap = make<Bitmap>(redAndWhite);
  bitmap->setScale(50);
  root->add(bitmap);

  const std::uint32_t between = at(50, 25);

  EXPECT_THAT(between, testing::Not(testing::AnyOf(LooksLike(red), LooksLike(white))));
}

// Sampling single pixels of a large picture would make it flicker when it moves.
TEST_F(Scene, ReducedPictureAveragesItsPixels) {
  constexpr int width = 403, height = 401, stripe = 2;
  const auto striped = filled(width, height, white);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const bool isBlack = x / stripe % 2 == 0;
      if (isBlack) striped->at(x, y) = black;
    }
  }
  const auto bitmap = make<Bitmap>(striped);
  bitmap->setScale(0.1);
  root->add(bitmap);

  for (int x = 1; x < 39; ++x) EXPECT_THAT(at(x, 20), LooksLike(0xFF808080)) << x;
}

// Small pictures are neighbours in the graphics memory. Enlarging them must not mix their edges.
TEST_F(Scene, SmallPicturesDoNotBleedIntoEachOther) {
  std::uint32_t color = red;
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) {
      const Point place{column * 33 + 0.4, row * 33 + 0.4};
      root->add(picture(7, 7, color, place)).setScale(3.3);
      color = color == red ? green : red;
    }
  }
  const auto shown = show();

  for (int y = 0; y < 100; ++y) {
    for (int x = 0; x < 100; ++x)
      EXPECT_THAT(shown->at(x, y), testing::AnyOf(nothing, red, green)) << x << ' ' << y;
  }
}

TEST_F(Scene, ChangedPictureIsRedrawn) {
  const auto pixels = filled(50, 50, red);
  root->add(make<Bitmap>(pixels));

  EXPECT_THAT(at(10, 10), LooksLike(red));

  pixels->at(10, 10) = blue;
  pixels->changed();
  redraw();

  EXPECT_THAT(at(10, 10), LooksLike(blue));
  EXPECT_THAT(at(11, 10), LooksLike(red));
}

int textures() { return Painter::shared().counters().textures; }

// Small pictures share textures.
TEST_F(Scene, PicturesThatShareTextureKeepTheirColors) {
  for (int x = 0; x < 100; ++x) {
    const int size = 20 + x * 37 % 180;  // many different sizes
    root->add(picture(size, size / 2 + 10, black + x, {double(x), 0}));
  }

  // Only the leftmost pixels of each picture can be seen beside the next one.
  for (int x = 0; x < 100; ++x) EXPECT_EQ(at(x, 0), black + x);
}

TEST_F(Scene, GraphicsMemoryIsFreedWithItsPictures) {
  const auto showNewPictures = [this] {
    root->removeChildren();
    for (int i = 0; i < 500; ++i) root->add(picture(100, 100, red));
    show();
  };
  showNewPictures();
  const int needed = textures();
  EXPECT_GT(needed, 1);

  showNewPictures();
  showNewPictures();
  EXPECT_EQ(textures(), needed);

  root->removeChildren();
  show();
  EXPECT_LT(textures(), needed);
}

// The space of a deleted picture is reused even if its neighbours remain.
TEST_F(Scene, ChangingCaptionsNeedNoMoreMemory) {
  std::vector<Ref<Bitmap>> captions;
  for (int i = 0; i < 100; ++i) captions.push_back(&root->add(picture(90, 20, white)));
  show();
  const int before = textures();

  for (int i = 0; i < 2000; ++i) {
    const int caption = i * 7 % 100;  // never the neighbour of the last one
    const int width = 60 + i % 60, height = 18 + i % 5;
    captions[caption]->setPixels(filled(width, height, white));
    if (i % 10 == 9) show();
  }

  EXPECT_EQ(textures(), before);
}

// Returns pictures of 4 MB each, in different shades. All of them together exceed the budget of the
// graphics memory, which is 24 MB.
std::vector<Ref<Bitmap>> largePictures() {
  std::vector<Ref<Bitmap>> pictures;
  for (int shade = 0; shade < 12; ++shade) pictures.push_back(picture(1000, 1000, black + shade));
  return pictures;
}

TEST_F(Scene, UnusedTexturesAreFreedAndRestored) {
  show();
  const int before = textures();
  const auto pictures = largePictures();
  constexpr int budget = 24, sizeOfPicture = 4;             // MB
  constexpr int mostTextures = budget / sizeOfPicture + 1;  // one more picture is allowed

  for (int round = 0; round < 2; ++round) {
    for (const auto& each : pictures) {
      root->removeChildren();
      root->add(each);
      Loop::step(1000);
      EXPECT_EQ(show()->at(5, 5), each->pixels()->at(5, 5));
      EXPECT_LE(textures(), before + mostTextures);
    }
  }
}

TEST_F(Scene, TexturesOnScreenAreNeverFreed) {
  for (const auto& each : largePictures()) root->add(each);
  show();
  Loop::step(5000);
  show();

  EXPECT_EQ(Painter::shared().counters().uploads, 0);
}

struct TiledPicture : Scene {
  // Shows nothing but this picture, with its pixel (at, at) in the middle.
  Ref<Pixels> showAround(int at, const Ref<Bitmap>& picture, double scale) {
    picture->setScale(scale);
    picture->setPosition(50 - at * scale, 50 - at * scale);
    root->removeChildren();
    root->add(picture);
    return show();
  }
};

// Four tiles of a huge picture meet at (510, 510). A small copy of this place has no tiles, and
// must look the same.
TEST_F(TiledPicture, HasNoSeams) {
  constexpr int corner = 510, margin = 60;
  const auto source = checkered(2000, 2000);
  const auto huge = make<Bitmap>(source);
  const auto small = make<Bitmap>(source->cut(corner - margin, corner - margin, 200, 200));

  for (const double scale : {1.0, 2.0, -2.0}) {
    SCOPED_TRACE(scale);
    const auto tiled = showAround(corner, huge, scale);
    EXPECT_EQ(Painter::shared().counters().quads, 4);

    expectSamePixels(*tiled, *showAround(margin, small, scale));
  }
}

TEST_F(Scene, BusyScreenNeedsFewBatches) {
  constexpr int rows = 300;
  root->add(make<Bitmap>(filled(1000, 1000, blue)));  // the background
  for (int i = 0; i < rows; ++i) {
    const auto row = make<Sprite>();
    row->setPosition(i % 20 * 4, i / 20 * 4);
    row->graphics().fill(0x808080, .5);
    row->graphics().rect(0, 0, 30, 20);
    row->add(picture(40 + i % 30, 40, red)).setScale(0.3);  // an icon
    row->add(picture(60 + i % 90, 16, white));              // a caption
    root->add(row);
  }

  show();

  EXPECT_EQ(Painter::shared().counters().quads, 1 + 3 * rows);
  EXPECT_LE(Painter::shared().counters().batches, 4);
}

TEST_F(Scene, UnchangedPicturesAreNotUploadedAgain) {
  root->add(picture(1000, 1000, blue));  // has a texture of its own
  root->add(picture(40, 40, red));       // shares one
  show();

  show();

  EXPECT_EQ(Painter::shared().counters().uploads, 0);
}

TEST_F(Scene, SnapshotIgnoresPlacement) {
  const auto sprite = make<Sprite>();
  sprite->add(picture(20, 10, red, {-10, -5}));
  sprite->add(picture(5, 5, blue, {15, 10}));
  sprite->setPosition(500, 500);
  sprite->setRotation(30);
  sprite->setAlpha(0.5);
  root->add(sprite);

  const auto snapshot = sprite->snapshot();

  ASSERT_EQ(snapshot->width(), 30);
  ASSERT_EQ(snapshot->height(), 20);
  EXPECT_THAT(snapshot->at(0, 0), LooksLike(red));
  EXPECT_THAT(snapshot->at(29, 19), LooksLike(blue));
  EXPECT_EQ(snapshot->at(29, 0), nothing);
}

TEST_F(Scene, SnapshotCanBeEnlarged) {
  constexpr double scale = 2;
  const auto snapshot = picture(20, 10, red)->snapshot(scale);

  EXPECT_EQ(snapshot->width(), 40);
  EXPECT_EQ(snapshot->height(), 20);
  EXPECT_THAT(snapshot->at(39, 19), LooksLike(red));
}

TEST_F(Scene, EmptyObjectHasNoSnapshot) { EXPECT_FALSE(make<Sprite>()->snapshot()); }

TEST_F(Scene, ObjectMayTakeSnapshotWhileBeingDrawn) {
  struct Mirror : Sprite {
    void draw(Painter& painter) const override {
      painter.rectangle({0, 0, 10, 10}, 0x00FF00, 1);
      painter.picture(*source->snapshot(), {10, 0, 10, 10});
      painter.rectangle({20, 0, 10, 10}, 0x0000FF, 1);
    }
    Ref<Bitmap> source = picture(10, 10, red);
  };
  root->add(make<Mirror>());

  EXPECT_THAT(at(5, 5), LooksLike(green));
  EXPECT_THAT(at(15, 5), LooksLike(red));
  EXPECT_THAT(at(25, 5), LooksLike(blue));
}

}  // namespace
