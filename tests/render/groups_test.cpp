#include "Scene.h"

namespace {

// Draws each of its children as a group.
struct Holder : Sprite {
  void draw(Painter& painter) const override {
    for (int i = 0; i < count(); ++i) {
      painter.beginGroup();
      at(i)->paint(painter);
      painter.endGroup();
    }
  }
};

// Shows windows on a white background.
struct Groups : Scene {
  Groups() { root->add(picture(100, 100, white)); }
  // Returns a red square of 40 x 40 pixels, whose lower half is covered in blue.
  static Ref<Sprite> window(Point at) {
    auto window = make<Sprite>();
    window->add(picture(40, 40, red));
    window->add(picture(40, 20, blue, {0, 20}));
    window->setPosition(at);
    return window;
  }
  std::uint32_t upperHalf(Point window) { return at(int(window.x) + 5, int(window.y) + 5); }
  std::uint32_t lowerHalf(Point window) { return at(int(window.x) + 5, int(window.y) + 35); }

  const Ref<Holder> holder = make<Holder>();
};

// The red behind the blue half must not show through.
TEST_F(Groups, FadeAsOnePicture) {
  constexpr Point left{10, 10}, right{55, 30};
  root->add(holder);
  holder->add(window(left)).setAlpha(0.5);
  holder->add(window(right)).setAlpha(0.25);

  EXPECT_THAT(upperHalf(left), LooksLike(mixed(red, 0.5, white)));
  EXPECT_THAT(lowerHalf(left), LooksLike(mixed(blue, 0.5, white)));
  EXPECT_THAT(upperHalf(right), LooksLike(mixed(red, 0.25, white)));
  EXPECT_THAT(lowerHalf(right), LooksLike(mixed(blue, 0.25, white)));
}

TEST_F(Groups, KeepOuterClipColorAndAlpha) {
  constexpr Point place{10, 10};
  constexpr double middle = 10 + 40 / 2;  // of the window
  const auto outer = make<Sprite>();
  outer->setClip(Rect{0, 0, middle, 100});
  outer->setColor({.redMultiplier = 0, .greenMultiplier = 0, .blueMultiplier = 0});
  outer->setAlpha(0.5);
  outer->add(holder);
  root->add(outer);
  holder->add(window(place)).setAlpha(0.5);

  EXPECT_THAT(lowerHalf(place), LooksLike(mixed(black, 0.5 * 0.5, white)));
  EXPECT_EQ(at(middle + 5, 45), white);
}

}  // namespace
