/*
 * Checks how a clip rectangle limits what a sprite's children show when clips are nested, moved,
 * turned or empty. Each test finishes its tree under root before reading pixels, because the first
 * at() draws the scene and later calls reuse that picture. Cut pixels must equal nothing exactly.
 */
#include "Scene.h"

namespace {

constexpr Rect leftHalf{0, 0, 50, 100}, upperHalf{0, 0, 100, 50};  // of the scene

TEST_F(Scene, NestedClipsIntersect) {
  Sprite& outer = root->add(make<Sprite>());
  Sprite& inner = outer.add(make<Sprite>());
  inner.add(picture(100, 100, red));

  outer.setClip(leftHalf);
  inner.setClip(upperHalf);

  EXPECT_THAT(at(25, 25), LooksLike(red));
  EXPECT_EQ(at(75, 25), nothing);
  EXPECT_EQ(at(25, 75), nothing);
}

TEST_F(Scene, ClipMovesWithItsObject) {
  Sprite& clipped = root->add(make<Sprite>());
  clipped.add(picture(100, 100, red));
  clipped.setClip(leftHalf);

  clipped.setPosition(50, 0);

  EXPECT_EQ(at(25, 50), nothing);
  EXPECT_THAT(at(75, 50), LooksLike(red));
}

TEST_F(Scene, ClipDoesNotAffectNextObject) {
  Sprite& clipped = root->add(make<Sprite>());
  clipped.setClip(Rect{0, 0, 10, 10});
  clipped.add(picture(100, 100, red));
  // Lies outside the 10 x 10 clip of its sibling, so it would vanish if that clip stayed in force.
  root->add(picture(10, 10, blue, {80, 80}));

  EXPECT_EQ(at(50, 50), nothing);
  EXPECT_THAT(at(85, 85), LooksLike(blue));
}

// A square turned by 45 degrees stands on one of its corners. Its bounding box is 1.4 times as wide
// as the square.
TEST_F(Scene, RotatedClipUsesItsBoundingBox) {
  constexpr int center = 50, reach = 28;  // the square has sides of 40 pixels
  Sprite& turned = root->add(make<Sprite>());
  turned.setPosition(center, center);
  turned.setRotation(45);
  turned.setClip(Rect{-20, -20, 40, 40});
  turned.add(picture(100, 100, red, {-50, -50}));

  const int justInside = center - reach + 2, justOutside = center - reach - 2;
  EXPECT_THAT(at(justInside, justInside), LooksLike(red));
  EXPECT_EQ(at(center, justOutside), nothing);
}

TEST_F(Scene, EmptyRotatedClipHidesEverything) {
  const auto holder = make<Sprite>();
  holder->setPosition(50, 50);
  holder->setRotation(45);
  // No area is left to show. The picture covers (50, 50), so the test fails if an empty clip is
  // taken for no clip at all.
  holder->setClip(Rect{});
  holder->add(picture(100, 100, red, {-50, -50}));
  root->add(holder);

  EXPECT_EQ(at(50, 50), nothing);
}

}  // namespace
