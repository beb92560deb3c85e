#include "Scene.h"

namespace {

struct Tinted {
  const char* what;
  std::uint32_t pixel;
  ColorTransform color, parentColor;
  double alpha, parentAlpha;
  std::uint32_t shown;
};

TEST_F(Scene, ColorsAreMultipliedThenOffset) {
  const ColorTransform same;
  const Tinted cases[] = {
      {"unchanged", 0xFF204060, same, same, 1, 1, 0xFF204060},
      {"half as bright", 0xFF204060, {.5, .5, .5}, same, 1, 1, 0xFF102030},
      {"twice as bright, up to white", 0xFF2040A0, {2, 2, 2}, same, 1, 1, 0xFF4080FF},
      {"offsets", 0xFF204060, {1, 1, 1, 255, 50, -50}, same, 1, 1, 0xFFFF722E},
      {"no darker than black", 0xFF204060, {1, 1, 1, -255, -60, -150}, same, 1, 1, 0xFF000400},
      {"offsets of parent and child add up",
       0xFF204060,
       {1, 1, 1, 200, 0, 0},
       {1, 1, 1, -150, 10, 0},
       1,
       1,
       0xFF524A60},
      {"the parent's multiplier takes the child's offset along",
       0xFF204060,
       {1, 1, 1, 100, 0, 0},
       {.5, 1, 1},
       1,
       1,
       0xFF424060},
      {"an offset out of range that comes back",
       0xFFFFFFFF,
       {2, 2, 2, -300, -300, -300},
       same,
       1,
       1,
       0xFFD2D2D2},
      {"alpha of parent and child", 0xFFFF8040, same, same, .5, .5, 0x40402010},
      {"an offset covers no more than the picture does",
       0x80000000,
       {1, 1, 1, 255, 0, 0},
       same,
       1,
       1,
       0x80800000},
      {"no offset where nothing is", 0, {1, 1, 1, 255, 255, 255}, same, 1, 1, 0},
  };

  for (const Tinted& each : cases) {
    const auto parent = make<Sprite>();
    const auto child = picture(100, 100, each.pixel);
    child->setColor(each.color);
    child->setAlpha(each.alpha);
    parent->setColor(each.parentColor);
    parent->setAlpha(each.parentAlpha);
    parent->add(child);
    root->removeChildren();
    root->add(parent);
    EXPECT_THAT(show()->at(5, 5), LooksLike(each.shown)) << each.what;
  }
}

TEST_F(Scene, LightIsAddedToBackground) {
  root->add(picture(100, 100, 0xFF204060));
  root->add(picture(50, 100, 0xFF400000)).setColor({.light = 1});

  EXPECT_THAT(at(10, 10), LooksLike(0xFF604060));
}

// Rectangles are drawn directly, and other shapes as pictures.
TEST_F(Scene, ColorTransformAppliesToShapes) {
  const auto rectangle = make<Sprite>(), circle = make<Sprite>();
  rectangle->graphics().fill(0x204060);
  rectangle->graphics().rect(0, 0, 20, 20);
  circle->graphics().fill(0x204060);
  circle->graphics().circle(50, 50, 10);
  root->add(rectangle);
  root->add(circle);

  const ColorTransform moreRed{.redOffset = 0x30};
  rectangle->setColor(moreRed);
  circle->setColor(moreRed);

  EXPECT_THAT(at(10, 10), LooksLike(0xFF504060));
  EXPECT_THAT(at(50, 50), LooksLike(0xFF504060));
}

TEST_F(Scene, LaterChildrenCoverEarlierOnes) {
  root->add(picture(50, 50, red));
  const auto shape = make<Sprite>();
  shape->graphics().fill(0x00FF00);
  shape->graphics().rect(20, 20, 50, 50);
  root->add(shape);
  root->add(picture(50, 50, blue, {40, 40}));

  EXPECT_THAT(at(10, 10), LooksLike(red));
  EXPECT_THAT(at(30, 30), LooksLike(green));
  EXPECT_THAT(at(60, 60), LooksLike(blue));

  root->setIndex(shape, 0);
  redraw();

  EXPECT_THAT(at(30, 30), LooksLike(red));
}

}  // namespace
