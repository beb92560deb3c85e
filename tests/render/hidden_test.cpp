#include <random>

#include "Scene.h"

namespace {

// Returns a card with transparent corners, and with stripes that reveal a shifted picture.
Ref<Pixels> card(int width, int height, std::uint32_t color) {
  const auto pixels = filled(width, height, color);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const int inwards = std::min(x, width - 1 - x) + std::min(y, height - 1 - y);
      if (inwards < 30) pixels->at(x, y) = nothing;
      if (x / 20 % 2 && inwards >= 30) pixels->at(x, y) ^= 0x00404040;
    }
  }
  return pixels;
}

struct HiddenTest : Scene {
  Ref<Pixels> showLarge() const {
    Painter& painter = Painter::shared();
    painter.beginPicture(500, 400);
    root->paint(painter);
    return painter.endPicture();
  }
  // Returns the number of rectangles that the last drawing consists of.
  static int quads() { return Painter::shared().counters().quads; }
  // Adds a window that covers the middle of the screen.
  DisplayObject& addWindow() {
    DisplayObject& window = root->add(make<Bitmap>(card(300, 300, green)));
    window.setPosition(100, 50);
    return window;
  }

  // The same scene, drawn completely and without its hidden parts.
  struct Drawings {
    Ref<Pixels> complete, reduced;
    bool partsWereSkipped;
  };
  Drawings drawBothWays(const Ref<Sprite>& scene) {
    root->removeChildren();
    root->add(scene);
    scene->setAlpha(0.99999);  // an object that isn't quite opaque hides nothing
    const auto complete = showLarge();
    const int quadsOfAll = quads();

    scene->setAlpha(1);
    const auto reduced = showLarge();
    return {complete, reduced, quads() != quadsOfAll};
  }
};

TEST_F(HiddenTest, ObjectsBehindWindowAreNotDrawn) {
  root->add(picture(10, 10, red, {200, 200}));
  DisplayObject& window = addWindow();

  showLarge();
  EXPECT_EQ(quads(), 1);

  window.setAlpha(0.99);  // now, the red picture shines through
  showLarge();
  EXPECT_EQ(quads(), 2);
}

TEST_F(HiddenTest, BackgroundIsDrawnOnlyAroundWindow) {
  root->add(picture(500, 400, blue));
  addWindow();

  showLarge();

  constexpr int window = 1, partsAround = 4;
  EXPECT_EQ(quads(), window + partsAround);
}

// Returns a card with a random size, place and look.
Ref<Sprite> randomCard(std::mt19937& random) {
  const auto upTo = [&](int limit) { return static_cast<int>(random() % limit); };
  const auto oneIn = [&](int chances) { return upTo(chances) == 0; };

  const int width = 60 + upTo(300);
  const int height = 60 + upTo(300);
  const std::uint32_t color = 0xFF404040 + (random() & 0x3F3F3F);
  const auto shown = make<Bitmap>(card(width, height, color));
  shown->setPosition(-150, -150);
  if (oneIn(2)) shown->setScaleX((upTo(50) - 25) / 10.0);  // may be 0 or negative
  if (oneIn(2)) shown->setScaleY((upTo(50) - 25) / 10.0);

  const auto holder = make<Sprite>();
  holder->add(shown);
  holder->setX(upTo(500));
  holder->setY(upTo(400));
  if (oneIn(3)) holder->setClip(Rect{-80, -70, 20.0 + upTo(200), 20.0 + upTo(200)});
  if (oneIn(4)) holder->setRotation(upTo(360));
  if (oneIn(4)) holder->setAlpha(0.5);
  if (oneIn(4)) holder->setColor({.light = 1});
  return holder;
}

TEST_F(HiddenTest, SkippingHiddenPartsChangesNoPixel) {
  std::mt19937 random(7);
  constexpr int scenes = 20, cards = 25;
  int scenesWithHiddenParts = 0;

  for (int i = 0; i < scenes; ++i) {
    SCOPED_TRACE(i);
    const auto scene = make<Sprite>();
    for (int card = 0; card < cards; ++card) scene->add(randomCard(random));

    const Drawings drawn = drawBothWays(scene);

    expectSamePixels(*drawn.reduced, *drawn.complete);
    if (drawn.partsWereSkipped) ++scenesWithHiddenParts;
  }

  EXPECT_GT(scenesWithHiddenParts, scenes / 2);  // otherwise, the test would check little
}

// The painter leaves out the hidden parts of upright pictures. It can't do so with a turned one,
// because its rows of pixels are columns on the screen.
TEST_F(HiddenTest, PictureTurnedByRightAngleIsDrawnWhole) {
  const auto scene = make<Sprite>();
  DisplayObject& turned = scene->add(make<Bitmap>(card(200, 200, blue)));
  turned.setRotation(90);
  turned.setPosition(350, 100);                    // in the middle of the screen
  scene->add(picture(250, 200, green, {0, 200}));  // hides the lower left quarter of the screen

  const Drawings drawn = drawBothWays(scene);

  EXPECT_FALSE(drawn.partsWereSkipped);
  expectSamePixels(*drawn.reduced, *drawn.complete);
}

}  // namespace
