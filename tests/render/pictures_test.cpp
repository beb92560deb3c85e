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

TEST_F(Scene, PicturesStayCrispAtAnyPosition) {
  const auto source = checkered(9, 7);
  const auto holder = make<Sprite>();
  holder->add(make<Bitmap>(source)).setPosition(10.3, 10.7);
  root->add(holder);

  for (double x : {0.0, 0.25, 0.5, 0.99, 7.4}) {
    holder->setPosition(x, x / 2);
    const auto shown = show();
    std::vector<std::uint32_t> drawn;
    for (int i = 0; i < 100 * 100; ++i) {
      if (shown->data()[i] >> 24) drawn.push_back(shown->data()[i]);
    }
    EXPECT_THAT(drawn, testing::ElementsAreArray(source->data(), 9 * 7)) << x;
  }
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
    const auto first = [&](std::uint32_t color) {
      return std::find(shown->data(), shown->data() + 100, color) - shown->data();
    };
    EXPECT_EQ(first(green) - first(red), 21) << x;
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

TEST_F(Scene, RotatedEdgesAreSmoothOnRequest) {
  const auto shape = make<Sprite>();
  shape->graphics().fill(0xFFFFFF);
  shape->graphics().rect(-30, -30, 60, 60);
  shape->setPosition(50, 50);
  shape->setRotation(10);
  root->add(shape);
  const auto soft = [&](bool smooth) {
    Painter::shared().setSmoothEdges(smooth);
    const auto shown = show();
    return std::count_if(shown->data(), shown->data() + 100 * 100,
                         [](std::uint32_t pixel) { return pixel != 0 && pixel != white; });
  };

  EXPECT_THAT(soft(true), testing::AllOf(testing::Ge(200), testing::Le(600)));
  EXPECT_EQ(soft(false), 0);
}

TEST_F(Scene, EnlargedPicturesAreFiltered) {
  const auto pair = filled(2, 2, white);
  pair->data()[0] = pair->data()[2] = red;
  const auto bitmap = make<Bitmap>(pair);
  bitmap->setScale(50);
  root->add(bitmap);
  const std::uint32_t between = show()->data()[50 * 100 + 50];

  EXPECT_THAT(between, testing::Not(testing::AnyOf(LooksLike(red), LooksLike(white))));
}

// Sampling single pixels of a large picture would make it flicker when it moves.
TEST_F(Scene, ReducedPictureAveragesItsPixels) {
  const auto striped = filled(403, 401, white);
  for (int i = 0; i < 403 * 401; ++i) {
    if (i % 403 % 4 < 2) striped->data()[i] = black;
  }
  const auto bitmap = make<Bitmap>(striped);
  bitmap->setScale(0.1);
  root->add(bitmap);

  for (int x = 1; x < 39; ++x) EXPECT_THAT(at(x, 20), LooksLike(0xFF808080)) << x;
}

TEST_F(Scene, SmallPicturesDoNotBleedIntoEachOther) {
  // These pictures are neighbours in the graphics memory.
  for (int i = 0; i < 9; ++i) {
    const auto bitmap = picture(7, 7, i % 2 ? red : green, {i % 3 * 33 + 0.4, i / 3 * 33 + 0.4});
    bitmap->setScale(3.3);
    root->add(bitmap);
  }
  const auto shown = show();

  for (int i = 0; i < 100 * 100; ++i) {
    const std::uint32_t pixel = shown->data()[i];
    EXPECT_TRUE(pixel == nothing || pixel == red || pixel == green) << hex(pixel);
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
  constexpr int roomFor = 24 / 4;

  for (int round = 0; round < 2; ++round) {
    for (std::size_t i = 0; i < pictures.size(); ++i) {
      root->removeChildren();
      root->add(pictures[i]);
      Loop::step(1000);
      EXPECT_EQ(show()->at(5, 5), black + i);
      EXPECT_LE(textures(), before + roomFor + 1);  // the budget may be exceeded by one picture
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

// Compares the place where four tiles meet with a small picture of the same place, which has no
// tiles.
TEST_F(Scene, HugePictureIsTiledWithoutSeams) {
  constexpr int corner = 510, around = 60;
  constexpr int cut = corner - around;
  const auto source = checkered(2000, 2000);
  const auto huge = make<Bitmap>(source);
  const auto small = make<Bitmap>(source->cut(cut, cut, 200, 200));

  for (const double scale : {1.0, 2.0, -2.0}) {
    SCOPED_TRACE(scale);
    // Show the corner of the tiles in the middle of the scene.
    huge->setScale(scale);
    huge->setPosition(50 - corner * scale, 50 - corner * scale);
    small->setScale(scale);
    small->setPosition(50 - around * scale, 50 - around * scale);

    root->removeChildren();
    root->add(huge);
    const auto tiled = show();
    EXPECT_EQ(Painter::shared().counters().quads, 4);
    root->removeChildren();
    root->add(small);
    expectSamePixels(*tiled, *show());
  }
}

TEST_F(Scene, BusyScreenNeedsFewBatches) {
  root->add(make<Bitmap>(filled(1000, 1000, blue)));
  for (int i = 0; i < 300; ++i) {
    const auto row = make<Sprite>();
    row->setPosition(i % 20 * 4, i / 20 * 4);
    row->graphics().fill(0x808080, .5);
    row->graphics().rect(0, 0, 30, 20);
    row->add(picture(40 + i % 30, 40, red)).setScale(0.3);  // an icon
    row->add(picture(60 + i % 90, 16, white));              // a caption
    root->add(row);
  }
  show();

  EXPECT_EQ(Painter::shared().counters().quads, 901);
  EXPECT_LE(Painter::shared().counters().batches, 4);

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
