#include "Scene.h"

namespace {

TEST_F(Scene, ShapesHaveExactBoundsAndEdges) {
  struct Case {
    const char* what;
    void (*draw)(Graphics&);
    Rect bounds;
    std::vector<Point> on, off;
  };
  const Case cases[] = {
      {"rectangle",
       [](Graphics& g) { g.rect(10, 20, 30, 5); },
       {10, 20, 30, 5},
       {{10, 20}, {39.9, 24.9}},
       {{9.9, 20}, {40, 22}}},
      {"rectangle drawn backwards",
       [](Graphics& g) { g.rect(40, 25, -30, -5); },
       {10, 20, 30, 5},
       {{10, 20}},
       {{40, 25}}},
      {"of alpha 0",
       [](Graphics& g) {
         g.fill(0, 0);
         g.circle(10, 10, 10);
       },
       {0, 0, 20, 20},
       {{10, 10}},
       {{1, 1}}},
      {"round corners",
       [](Graphics& g) { g.roundRect(0, 0, 40, 20, 10); },
       {0, 0, 40, 20},
       {{20, 1}, {3.2, 3.2}},
       {{2.6, 2.6}, {39, 19}}},
      {"circle",
       [](Graphics& g) { g.circle(0, 0, 100); },
       {-100, -100, 200, 200},
       {{70.5, 70.5}, {-99.8, 0}},
       {{70.9, 70.9}}},
      {"curve",
       [](Graphics& g) {
         g.moveTo(0, 0);
         g.curveTo(50, 100, 100, 0);
       },
       {0, 0, 100, 50},
       {{50, 49}},
       {{50, 51}, {10, 20}}},
      {"line alone",
       [](Graphics& g) {
         g.clear();
         g.line(4);
         g.moveTo(10, 10);
         g.lineTo(10, 50);
       },
       {8, 8, 4, 44},
       {{8.1, 30}, {11.9, 30}},
       {{12.1, 30}}},
      {"outline",
       [](Graphics& g) {
         g.clear();
         g.line(2);
         g.rect(10, 10, 20, 20);
       },
       {9, 9, 22, 22},
       {{9.5, 20}, {10.5, 20}},
       {{20, 20}}},
      {"no line of thickness 0",
       [](Graphics& g) {
         g.clear();
         g.line(0);
         g.rect(10, 10, 20, 20);
       },
       {},
       {},
       {{10, 10}}},
      {"cleared",
       [](Graphics& g) {
         g.rect(0, 0, 10, 10);
         g.clear();
       },
       {},
       {},
       {{5, 5}}},
  };

  for (const Case& each : cases) {
    Graphics graphics;
    graphics.fill(0xFFFFFF);
    each.draw(graphics);
    const Rect &box = graphics.bounds(), &wanted = each.bounds;
    EXPECT_NEAR(box.x, wanted.x, 1e-9) << each.what;
    EXPECT_NEAR(box.y, wanted.y, 1e-9) << each.what;
    EXPECT_NEAR(box.width, wanted.width, 1e-9) << each.what;
    EXPECT_NEAR(box.height, wanted.height, 1e-9) << each.what;
    for (Point p : each.on) EXPECT_TRUE(graphics.contains(p)) << each.what << p.x << ' ' << p.y;
    for (Point p : each.off) EXPECT_FALSE(graphics.contains(p)) << each.what << p.x << ' ' << p.y;
  }
}

TEST_F(Scene, ShapesAreFilledAndOutlined) {
  root->graphics().fill(0xFF0000);
  root->graphics().line(4, 0x0000FF);
  root->graphics().rect(10, 10, 30, 30);

  EXPECT_THAT(at(25, 25), LooksLike(red));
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
  const auto circle = make<Sprite>();
  circle->graphics().fill(0xFF0000);
  circle->graphics().circle(50, 50, 20);
  root->add(circle);
  show();
  EXPECT_EQ(uploads(), 1);

  circle->setPosition(10, 20);
  circle->setRotation(20);
  show();
  EXPECT_EQ(uploads(), 0);

  circle->graphics().circle(10, 10, 2);
  show();
  EXPECT_EQ(uploads(), 1);
}

TEST_F(Scene, ThinLinesNeverDisappear) {
  root->setScale(0.6);

  for (int i = 0; i < 40; ++i) {
    root->graphics().clear();
    root->graphics().fill(0xFF0000);
    root->graphics().rect(0, i * 1.7, 50, 1);
    const auto shown = show();

    int redRows = 0;
    for (int y = 0; y < 100; ++y) {
      if (shown->at(10, y) == red) ++redRows;
    }
    EXPECT_EQ(redRows, 1) << i;
  }
}

// Nothing may crash or take forever, whatever is drawn.
TEST_F(Scene, AbsurdSizesAreHarmless) {
  constexpr double infinite = HUGE_VAL, none = NAN;
  const auto sprite = make<Sprite>();
  root->add(sprite);
  for (double size : {0.0, 1e-9, 1e4, 1e9, 1e300, infinite, none, -1e300}) {
    Graphics& g = sprite->graphics();
    g.clear();
    g.fill(0x00FF00);
    g.circle(0, 0, size);
    g.line(size);
    g.curveTo(size, 10, 10, size);
    g.roundRect(size, 0, 10, size, size);
    g.linearGradient({{0, 1, 0}, {0, 0, 1}}, {size, size}, {none, 0});
    g.rect(none, size, 100, 100);
    show();
    static_cast<void>(g.contains({5, 5}));
  }
}

TEST_F(Scene, ShapeMuchLargerThanScreenIsShown) {
  root->graphics().fill(0x00FF00);
  root->graphics().roundRect(-30'000, -30'000, 60'000, 60'000, 5);

  EXPECT_THAT(at(50, 50), LooksLike(green));
}

}  // namespace
