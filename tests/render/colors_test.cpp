/*
 * Checks how colour transforms change pixels: a channel is multiplied, then offset, and only then
 * limited to its range. In nested objects, the parent's transform is applied to the result of the
 * child's. Most Colors tests go through shown(), which draws afresh on each call, while the Scene
 * tests use at(), which keeps its first drawing until redraw().
 */
#include "Scene.h"

namespace {

// A picture in a parent that can have colours of its own.
struct Colors : Scene {
  // Shows a picture of one colour, and returns the colour on the screen.
  std::uint32_t shown(std::uint32_t pixel, const ColorTransform& color,
                      const ColorTransform& parentColor = {}) {
    // A new parent for each call, detached at the end, keeps earlier pictures out of later
    // drawings.
    Sprite& parent = root->add(make<Sprite>());
    parent.setColor(parentColor);
    parent.add(picture(100, 100, pixel)).setColor(color);
    const std::uint32_t result = show()->at(5, 5);
    parent.detach();
    return result;
  }
};

TEST_F(Colors, CanBeMultiplied) {
  const ColorTransform halfAsBright{0.5, 0.5, 0.5}, twiceAsBright{2, 2, 2};

  EXPECT_THAT(shown(0xFF204060, halfAsBright), LooksLike(0xFF102030));
  EXPECT_THAT(shown(0xFF204060, twiceAsBright), LooksLike(0xFF4080C0));
}

TEST_F(Colors, CanHaveOffsets) {
  const ColorTransform offsets{.redOffset = 0x10, .greenOffset = 0x20, .blueOffset = -0x10};

  EXPECT_THAT(shown(0xFF204060, offsets), LooksLike(0xFF306050));
}

TEST_F(Colors, StayBetweenBlackAndWhite) {
  EXPECT_THAT(shown(0xFF808080, {.redMultiplier = 4}), LooksLike(0xFFFF8080));
  EXPECT_THAT(shown(0xFF808080, {.redOffset = 255}), LooksLike(0xFFFF8080));
  EXPECT_THAT(shown(0xFF808080, {.redOffset = -255}), LooksLike(0xFF008080));
}

// The multiplied colour is beyond white, but the offset brings it back.
TEST_F(Colors, AreLimitedOnlyAfterOffset) {
  const ColorTransform doubled{.redMultiplier = 2, .redOffset = -300};

  // Red is 510 - 300 = 210. Limiting it before the offset would give 255 - 300, which ends at 0.
  EXPECT_THAT(shown(white, doubled), LooksLike(0xFF00FFFF | (2 * 255 - 300) << 16));
}

TEST_F(Colors, AddOffsetsOfParentAndChild) {
  const ColorTransform child{.redOffset = 200}, parent{.redOffset = -150};

  EXPECT_THAT(shown(black, child, parent), LooksLike(0xFF000000 | (200 - 150) << 16));
}

TEST_F(Colors, MultiplyOffsetOfChildByParent) {
  const ColorTransform child{.redOffset = 100}, parent{.redMultiplier = 0.5};

  // Red is 50 rather than 100, because the parent scales the child's finished colour, offset
  // included.
  EXPECT_THAT(shown(black, child, parent), LooksLike(0xFF000000 | (100 / 2) << 16));
}

// The colours of transparent pixels are stored multiplied by their alpha.
TEST_F(Colors, OffsetsCoverNoMoreThanPicture) {
  constexpr std::uint32_t halfTransparentBlack = 0x80000000, halfTransparentRed = 0x80800000;

  // Full red at alpha 0x80 is stored as 0x80, so an offset can reach no more than that here. At
  // alpha 0, it adds nothing.
  EXPECT_THAT(shown(halfTransparentBlack, {.redOffset = 255}), LooksLike(halfTransparentRed));
  EXPECT_THAT(shown(nothing, {.redOffset = 255}), LooksLike(nothing));
}

TEST_F(Colors, MultiplyAlphaOfParentAndChild) {
  Sprite& parent = root->add(make<Sprite>());
  parent.add(picture(100, 100, white)).setAlpha(0.5);

  parent.setAlpha(0.5);

  // 0.5 * 0.5 leaves a quarter, and 255 / 4 is about 0x40. All four channels shrink, as colours
  // are stored multiplied by alpha.
  constexpr std::uint32_t quarterOfWhite = 0x40404040;
  EXPECT_THAT(at(5, 5), LooksLike(quarterOfWhite));
}

TEST_F(Scene, LightIsAddedToBackground) {
  root->add(picture(100, 100, 0xFF204060));
  root->add(picture(50, 100, 0xFF400000)).setColor({.light = 1});

  // Red is 0x20 + 0x40. Green and blue gain 0 and stay, where an ordinary opaque picture would
  // replace them.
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
  root->add(picture(50, 50, blue, {25, 25}));

  EXPECT_THAT(at(10, 10), LooksLike(red));
  EXPECT_THAT(at(30, 30), LooksLike(blue));
}

TEST_F(Scene, ShapesAndPicturesCoverEachOther) {
  Sprite& shape = root->add(make<Sprite>());
  shape.graphics().fill(0x00FF00);
  shape.graphics().rect(0, 0, 50, 50);
  root->add(picture(50, 50, red));
  EXPECT_THAT(at(10, 10), LooksLike(red));

  // Index 1 puts the shape in front of the picture. Without redraw(), at() would still read the
  // first drawing.
  root->setIndex(&shape, 1);
  redraw();
  EXPECT_THAT(at(10, 10), LooksLike(green));
}

}  // namespace
