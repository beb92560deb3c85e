#include "Screen.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/RevampedDialogWindow.h"

namespace {

// Shows a white page below all windows, and measures its brightness from 0 to 1.
struct Shades : Screen {
  Shades() {
    container->addToLayer(rectangle({-40, -40, 880, 560}, 0xFFFFFF), GameContainer::LAYER_PROJECT);
  }
  static Ref<BasicWindow> open(DisplayObject* parent = nullptr,
                               const BasicWindowOptions& options = {}) {
    const auto window = make<BasicWindow>(options);
    window->setContent(rectangle({0, 0, 200, 100}));
    DialogManager::showDialog(window, parent);
    return window;
  }
  double light(Point at = {30, 450}) const {
    const Ref<Pixels> picture = container->snapshot();
    const Rect box = container->bounds();
    return (picture->at(int(at.x - box.x), int(at.y - box.y)) & 0xFF) / 255.0;
  }
  // The minimum, maximum and last brightness over time, and the largest change between two frames.
  struct Course {
    double darkest = 1, brightest = 0, last = 0, largestStep = 0;
  };
  Course watch(double milliseconds, Point at = {30, 450}) const {
    Course course;
    course.last = light(at);
    for (double time = 0; time < milliseconds; time += 33) {
      wait(33);
      const double now = light(at);
      course = {std::min(course.darkest, now), std::max(course.brightest, now), now,
                std::max(course.largestStep, std::fabs(now - course.last))};
    }
    return course;
  }
  // The page must be equally dark in all frames during this time.
  void expectSteadyShade(double milliseconds = 600) const {
    const Course course = watch(milliseconds);
    EXPECT_NEAR(course.darkest, dark, tolerance);
    EXPECT_NEAR(course.brightest, dark, tolerance);
  }

  static constexpr double bright = 1, dark = 0.25;  // the page without and with a shade
  static constexpr double tolerance = 0.01;         // for brightness
  static constexpr double smoothStep = 0.15;  // largest change between two frames of a smooth fade
};

TEST_F(Shades, StayWhileWindowHidesItsParent) {
  const auto parent = open();
  wait(600);
  EXPECT_NEAR(light(), dark, tolerance);

  const auto child = open(parent);
  expectSteadyShade();

  child->close();
  expectSteadyShade();
}

TEST_F(Shades, StayWhileMessageAppearsAndDisappears) {
  open();
  wait(600);

  DialogManager::showMessage("Title", "Text");
  expectSteadyShade();

  DialogManager::getLastDialog()->detach();
  expectSteadyShade();
}

TEST_F(Shades, StayWhileWindowIsReplaced) {
  const auto window = open();
  wait(600);

  window->remove();
  open();

  expectSteadyShade();
}

// A window may open just before a frame is drawn, so its shade must begin transparent.
TEST_F(Shades, AreTransparentInFirstFrame) {
  const auto window = make<GameSprite>();
  window->addBG();  // the shade

  DialogManager::showDialog(window);

  EXPECT_EQ(light(), bright);
  const Course opening = watch(600);
  EXPECT_LT(opening.largestStep, smoothStep);
  EXPECT_NEAR(opening.last, dark, tolerance);
}

// A white window replaces its white parent. The dark page must hardly show through in between.
TEST_F(Shades, DoNotShowThroughWhileWindowReplacesItsParent) {
  const auto openWhite = [](DisplayObject* parent) {
    const auto window = open(parent);
    window->setContent(rectangle({0, 0, 700, 300}, 0xFFFFFF));
    return window;
  };
  const Point onBothWindows{70, 240};
  const auto parent = openWhite(nullptr);
  wait(600);

  openWhite(parent);
  const Course opening = watch(600, onBothWindows);

  EXPECT_GT(opening.darkest, 0.7);
  EXPECT_EQ(opening.last, bright);
}

TEST_F(Shades, FadeOutWhenLastWindowIsRemoved) {
  const auto window = open();
  wait(600);

  window->remove();  // without sliding out
  const Course closing = watch(600);

  EXPECT_LT(closing.largestStep, smoothStep);
  EXPECT_EQ(closing.last, bright);
}

TEST_F(Shades, DisappearWhenWindowAndLoadingEndTogether) {
  const auto window = open();
  wait(600);
  DialogManager::showLoading();
  wait(200);

  window->remove();
  DialogManager::fadeOutLoading();
  wait(400);  // until both have faded out

  EXPECT_EQ(light(), bright);
}

TEST_F(Shades, FadeOverWindowBelowMessage) {
  open()->setContent(rectangle({0, 0, 700, 300}, 0xFFFFFF));
  wait(600);
  const Point onWindow{70, 240};
  EXPECT_EQ(light(onWindow), bright);

  DialogManager::showMessage("Title", "Text");
  const Course opening = watch(600, onWindow);
  EXPECT_LT(opening.largestStep, smoothStep);
  EXPECT_NEAR(opening.last, dark, tolerance);

  DialogManager::getLastDialog()->detach();
  const Course closing = watch(600, onWindow);
  EXPECT_LT(closing.largestStep, smoothStep);
  EXPECT_EQ(closing.last, bright);
}

// Some windows leave the player's gold and gems at the top of the screen visible.
TEST_F(Shades, NeverCoverVisibleResources) {
  const Point onResources{30, 2};
  const auto parent = open(nullptr, {.showResources = true});
  wait(600);
  const double before = light(onResources);
  EXPECT_GT(before, 0.8);

  open(parent, {.showResources = true});
  const Course opening = watch(600, onResources);

  EXPECT_NEAR(opening.darkest, before, 0.03);
  EXPECT_NEAR(opening.brightest, before, 0.03);
}

TEST_F(Shades, DoNotAppearForShortLoading) {
  DialogManager::showLoading();
  const Course loading = watch(300);
  DialogManager::hideLoading();
  const Course afterwards = watch(300);

  EXPECT_NEAR(loading.darkest, bright, tolerance);
  EXPECT_NEAR(afterwards.darkest, bright, tolerance);
}

TEST_F(Shades, StayTheSameForShortLoadingOverWindow) {
  open();
  wait(600);

  DialogManager::showLoading();
  expectSteadyShade(300);

  DialogManager::hideLoading();
  expectSteadyShade(300);
}

TEST_F(Shades, FadeInDuringLongLoading) {
  DialogManager::showLoading();

  const Course loading = watch(1200);

  EXPECT_LT(loading.largestStep, smoothStep);
  EXPECT_NEAR(loading.last, dark, tolerance);
}

}  // namespace
