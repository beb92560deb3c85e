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
  static int quads() { return Painter::shared().counters().quads; }
  // Compares the scene with an almost opaque copy of it, in which the painter can't skip hidden
  // parts.
  void checkPixels(const Ref<Sprite>& scene) {
    root->removeChildren();
    root->add(scene);
    scene->setAlpha(0.99999);
    const auto whole = showLarge();
    const int all = quads();
    scene->setAlpha(1);
    const auto seen = showLarge();
    scenesCut += quads() != all;
    for (int i = 0; i < 500 * 400; ++i)
      ASSERT_THAT(seen->data()[i], LooksLike(whole->data()[i])) << i % 500 << ' ' << i / 500;
  }
  int scenesCut = 0;
};

TEST_F(HiddenTest, HiddenObjectsAreNotDrawn) {
  root->add(picture(500, 400, blue));
  for (int i = 0; i < 50; ++i) root->add(picture(10, 10, red, {200.0 + i, 200}));
  showLarge();

  EXPECT_EQ(quads(), 51);

  DisplayObject& window = root->add(make<Bitmap>(card(300, 300, green)));
  window.setPosition(100, 50);
  showLarge();

  EXPECT_EQ(quads(), 5);  // the window, and the background around it in four parts

  window.setAlpha(0.99);
  showLarge();

  EXPECT_EQ(quads(), 52);
}

TEST_F(HiddenTest, SkippingHiddenPartsChangesNoPixel) {
  std::mt19937 random(7);
  const auto upTo = [&](int limit) { return static_cast<int>(random() % limit); };
  for (int round = 0; round < 40; ++round) {
    const auto scene = make<Sprite>();
    for (int i = 0; i < 25; ++i) {
      const auto holder = make<Sprite>();
      holder->setPosition(upTo(500), upTo(400));
      if (upTo(3) == 0) holder->setClip(Rect{-80, -70, 20.0 + upTo(200), 20.0 + upTo(200)});
      if (upTo(4) == 0) holder->setRotation(upTo(360));
      if (upTo(4) == 0) holder->setAlpha(0.5);
      if (upTo(4) == 0) holder->setColor({.light = 1});
      const std::uint32_t color = 0xFF000000 | (random() & 0x3F3F3F) + 0x404040;
      Bitmap& shown = holder->add(make<Bitmap>(card(60 + upTo(300), 60 + upTo(300), color)));
      shown.setPosition(-150, -150);
      shown.setScaleX(upTo(2) ? 1 : (upTo(50) - 25) / 10.0);  // may be 0
      shown.setScaleY(upTo(2) ? 1 : (upTo(50) - 25) / 10.0);
      scene->add(holder);
    }
    SCOPED_TRACE(round);
    checkPixels(scene);
  }

  EXPECT_GT(scenesCut, 20);
}

// A picture turned by 90 degrees is still a rectangle, but its pixels run the other way.
TEST_F(HiddenTest, WindowCoversPictureTurnedByRightAngle) {
  const auto scene = make<Sprite>(), turned = make<Sprite>();
  turned->setPosition(250, 200);
  turned->setRotation(90);
  turned->add(make<Bitmap>(card(200, 220, blue))).setPosition(-100, -150);
  scene->add(turned);
  scene->add(picture(200, 200, green, {120, 240}));
  checkPixels(scene);
}

}  // namespace
