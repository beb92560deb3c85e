#include "Scene.h"

namespace {

TEST_F(Scene, NestedClipsIntersect) {
  const auto outer = make<Sprite>(), inner = make<Sprite>();
  outer->setPosition(10, 10);
  outer->setClip(Rect{0, 0, 40, 40});
  inner->setPosition(20, 0);
  inner->setClip(Rect{0, 10, 100, 100});
  inner->add(picture(90, 90, red, {-30, 0}));
  outer->add(inner);
  root->add(outer);

  EXPECT_THAT(at(31, 21), LooksLike(red));
  EXPECT_THAT(at(49, 49), LooksLike(red));
  EXPECT_EQ(at(29, 30), nothing);  // left of the inner clip
  EXPECT_EQ(at(40, 19), nothing);  // above the inner clip
  EXPECT_EQ(at(50, 30), nothing);  // right of the outer clip
}

TEST_F(Scene, ClipDoesNotAffectNextObject) {
  Sprite& clipped = root->add(make<Sprite>());
  clipped.setClip(Rect{0, 0, 10, 10});
  clipped.add(picture(100, 100, red));
  root->add(picture(10, 10, blue, {80, 80}));

  EXPECT_EQ(at(50, 50), nothing);
  EXPECT_THAT(at(85, 85), LooksLike(blue));
}

// A square turned by 45 degrees stands on one of its corners. Its bounding box reaches from 22 to
// 78 in both directions.
TEST_F(Scene, RotatedClipUsesItsBoundingBox) {
  const auto holder = make<Sprite>();
  holder->setPosition(50, 50);
  holder->setRotation(45);
  holder->setClip(Rect{-20, -20, 40, 40});
  holder->add(picture(100, 100, red, {-50, -50}));
  root->add(holder);

  EXPECT_THAT(at(24, 24), LooksLike(red));  // a corner of the box, outside the square itself
  EXPECT_THAT(at(76, 76), LooksLike(red));
  EXPECT_EQ(at(50, 20), nothing);
  EXPECT_EQ(at(80, 50), nothing);
}

TEST_F(Scene, EmptyRotatedClipHidesEverything) {
  const auto holder = make<Sprite>();
  holder->setPosition(50, 50);
  holder->setRotation(45);
  holder->setClip(Rect{});
  holder->add(picture(100, 100, red, {-50, -50}));
  root->add(holder);

  EXPECT_EQ(at(50, 50), nothing);
}

}  // namespace
