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
  // Opens a window and waits until it has slid in.
  static Ref<BasicWindow> openCompletely(const BasicWindowOptions& options = {}) {
    const auto window = open(nullptr, options);
    wait(600);
    return window;
  }
  static Ref<BasicWindow> openWhiteWindow(DisplayObject* parent = nullptr) {
    const auto window = open(parent);
    window->setContent(rectangle({0, 0, 700, 300}, 0xFFFFFF));
    return window;
  }
  double light(Point at = ON_PAGE) const {
    const Ref<Pixels> picture = container->snapshot();
    const Rect box = container->bounds();
    return (picture->at(int(at.x - box.x), int(at.y - box.y)) & 0xFF) / 255.0;
  }
  // The minimum, maximum and last brightness over time, and the largest change between two frames.
  struct Course {
    double darkest = 1, brightest = 0, last = 0, largestStep = 0;
  };
  Course watch(double milliseconds, Point at = ON_PAGE) const {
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
  // The brightness must change to `end` without a jump.
  void expectSmoothFadeTo(double end, Point at = ON_PAGE, double milliseconds = 600) const {
    const Course course = watch(milliseconds, at);
    EXPECT_LT(course.largestStep, 0.15);
    EXPECT_NEAR(course.last, end, tolerance);
  }

  static constexpr Point ON_PAGE{30, 450};          // beside the windows
  static constexpr Point ON_WINDOW{70, 240};        // on a white window
  static constexpr double bright = 1, dark = 0.25;  // the page without and with a shade
  static constexpr double almostBright = 0.7;
  static constexpr double tolerance = 0.01;  // for brightness
};

TEST_F(Shades, StayWhileWindowReplacesItsParent) {
  const auto parent = openCompletely();
  EXPECT_NEAR(light(), dark, tolerance);

  const auto child = open(parent);  // hides its parent
  expectSteadyShade();

  child->close();  // shows its parent again
  expectSteadyShade();
}

TEST_F(Shades, StayWhileMessageAppearsAndDisappears) {
  openCompletely();

  DialogManager::showMessage("Title", "Text");
  expectSteadyShade();

  DialogManager::getLastDialog()->detach();
  expectSteadyShade();
}

TEST_F(Shades, StayWhileWindowIsReplaced) {
  const auto window = openCompletely();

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
  expectSmoothFadeTo(dark);
}

// Both windows are white, so the dark page below them must hardly be seen in between.
TEST_F(Shades, DoNotShowThroughWhileWindowReplacesItsParent) {
  const auto parent = openWhiteWindow();
  wait(600);

  openWhiteWindow(parent);
  const Course opening = watch(600, ON_WINDOW);

  EXPECT_GT(opening.darkest, almostBright);
  EXPECT_EQ(opening.last, bright);
}

TEST_F(Shades, FadeOutWhenLastWindowIsRemoved) {
  const auto window = openCompletely();

  window->remove();  // without sliding out

  expectSmoothFadeTo(bright);
}

TEST_F(Shades, DisappearWhenWindowAndLoadingEndTogether) {
  const auto window = openCompletely();
  DialogManager::showLoading();
  wait(200);

  window->remove();
  DialogManager::fadeOutLoading();
  wait(400);  // until both have faded out

  EXPECT_EQ(light(), bright);
}

TEST_F(Shades, FadeInOverWindowBelowMessage) {
  openWhiteWindow();
  wait(600);

  DialogManager::showMessage("Title", "Text");

  expectSmoothFadeTo(dark, ON_WINDOW);
}

TEST_F(Shades, FadeOutOverWindowWhenMessageDisappears) {
  openWhiteWindow();
  DialogManager::showMessage("Title", "Text");
  wait(600);

  DialogManager::getLastDialog()->detach();

  expectSmoothFadeTo(bright, ON_WINDOW);
}

// Some windows leave the player's gold and gems at the top of the screen visible.
TEST_F(Shades, NeverCoverVisibleResources) {
  const Point onResources{30, 2};
  const auto parent = openCompletely({.showResources = true});

  open(parent, {.showResources = true});

  EXPECT_GT(watch(600, onResources).darkest, almostBright);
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
  openCompletely();

  DialogManager::showLoading();
  expectSteadyShade(300);

  DialogManager::hideLoading();
  expectSteadyShade(300);
}

TEST_F(Shades, FadeInDuringLongLoading) {
  constexpr double longTime = 1200;

  DialogManager::showLoading();

  expectSmoothFadeTo(dark, ON_PAGE, longTime);
}

}  // namespace
