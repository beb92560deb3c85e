#include "Scene.h"

namespace {

struct Holder : Sprite {
  void draw(Painter& painter) const override {
    for (int i = 0; i < count(); ++i) {
      painter.beginGroup();
      at(i)->paint(painter);
      painter.endGroup();
    }
  }
};

struct Groups : Scene {
  Groups() { root->add(picture(100, 100, white)); }
  // Returns a red square whose lower half is covered in blue.
  static Ref<Sprite> window(Point at) {
    auto window = make<Sprite>();
    window->add(picture(40, 40, red));
    window->add(picture(40, 20, blue, {0, 20}));
    window->setPosition(at);
    return window;
  }
  const Ref<Holder> holder = make<Holder>();
};

TEST_F(Groups, FadeAsOnePicture) {
  root->add(holder);
  holder->add(window({10, 10})).setAlpha(0.5);
  holder->add(window({55, 30})).setAlpha(0.25);

  EXPECT_THAT(at(20, 15), LooksLike(0xFFFF8080));
  EXPECT_THAT(at(20, 45), LooksLike(0xFF8080FF));
  EXPECT_THAT(at(60, 35), LooksLike(0xFFFFC0C0));
  EXPECT_THAT(at(60, 65), LooksLike(0xFFC0C0FF));
  EXPECT_EQ(at(5, 5), white);
}

TEST_F(Groups, KeepOuterClipColorAndAlpha) {
  const auto outer = make<Sprite>();
  root->add(outer);
  outer->add(holder);
  outer->setClip(Rect{0, 0, 30, 100});
  outer->setColor({0, 0, 0});
  outer->setAlpha(0.5);
  holder->add(window({10, 10})).setAlpha(0.5);

  EXPECT_THAT(at(20, 45), LooksLike(0xFFBFBFBF));
  EXPECT_EQ(at(35, 45), white);
}

}  // namespace
