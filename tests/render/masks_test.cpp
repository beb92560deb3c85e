/*
 * Checks which pixels remain when clips and masks limit an object. setMask() shows an object only
 * where the mask covers it, and a second argument of true reverses this, so that the covered part
 * is cut out. A mask without a place of its own in the tree moves with the masked object. The
 * tests sample pixels inside and outside the covered area, for shapes, pictures and masks within
 * masks.
 */
#include "Scene.h"

namespace {

Ref<Sprite> circle(double x, double y, double radius) {
  const auto sprite = make<Sprite>();
  sprite->graphics().fill(0);
  sprite->graphics().circle(x, y, radius);
  return sprite;
}

TEST_F(Scene, ClipsCutAndNest) {
  const auto outer = make<Sprite>(), inner = make<Sprite>();
  outer->setPosition(10, 10);
  outer->setClip(Rect{0, 0, 40, 40});
  inner->setPosition(20, 0);
  // On the screen, the outer clip spans 10 to 50 both ways, and this one begins at x = 30 and y =
  // 20. Red remains from 30 to 50 across and from 20 to 50 down.
  inner->setClip(Rect{0, 10, 100, 100});
  inner->add(picture(90, 90, red, {-50, 0}));
  outer->add(inner);
  root->add(outer);
  root->add(picture(10, 10, blue, {80, 80}));  // outside again
  EXPECT_THAT(at(31, 21), LooksLike(red));
  EXPECT_THAT(at(49, 49), LooksLike(red));
  EXPECT_EQ(at(29, 30), nothing);  // left of the inner clip
  EXPECT_EQ(at(40, 19), nothing);  // above it
  EXPECT_EQ(at(50, 30), nothing);  // right of the outer one
  EXPECT_THAT(at(85, 85), LooksLike(blue));
}

TEST_F(Scene, TurnedClipsTurnAlong) {
  const auto holder = make<Sprite>();
  holder->setPosition(50, 50);
  holder->setRotation(45);
  holder->setClip(Rect{-20, -20, 40, 40});
  holder->add(picture(100, 100, red, {-50, -50}));
  root->add(holder);
  EXPECT_THAT(at(50, 25), LooksLike(red));  // the upper corner
  EXPECT_EQ(at(35, 33), nothing);
  EXPECT_EQ(at(65, 67), nothing);
}

TEST_F(Scene, AMaskShowsOnlyWhatItCovers) {
  const auto masked = picture(100, 100, red);
  const auto mask = circle(30, 30, 20);
  masked->setMask(mask);
  root->add(masked);
  root->add(picture(10, 10, blue, {90, 90}));
  EXPECT_THAT(at(30, 30), LooksLike(red));
  // This pixel is in the bounding box of the circle, but 22.6 pixels from its centre, so the shape
  // itself must do the masking.
  EXPECT_EQ(at(14, 14), nothing);
  EXPECT_THAT(at(95, 95), LooksLike(blue));

  mask->setPosition(40, 40);
  shot = {};
  EXPECT_EQ(at(30, 30), nothing);
  EXPECT_THAT(at(70, 70), LooksLike(red));

  masked->setMask(mask, true);
  shot = {};
  EXPECT_THAT(at(30, 30), LooksLike(red));
  EXPECT_EQ(at(70, 70), nothing);
}

// The same as a rectangle takes another way, without the stencil.
TEST_F(Scene, ARectangleMasksAsWell) {
  const auto mask = make<Sprite>();
  mask->graphics().fill(0, 0);  // what a mask looks like does not count
  mask->graphics().rect(0, 0, 20, 10);
  mask->setPosition(30, 30);
  const auto masked = picture(100, 100, red);
  masked->setMask(mask);
  root->add(mask);  // a mask with a place of its own in the tree
  root->add(masked);
  EXPECT_THAT(at(49, 39), LooksLike(red));
  EXPECT_EQ(at(29, 35), nothing);
  EXPECT_EQ(at(40, 40), nothing);

  // A mask without any width covers nothing and hides the whole picture. It must not count as
  // having no mask.
  mask->setScaleX(0);  // an empty bar
  shot = {};
  EXPECT_EQ(at(35, 35), nothing);
}

TEST_F(Scene, TransparentPartsOfAPictureMaskNothing) {
  const auto ring = filled(60, 60, white);
  for (int y = 20; y < 40; ++y) {
    for (int x = 20; x < 40; ++x) ring->at(x, y) = 0;
  }
  const auto masked = picture(100, 100, red);
  masked->setMask(make<Bitmap>(ring));
  root->add(masked);
  EXPECT_THAT(at(10, 10), LooksLike(red));
  EXPECT_EQ(at(30, 30), nothing);
  EXPECT_EQ(at(70, 70), nothing);
}

TEST_F(Scene, MasksNest) {
  const auto outer = make<Sprite>(), inner = make<Sprite>();
  outer->setMask(circle(40, 50, 30));
  // At y = 50, the outer mask spans x from 10 to 70, and this reversed one cuts out 30 to 90. That
  // leaves red from 10 to 30 and blue from 30 to 70.
  inner->setMask(circle(60, 50, 30), true);
  inner->add(picture(100, 100, red));
  outer->add(picture(100, 100, blue));
  outer->add(inner);
  root->add(outer);
  EXPECT_THAT(at(20, 50), LooksLike(red));
  EXPECT_THAT(at(50, 50), LooksLike(blue));  // cut out of the inner one only
  EXPECT_EQ(at(80, 50), nothing);
}

TEST_F(Scene, AMaskMayBeMaskedItself) {
  const auto mask = make<Sprite>(), part = circle(30, 50, 25);
  // At y = 50, the part spans x from 5 to 55 and its own mask 25 to 75, so 25 to 55 is left of it.
  part->setMask(circle(50, 50, 25));
  mask->add(part);
  mask->add(picture(10, 10, white, {80, 80}));
  const auto masked = picture(100, 100, red);
  masked->setMask(mask);
  root->add(masked);
  EXPECT_THAT(at(40, 50), LooksLike(red));
  EXPECT_EQ(at(15, 50), nothing);
  EXPECT_EQ(at(65, 50), nothing);
  EXPECT_THAT(at(85, 85), LooksLike(red));
}

// More than the stencil has bits: they are used again.
TEST_F(Scene, ManyMasksOneAfterAnother) {
  for (int i = 0; i < 8; ++i) {
    // These pictures touch only the pixel at (0, 0), which no check reads. They just use up masks
    // before the grid is drawn.
    const auto masked = picture(1, 1, red);
    masked->setMask(circle(50, 50, 80));
    root->add(masked);
  }
  for (int i = 0; i < 25; ++i) {
    const auto masked = picture(20, 20, i % 2 ? red : blue, {i % 5 * 20.0, i / 5 * 20.0});
    masked->setMask(circle(10, 10, 8), i % 3 == 0);
    root->add(masked);
  }
  for (int i = 0; i < 25; ++i) {
    const int x = i % 5 * 20, y = i / 5 * 20;
    const std::uint32_t color = i % 2 ? red : blue;
    EXPECT_THAT(at(x + 10, y + 10), LooksLike(i % 3 == 0 ? nothing : color)) << i;
    // This pixel is 12 pixels from the centre of a circle with a radius of 8, but still inside the
    // picture, so it shows only where the mask is reversed.
    EXPECT_THAT(at(x + 2, y + 1), LooksLike(i % 3 == 0 ? color : nothing)) << i;
  }
}

}  // namespace
