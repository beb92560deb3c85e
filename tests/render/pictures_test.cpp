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

TEST_F(Scene, PicturesStayCrispBetweenPixels) {
  const auto source = checkered(9, 7);
  Bitmap& bitmap = root->add(make<Bitmap>(source));

  bitmap.setPosition(10.4, 20.4);
  expectSamePixels(*show()->cut(10, 20, 9, 7), *source);

  bitmap.setPosition(10.6, 20.6);
  expectSamePixels(*show()->cut(11, 21, 9, 7), *source);
}

// The window and the picture are rounded separately.
TEST_F(Scene, PicturesStayCrispInsideWindowBetweenPixels) {
  const auto source = checkered(9, 7);
  Sprite& window = root->add(make<Sprite>());
  window.setPosition(10.4, 10.4);

  window.add(make<Bitmap>(source)).setPosition(20.4, 20.4);

  expectSamePixels(*show()->cut(10 + 20, 10 + 20, 9, 7), *source);
}

// Returns the leftmost pixel of this colour in the top row.
int leftEdge(std::uint32_t color, const Pixels& shown) {
  int x = 0;
  while (x < shown.width() && shown.at(x, 0) != color) ++x;
  return x;
}

// The parts of a window must not jitter while it slides in.
TEST_F(Scene, ObjectsThatMoveTogetherKeepTheirDistance) {
  const auto window = make<Sprite>();
  window->add(picture(10, 10, red, {0.3, 0}));
  window->add(picture(10, 10, green, {20.6, 0}));
  root->add(window);
  const auto distance = [](const Pixels& shown) {
    return leftEdge(green, shown) - leftEdge(red, shown);
  };
  const int before = distance(*show());

  for (double x = 0; x < 3; x += 0.1) {
    window->setPosition(x, 0);
    EXPECT_EQ(distance(*show()), before) << x;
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

// A white square that is slightly turned, so that its edges cross the pixels.
struct TurnedSquare : Scene {
  TurnedSquare() {
    root->graphics().fill(0xFFFFFF);
    root->graphics().rect(-SIDE / 2, -SIDE / 2, SIDE, SIDE);
    root->setPosition(50, 50);
    root->setRotation(10);
  }
  ~TurnedSquare() override { Painter::shared().setSmoothEdges(false); }
  static constexpr double SIDE = 60;
};

TEST_F(TurnedSquare, HasSharpEdgesByDefault) {
  const auto shown = show();

  EXPECT_EQ(blendedPixels(*shown), 0);
}

TEST_F(TurnedSquare, CanHaveSmoothEdges) {
  Painter::shared().setSmoothEdges(true);

  const auto shown = show();

  constexpr double perimeter = 4 * SIDE;
  EXPECT_GT(blendedPixels(*shown), 0.8 * perimeter);
  const auto inside = shown->cut(30, 30, 40, 40);
  EXPECT_EQ(blendedPixels(*inside), 0);
}

TEST_F(Scene, EnlargedPicturesAreFiltered) {
  const auto redAndWhite = filled(2, 1, white);
  redAndWhite->at(0, 0) = red;
  const auto bitmap = make<Bitmap>(redAndWhite);
  bitmap->setScale(50);
  root->add(bitmap);

  const std::uint32_t between = at(50, 25);

  const int lightness = between & 0xFF;  // 0 in red, and 255 in white
  EXPECT_NEAR(lightness, 128, 10);
}

// Returns a picture with vertical stripes of 2 pixels.
Ref<Pixels> striped(int width, int height) {
  const auto pixels = filled(width, height, white);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const bool isBlack = x / 2 % 2 == 0;
      if (isBlack) pixels->at(x, y) = black;
    }
  }
  return pixels;
}

// Sampling single pixels of a large picture would make it flicker when it moves.
TEST_F(Scene, ReducedPictureAveragesItsPixels) {
  constexpr std::uint32_t grey = 0xFF808080;
  Bitmap& bitmap = root->add(make<Bitmap>(striped(400, 400)));

  bitmap.setScale(0.1);

  for (int x = 1; x < 39; ++x) EXPECT_THAT(at(x, 20), LooksLike(grey)) << x;
}

std::set<std::uint32_t> colorsOf(const Pixels& picture) {
  return {picture.data(), picture.data() + picture.width() * picture.height()};
}

// Small pictures are neighbours in the graphics memory. Enlarging them must not mix their edges.
TEST_F(Scene, SmallPicturesDoNotBleedIntoEachOther) {
  constexpr double enlarged = 3.3;
  for (int i = 0; i < 9; ++i) {
    const std::uint32_t color = i % 2 == 0 ? red : green;
    root->add(picture(7, 7, color, {i * 10.4, i * 10.4})).setScale(enlarged);
  }

  EXPECT_THAT(colorsOf(*show()), testing::UnorderedElementsAre(nothing, red, green));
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

// Returns the number of textures in graphics memory. Small pictures share them.
int textures() { return Painter::shared().counters().textures; }

TEST_F(Scene, PicturesThatShareTextureKeepTheirColors) {
  const auto shade = [](int index) { return black + index; };  // a different one for each picture
  std::vector<Ref<Bitmap>> pictures;
  for (int i = 0; i < 100; ++i) pictures.push_back(picture(20 + i, 20 + i, shade(i)));
  for (const auto& picture : pictures) picture->snapshot();  // uploads it

  for (int i = 0; i < 100; ++i) EXPECT_EQ(pictures[i]->snapshot()->at(0, 0), shade(i));
}

struct ManyPictures : Scene {
  void showNewPictures() {
    root->removeChildren();
    for (int i = 0; i < 500; ++i) root->add(picture(100, 100, red));
    show();
  }
};

TEST_F(ManyPictures, FreeTheirMemoryWhenRemoved) {
  showNewPictures();
  const int before = textures();

  root->removeChildren();
  show();

  EXPECT_LT(textures(), before);
}

TEST_F(ManyPictures, UseMemoryOfRemovedOnes) {
  showNewPictures();
  const int before = textures();

  showNewPictures();

  EXPECT_EQ(textures(), before);
}

struct ManyCaptions : Scene {
  ManyCaptions() {
    for (int i = 0; i < 100; ++i) captions.push_back(&root->add(picture(90, 20, white)));
    show();
  }
  // Replaces every second caption, beginning with this one.
  void replaceFrom(int first, int width) {
    for (std::size_t i = first; i < captions.size(); i += 2)
      captions[i]->setPixels(filled(width, 20, white));
    show();
  }
  std::vector<Ref<Bitmap>> captions;
};

// The space of a deleted picture is reused even if its neighbours remain.
TEST_F(ManyCaptions, NeedNoMoreTexturesWhenTheyChange) {
  const int before = textures();

  for (int width = 60; width < 90; width += 2) {
    replaceFrom(0, width);
    replaceFrom(1, width + 1);
  }

  EXPECT_EQ(textures(), before);
}

// Returns twelve pictures of 4 MB in different shades. The graphics memory has room for 24 MB, and
// for one more picture.
std::vector<Ref<Bitmap>> largePictures() {
  std::vector<Ref<Bitmap>> pictures;
  for (int shade = 0; shade < 12; ++shade) pictures.push_back(picture(1000, 1000, black + shade));
  return pictures;
}

struct LargePictures : Scene {
  // Shows nothing but this picture, and returns its colour on the screen.
  std::uint32_t showAlone(const Ref<Bitmap>& picture) {
    root->removeChildren();
    root->add(picture);
    Loop::step(1000);
    return show()->at(5, 5);
  }
  const std::vector<Ref<Bitmap>> pictures = largePictures();
};

TEST_F(LargePictures, AreFreedWhenMemoryIsFull) {
  show();
  const int before = textures();

  for (const auto& picture : pictures) showAlone(picture);

  constexpr int fitting = 24 / 4, oneMore = 1;
  EXPECT_EQ(textures() - before, fitting + oneMore);
}

TEST_F(LargePictures, AreUploadedAgainWhenNeeded) {
  for (const auto& picture : pictures) showAlone(picture);

  const std::uint32_t color = showAlone(pictures[0]);

  EXPECT_EQ(uploads(), 1);
  EXPECT_EQ(color, pictures[0]->pixels()->at(5, 5));
}

TEST_F(LargePictures, AreNeverFreedWhileTheyAreVisible) {
  for (const auto& picture : pictures) root->add(picture);
  show();

  Loop::step(5000);
  show();

  EXPECT_EQ(uploads(), 0) << "all pictures are still in the graphics memory";
}

// The middle of the screen shows the place where four tiles of a huge picture meet. A copy of this
// place is so small that it needs no tiles.
struct TiledPicture : Scene {
  Ref<Pixels> showHuge(double scale) { return showAround(CORNER, huge, scale); }
  Ref<Pixels> showCopy(double scale) { return showAround(MARGIN, copy, scale); }

  // Shows nothing but this picture, with its pixel (at, at) in the middle.
  Ref<Pixels> showAround(int at, const Ref<Bitmap>& picture, double scale) {
    picture->setScale(scale);
    picture->setPosition(50 - at * scale, 50 - at * scale);
    root->removeChildren();
    root->add(picture);
    return show();
  }

  static constexpr int CORNER = 510, MARGIN = 60;
  const Ref<Pixels> source = checkered(2000, 2000);
  const Ref<Bitmap> huge = make<Bitmap>(source);
  const Ref<Bitmap> copy = make<Bitmap>(source->cut(CORNER - MARGIN, CORNER - MARGIN, 200, 200));
};

TEST_F(TiledPicture, HasNoSeams) {
  constexpr double original = 1, enlarged = 2, mirrored = -2;

  for (const double scale : {original, enlarged, mirrored}) {
    SCOPED_TRACE(scale);
    expectSamePixels(*showHuge(scale), *showCopy(scale));
  }
}

TEST_F(TiledPicture, IsDrawnInTiles) {
  showHuge(1);

  EXPECT_EQ(Painter::shared().counters().quads, 4);
}

// The graphics card draws pictures faster if they come in few batches.
TEST_F(Scene, BusyScreenNeedsFewBatches) {
  root->add(make<Bitmap>(filled(1000, 1000, blue)));  // the background
  for (int y = 0; y < 90; ++y) {
    Sprite& row = root->add(make<Sprite>());
    row.setY(y);
    row.graphics().fill(0x808080, 0.5);
    row.graphics().rect(0, 0, 30, 20);
    row.add(picture(40, 40, red));    // an icon
    row.add(picture(60, 16, white));  // a caption
  }

  show();

  const auto& counters = Painter::shared().counters();
  ASSERT_GT(counters.quads, 200) << "many pictures and shapes";
  EXPECT_LE(counters.batches, 4);
}

TEST_F(Scene, UnchangedPicturesAreNotUploadedAgain) {
  root->add(picture(1000, 1000, blue));  // has a texture of its own
  root->add(picture(40, 40, red));       // shares one
  show();
  EXPECT_EQ(uploads(), 2);

  show();
  EXPECT_EQ(uploads(), 0);
}

TEST_F(Scene, SnapshotIgnoresPlacement) {
  const auto sprite = make<Sprite>();
  sprite->add(picture(20, 10, red));
  sprite->setPosition(500, 500);
  sprite->setRotation(30);
  sprite->setAlpha(0.5);

  expectSamePixels(*sprite->snapshot(), *filled(20, 10, red));
}

TEST_F(Scene, SnapshotIncludesAllChildren) {
  const auto sprite = make<Sprite>();
  sprite->add(picture(20, 10, red, {-10, -5}));
  sprite->add(picture(5, 5, blue, {15, 10}));

  const auto snapshot = sprite->snapshot();

  ASSERT_EQ(snapshot->width(), 10 + 15 + 5);
  ASSERT_EQ(snapshot->height(), 5 + 10 + 5);
  EXPECT_THAT(snapshot->at(0, 0), LooksLike(red));
  EXPECT_THAT(snapshot->at(29, 19), LooksLike(blue));
}

TEST_F(Scene, SnapshotCanBeEnlarged) {
  constexpr double scale = 2;
  const auto snapshot = picture(20, 10, red)->snapshot(scale);

  EXPECT_EQ(snapshot->width(), 40);
  EXPECT_EQ(snapshot->height(), 20);
  EXPECT_THAT(snapshot->at(39, 19), LooksLike(red));
}

TEST_F(Scene, EmptyObjectHasNoSnapshot) {
  const auto empty = make<Sprite>();

  EXPECT_FALSE(empty->snapshot());
}

// Draws a snapshot of another object between two rectangles.
struct Mirror : Sprite {
  void draw(Painter& painter) const override {
    painter.rectangle({0, 0, 10, 10}, 0x00FF00, 1);
    painter.picture(*reflected->snapshot(), {10, 0, 10, 10});
    painter.rectangle({20, 0, 10, 10}, 0x0000FF, 1);
  }
  Ref<Bitmap> reflected = picture(10, 10, red);
};

TEST_F(Scene, ObjectMayTakeSnapshotWhileBeingDrawn) {
  root->add(make<Mirror>());

  EXPECT_THAT(at(5, 5), LooksLike(green));
  EXPECT_THAT(at(15, 5), LooksLike(red));
  EXPECT_THAT(at(25, 5), LooksLike(blue));
}

}  // namespace
