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
    double least = 1, most = 0, last = 0, step = 0;
  };
  Course watch(double milliseconds, Point at = {30, 450}) const {
    Course course;
    course.last = light(at);
    for (double time = 0; time < milliseconds; time += 33) {
      wait(33);
      const double now = light(at);
      course = {std::min(course.least, now), std::max(course.most, now), now,
                std::max(course.step, std::fabs(now - course.last))};
    }
    return course;
  }
  static constexpr double dark = 0.25, exact = 0.01, gentle = 0.15;
};

TEST_F(Shades, StayWhileWindowsReplaceEachOther) {
  const auto parent = open();
  const Course opening = watch(600);
  EXPECT_LT(opening.step, gentle);
  EXPECT_NEAR(opening.last, dark, exact);

  const auto steady = [&](const char* during) {
    const Course course = watch(600);
    EXPECT_NEAR(course.least, dark, exact) << during;
    EXPECT_NEAR(course.most, dark, exact) << during;
  };
  const auto child = open(parent);
  steady("a window that hides its parent");
  DialogManager::showMessage("Title", "Text");
  steady("a message above it");
  DialogManager::getLastDialog()->detach();
  steady("the message's end");
  child->close();
  steady("the parent's return");
  parent->remove();
  open();
  steady("a window in the place of another");
}

TEST_F(Shades, FadeInEvenIfOpenedLateInFrame) {
  const auto late = make<GameSprite>();
  late->addBG();
  DialogManager::showDialog(late);
  EXPECT_EQ(light(), 1);  // still bright in the same frame
  const Course opening = watch(600);
  EXPECT_LT(opening.step, gentle);
  EXPECT_NEAR(opening.last, dark, exact);
}

TEST_F(Shades, PageNeverFlashesBetweenWindows) {
  const auto openWhite = [](DisplayObject* parent) {
    const auto window = open(parent);
    window->setContent(rectangle({0, 0, 700, 300}, 0xFFFFFF));
    return window;
  };
  const auto parent = openWhite(nullptr);
  wait(600);
  openWhite(parent);
  EXPECT_FALSE(parent->visible());
  const Course opening = watch(600, {70, 240});
  EXPECT_GT(opening.least, 0.7);
  EXPECT_EQ(opening.last, 1);
}

TEST_F(Shades, DisappearWithLastWindow) {
  const auto window = open();
  wait(600);
  window->remove();  // without sliding out
  const Course course = watch(600);
  EXPECT_LT(course.step, gentle);
  EXPECT_EQ(course.last, 1);
}

TEST_F(Shades, DisappearWhenWindowAndLoadingEndTogether) {
  const auto window = open();
  wait(600);
  DialogManager::showLoading();
  wait(200);
  window->remove();
  DialogManager::fadeOutLoading();
  EXPECT_EQ(watch(350).last, 1);
}

TEST_F(Shades, FadeOverWindowBelowMessage) {
  open()->setContent(rectangle({0, 0, 700, 300}, 0xFFFFFF));
  wait(600);
  const Point onWindow{70, 240};
  EXPECT_EQ(light(onWindow), 1);

  DialogManager::showMessage("Title", "Text");
  const Course opening = watch(600, onWindow);
  EXPECT_LT(opening.step, gentle);
  EXPECT_NEAR(opening.last, dark, exact);

  DialogManager::getLastDialog()->detach();
  const Course closing = watch(600, onWindow);
  EXPECT_LT(closing.step, gentle);
  EXPECT_EQ(closing.last, 1);
}

TEST_F(Shades, NeverCoverVisibleResources) {
  const auto parent = open(nullptr, {.showResources = true});
  wait(600);
  const Point top{30, 2};
  const double before = light(top);
  EXPECT_GT(before, 0.8);
  const auto child = open(parent, {.showResources = true});
  const Course course = watch(600, top);
  EXPECT_NEAR(course.least, before, 0.03);
  EXPECT_NEAR(course.most, before, 0.03);
}

TEST_F(Shades, DoNotAppearForShortLoading) {
  const double before = light();

  DialogManager::showLoading();
  const Course loading = watch(300);
  DialogManager::hideLoading();
  const Course afterwards = watch(300);

  EXPECT_NEAR(loading.least, before, exact);
  EXPECT_NEAR(afterwards.least, before, exact);
}

TEST_F(Shades, StayTheSameForShortLoadingOverWindow) {
  open();
  wait(600);

  DialogManager::showLoading();
  const Course loading = watch(300);
  DialogManager::hideLoading();
  const Course afterwards = watch(300);

  EXPECT_NEAR(loading.least, dark, exact);
  EXPECT_NEAR(afterwards.least, dark, exact);
}

TEST_F(Shades, FadeInDuringLongLoading) {
  DialogManager::showLoading();

  const Course loading = watch(1200);

  EXPECT_LT(loading.step, gentle);
  EXPECT_NEAR(loading.last, dark, exact);
}

}  // namespace
