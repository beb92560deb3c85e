/*
 * Checks vector shapes in two ways. The tests on a bare Graphics object draw nothing on a screen:
 * they set a fill or line, add a shape, and compare its bounds and hit area with computed
 * geometry. The tests on a Scene draw through its root sprite instead, then read back pixels or
 * count texture uploads. Fill and line are set before the shape that they should apply to, and
 * clearing drops both the shapes and the style.
 */
#include "Scene.h"

namespace {

// A white shape.
struct Shapes : testing::Test {
  Shapes() { graphics.fill(0xFFFFFF); }

  void expectBounds(const Rect& expected) const {
    const Rect& actual = graphics.bounds();
    EXPECT_NEAR(actual.x, expected.x, 1e-9);
    EXPECT_NEAR(actual.y, expected.y, 1e-9);
    EXPECT_NEAR(actual.width, expected.width, 1e-9);
    EXPECT_NEAR(actual.height, expected.height, 1e-9);
  }
  bool covers(double x, double y) const { return graphics.contains({x, y}); }
  Graphics graphics;
};

TEST_F(Shapes, RectangleReachesFromEdgeToEdge) {
  graphics.rect(10, 20, 30, 5);

  expectBounds({10, 20, 30, 5});
  EXPECT_TRUE(covers(10, 20));
  EXPECT_TRUE(covers(39.9, 24.9));
  EXPECT_FALSE(covers(9.9, 20));
  // The right edge at 10 + 30 = 40 no longer belongs to the shape, whereas the left edge at 10
  // does.
  EXPECT_FALSE(covers(40, 22));
}

TEST_F(Shapes, RectangleCanBeDrawnBackwards) {
  // Spans 40 - 30 = 10 to 40 and 25 - 5 = 20 to 25, so the starting point becomes the excluded
  // bottom right corner.
  graphics.rect(40, 25, -30, -5);

  expectBounds({10, 20, 30, 5});
  EXPECT_TRUE(covers(10, 20));
  EXPECT_FALSE(covers(40, 25));
}

TEST_F(Shapes, InvisibleCircleCanBeClicked) {
  constexpr double alpha = 0;
  graphics.fill(0, alpha);
  graphics.circle(10, 10, 10);

  expectBounds({0, 0, 20, 20});
  EXPECT_TRUE(covers(10, 10));
  // Inside the bounds, but 12.7 from the centre, beyond the radius of 10.
  EXPECT_FALSE(covers(1, 1));
}

TEST_F(Shapes, RoundedRectangleLacksItsCorners) {
  graphics.roundRect(0, 0, 40, 20, 10);

  expectBounds({0, 0, 40, 20});
  EXPECT_TRUE(covers(20, 1));
  // The corner's arc is centred on (10, 10). This point is 9.6 away from there, and the next one
  // 10.5, just outside the radius.
  EXPECT_TRUE(covers(3.2, 3.2));
  EXPECT_FALSE(covers(2.6, 2.6));
  EXPECT_FALSE(covers(39, 19));
}

TEST_F(Shapes, CircleIsExact) {
  graphics.circle(0, 0, 100);

  expectBounds({-100, -100, 200, 200});
  EXPECT_TRUE(covers(-99.8, 0));
  // On the diagonal, a radius of 100 reaches 70.7 in both directions.
  EXPECT_TRUE(covers(70.5, 70.5));
  EXPECT_FALSE(covers(70.9, 70.9));
}

TEST_F(Shapes, CurveReachesHalfwayToItsControlPoint) {
  const Point control{50, 100};
  graphics.moveTo(0, 0);
  graphics.curveTo(control.x, control.y, 100, 0);

  expectBounds({0, 0, 100, 50});
  EXPECT_TRUE(covers(50, 49));
  EXPECT_FALSE(covers(50, 51));
  // At x = 10, the curve is at t = 0.1 and y = 2 * 0.1 * 0.9 * 100 = 18. Straight lines to the
  // control point would reach 20.
  EXPECT_FALSE(covers(10, 19)) << "a triangle would cover this";
}

// An outline without a fill.
struct Outlines : Shapes {
  // The base constructor has already set a white fill, which would make the inside count as
  // covered.
  Outlines() { graphics.clear(); }
};

TEST_F(Outlines, ReachBeyondShapeByHalfTheirThickness) {
  constexpr double thickness = 2;
  graphics.line(thickness);
  graphics.rect(10, 10, 20, 20);

  expectBounds({9, 9, 22, 22});
  EXPECT_TRUE(covers(9.5, 20));
  EXPECT_TRUE(covers(10.5, 20));
  EXPECT_FALSE(covers(20, 20));
}

TEST_F(Outlines, MayBeSingleLine) {
  constexpr double thickness = 4;
  graphics.line(thickness);
  graphics.moveTo(10, 10);
  graphics.lineTo(10, 50);

  // The line also reaches 2 units past both ends, from 8 to 52, hence the height of 44.
  expectBounds({8, 8, 4, 44});
  EXPECT_TRUE(covers(8.1, 30));
  EXPECT_TRUE(covers(11.9, 30));
  EXPECT_FALSE(covers(12.1, 30));
}

TEST_F(Outlines, AreNotDrawnWithoutThickness) {
  graphics.line(0);
  graphics.rect(10, 10, 20, 20);

  expectBounds({});
  EXPECT_FALSE(covers(10, 10));
}

TEST_F(Shapes, DisappearWhenCleared) {
  graphics.rect(0, 0, 10, 10);

  graphics.clear();

  expectBounds({});
  EXPECT_FALSE(covers(5, 5));
}

TEST_F(Scene, ShapesAreFilledAndOutlined) {
  root->graphics().fill(0xFF0000);
  root->graphics().line(4, 0x0000FF);
  root->graphics().rect(10, 10, 30, 30);

  EXPECT_THAT(at(25, 25), LooksLike(red));
  // The outline covers 8 to 12, so its inner half overlaps the fill and has to be painted over it.
  EXPECT_THAT(at(10, 25), LooksLike(blue));
}

TEST_F(Scene, LinearGradientChangesFromLeftToRight) {
  const GradientStop redStop{.color = 0xFF0000, .alpha = 1, .ratio = 0};
  const GradientStop blueStop{.color = 0x0000FF, .alpha = 1, .ratio = 1};
  root->graphics().linearGradient({redStop, blueStop}, {0, 0}, {100, 0});
  root->graphics().rect(0, 0, 100, 100);

  EXPECT_THAT(at(0, 50), LooksLike(red));
  EXPECT_THAT(at(49, 50), LooksLike(mixed(red, 0.5, blue)));
  EXPECT_THAT(at(99, 50), LooksLike(blue));
}

TEST_F(Scene, RadialGradientCanFadeOut) {
  const GradientStop opaque{.color = 0xFFFFFF, .alpha = 1, .ratio = 0};
  const GradientStop transparent{.color = 0xFFFFFF, .alpha = 0, .ratio = 1};
  constexpr double radius = 40;
  root->graphics().radialGradient({opaque, transparent}, {50, 50}, radius);
  root->graphics().rect(0, 0, 100, 100);
  const auto alphaAt = [this](int x, int y) { return at(x, y) >> 24; };

  EXPECT_GT(alphaAt(50, 50), 240);
  EXPECT_NEAR(alphaAt(70, 50), 128, 8);  // half the radius
  EXPECT_EQ(alphaAt(95, 50), 0);
}

TEST_F(Scene, RectanglesNeedNoTexture) {
  root->graphics().fill(0xFF0000);
  root->graphics().rect(0, 0, 5000, 4000);

  show();

  EXPECT_EQ(uploads(), 0);
}

TEST_F(Scene, ShapeIsUploadedOnlyWhenItChanges) {
  root->graphics().fill(0xFF0000);
  root->graphics().circle(50, 50, 20);
  show();
  EXPECT_EQ(uploads(), 1);

  root->setPosition(10, 20);
  root->setRotation(20);
  show();
  // The count doesn't add up over the test. Moving and rotating reuse the texture that is already
  // uploaded.
  EXPECT_EQ(uploads(), 0);

  root->graphics().circle(10, 10, 2);
  show();
  EXPECT_EQ(uploads(), 1);
}

// Counts exact matches in one column, so a row in which red is blended with the background doesn't
// count.
int redRows(const Pixels& shown) {
  int count = 0;
  for (int y = 0; y < shown.height(); ++y) {
    if (shown.at(10, y) == red) ++count;
  }
  return count;
}

TEST_F(Scene, ThinLinesNeverDisappear) {
  root->setScale(0.6);  // now, a line of 1 unit is thinner than a pixel

  // A step is 1.7 * 0.6 = 1.02 pixels, so the line's position within a pixel shifts slightly each
  // time. It must fill exactly one row, neither vanishing nor blurring across two.
  for (double y = 0; y < 60; y += 1.7) {
    root->graphics().clear();
    root->graphics().fill(0xFF0000);
    root->graphics().rect(0, y, 50, 1);

    EXPECT_EQ(redRows(*show()), 1) << y;
  }
}

void drawShapes(Graphics& graphics, double size) {
  graphics.clear();
  graphics.fill(0x00FF00);
  graphics.circle(0, 0, size);
  graphics.line(size);
  graphics.curveTo(size, 10, 10, size);
  graphics.roundRect(size, 0, 10, size, size);
  // Whatever the size, the gradient's end and the next rectangle contain NAN.
  graphics.linearGradient({{0, 1, 0}, {0, 0, 1}}, {size, size}, {NAN, 0});
  graphics.rect(NAN, size, 100, 100);
}

// They must not crash the game, take forever, or spoil what is drawn afterwards.
TEST_F(Scene, AbsurdSizesAreHarmless) {
  Sprite& absurd = root->add(make<Sprite>());
  // Added after the absurd sprite to lie above it, since a large green circle would otherwise
  // cover the pixel that is checked.
  root->add(picture(10, 10, red));

  for (const double size : {0.0, 1e-9, 1e4, 1e9, 1e300, HUGE_VAL, double(NAN), -1e300}) {
    drawShapes(absurd.graphics(), size);
    // The result doesn't matter, only that the hit test returns.
    absurd.graphics().contains({5, 5});
    EXPECT_THAT(show()->at(5, 5), LooksLike(red)) << size;
  }
}

TEST_F(Scene, ShapeMuchLargerThanScreenIsShown) {
  root->graphics().fill(0x00FF00);
  // The rounded corners keep this from being a plain rectangle, which would need no texture.
  root->graphics().roundRect(-30'000, -30'000, 60'000, 60'000, 5);

  EXPECT_THAT(at(50, 50), LooksLike(green));
}

}  // namespace
