/*
 * Checks that a group is faded as one finished picture instead of part by part. Holder paints each
 * child between beginGroup() and endGroup(), and Groups puts an opaque white background behind it,
 * so that expected colours can come from mixed(). The holder shows only once a test or NestedGroup
 * has added it to the tree.
 */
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

TEST_F(Groups, FadeAsOnePicture) {
  constexpr Point place{10, 10};
  root->add(holder);

  holder->add(window(place)).setAlpha(0.5);

  EXPECT_THAT(upperHalf(place), LooksLike(mixed(red, 0.5, white)));
  // If the parts were faded separately, red would mix with white first and blue would come on top,
  // so green would end near 63 instead of 127.
  EXPECT_THAT(lowerHalf(place), LooksLike(mixed(blue, 0.5, white))) << "no red shines through";
}

TEST_F(Groups, FadeIndependently) {
  constexpr Point left{10, 10}, right{55, 30};
  root->add(holder);

  holder->add(window(left)).setAlpha(0.5);
  holder->add(window(right)).setAlpha(0.25);

  EXPECT_THAT(upperHalf(left), LooksLike(mixed(red, 0.5, white)));
  EXPECT_THAT(upperHalf(right), LooksLike(mixed(red, 0.25, white)));
}

// A group inside another object, which has effects of its own.
struct NestedGroup : Groups {
  NestedGroup() {
    root->add(outer);
    outer->add(holder);
  }
  static constexpr Point PLACE{10, 10};
  const Ref<Sprite> outer = make<Sprite>();
  // This runs before the constructor body, but holder belongs to the base class and so exists
  // already.
  Sprite& inner = holder->add(window(PLACE));
};

TEST_F(NestedGroup, KeepsOuterClip) {
  outer->setClip(Rect{0, 0, 30, 100});

  EXPECT_THAT(at(29, 15), LooksLike(red));
  // The window reaches to x = 50, but the clip ends at 30. The white background belongs to root,
  // so it isn't clipped.
  EXPECT_EQ(at(31, 15), white);
}

TEST_F(NestedGroup, KeepsOuterColor) {
  outer->setColor({.redMultiplier = 0, .greenMultiplier = 0, .blueMultiplier = 0});

  EXPECT_THAT(upperHalf(PLACE), LooksLike(black));
}

TEST_F(NestedGroup, MultipliesItsAlphaByOuterAlpha) {
  outer->setAlpha(0.5);
  inner.setAlpha(0.5);

  EXPECT_THAT(upperHalf(PLACE), LooksLike(mixed(red, 0.5 * 0.5, white)));
}

}  // namespace
