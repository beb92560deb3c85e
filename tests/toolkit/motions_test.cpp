/*
 * Starts animations, interrupts them and checks that objects end up where they belong. Movement
 * puts a 40 x 40 box at (100, 100); its rests() and pulses() tell from clicks, bounds and color
 * what state the box is in. Animations advance while wait() runs, so the waits in a test decide at
 * which phase the next call comes.
 */
#include "Screen.h"
#include "ui/dialog/DialogManager.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Glow.h"
#include "ui/utility/Layout.h"

namespace {

struct Movement : Screen {
  Movement() {
    box->add(rectangle({0, 0, 40, 40}));
    layer.add(box).setPosition(100, 100);
  }
  // True if the object is in its place, fully visible and clickable.
  bool rests() {
    // The clicks are one unit inside two opposite corners, so a box that is shifted or shrunk by
    // more misses at least one.
    int clicks = 0;
    box->on(event::click, stage, [&] { ++clicks; });
    click(Point{101, 101});
    click(Point{139, 139});
    // The handler refers to a local variable, so it must go before this method returns.
    box->off(event::click, stage);
    return clicks == 2 && box->alpha() == 1 && box->scaleX() == 1 &&
           box->bounds(&layer) == Rect{100, 100, 40, 40};
  }
  // True if the object's brightness changes during the next half second.
  bool pulses() const {
    std::set<double> brightnesses;
    for (int i = 0; i < 5; ++i) {
      brightnesses.insert(box->color().redOffset);
      wait(100);
    }
    return brightnesses.size() > 1;
  }
  Sprite& layer = container->getLayer(GameContainer::LAYER_DIALOG);
  const Ref<GameSprite> box = make<GameSprite>();
};

struct InterruptedSlide : Movement {
  // Starts another animation at several moments during and after a slide.
  void expectToEndInPlace(const std::function<void()>& startOther) {
    // The same box is used for every moment, so a displacement left by one round can also fail the
    // next.
    for (double moment : {0, 40, 250, 700}) {
      Util::tweenIn(box, {.dy = -20});
      wait(moment);
      startOther();
      wait(1000);
      EXPECT_TRUE(rests()) << "after " << moment;
    }
  }
};

TEST_F(InterruptedSlide, EndsInPlaceAfterAnotherSlide) {
  expectToEndInPlace([this] { Util::tweenIn(box, {.dx = 30, .dScale = 0.15}); });
}

TEST_F(InterruptedSlide, EndsInPlaceAfterSlidingOutAndBack) {
  expectToEndInPlace([this] {
    Util::tweenOut(box, {.dy = 20});
    wait(200);
    // This must also cancel the end of tweenOut(), which would take the box off the screen.
    Util::tweenIn(box, {.dy = -20});
  });
}

TEST_F(InterruptedSlide, EndsInPlaceAfterShaking) {
  expectToEndInPlace([this] { Util::shake(box, 1, 2); });
}

TEST_F(InterruptedSlide, EndsInPlaceAfterHighlight) {
  expectToEndInPlace([this] {
    Util::highlight(box);
    wait(50);
    Util::disableHighlight(box);
  });
}

TEST_F(InterruptedSlide, EndsInPlaceAfterPressOnGlow) {
  expectToEndInPlace([this] {
    Util::glow(box);
    wait(50);
    click(*box);
  });
}

TEST_F(Movement, ObjectReturnsToItsPlaceWhenStopped) {
  const Rect place = box->bounds(&layer);
  Util::tweenOut(box, {.dy = 20});
  wait(200);
  // Without this check, the test would also pass if the box had never moved.
  EXPECT_NE(box->bounds(&layer), place);

  Util::stopTween(box);

  EXPECT_EQ(box->bounds(&layer), place);
}

TEST_F(Movement, ObjectStaysIfStoppedWhileSlidingOut) {
  Util::tweenOut(box);
  wait(200);

  Util::stopTween(box);
  // Long enough for the slide to have ended and removed the box, had it not been stopped.
  wait(1000);

  EXPECT_FALSE(box->leaving);
  EXPECT_TRUE(box->parent());
}

// While the child is open, its parent is hidden. The parent must not reappear when both close.
struct WindowWithChild : Movement {
  WindowWithChild() {
    for (const auto& window : {parent, child}) window->setContent(rectangle({0, 0, 200, 100}));
    DialogManager::showDialog(parent);
    DialogManager::showDialog(child, parent);
    wait(600);
  }
  void expectBothClosed() {
    wait(1000);
    EXPECT_FALSE(DialogManager::hasPopup());
    EXPECT_FALSE(parent->stage());
  }
  const Ref<BasicWindow> parent = make<BasicWindow>(), child = make<BasicWindow>();
};

TEST_F(WindowWithChild, DisappearsIfItClosesFirst) {
  // The parent closes while it is hidden; closing the child must then not bring it back.
  parent->close();
  child->close();

  expectBothClosed();
}

TEST_F(WindowWithChild, DisappearsIfItClosesLast) {
  child->close();
  parent->close();

  expectBothClosed();
}

TEST_F(Movement, HighlightKeepsPulsingAfterSlide) {
  Util::highlight(box);
  EXPECT_TRUE(pulses());

  Util::tweenIn(box);
  wait(600);  // until the slide is over

  EXPECT_TRUE(pulses());
}

TEST_F(Movement, HighlightEndsWithOriginalColorWhenObjectIsRemoved) {
  Util::highlight(box);
  wait(300);

  box->remove();
  // The color is reset at once, and no later frame may change it again.
  EXPECT_EQ(box->color(), ColorTransform{});
  wait(200);
  EXPECT_EQ(box->color(), ColorTransform{});
}

TEST_F(Movement, HighlightDoesNotAccessDeletedObject) {
  auto passing = make<Sprite>();
  Util::highlight(passing);

  // The sprite has no parent, so this drops the test's only reference to it.
  passing = nullptr;
  wait(200);  // the sanitizers would report an access
}

TEST_F(Movement, GlowMovesWithItsObject) {
  const Glow* glow = Util::addGlow(box);

  Util::tweenIn(box, {.dy = -20});
  wait(100);

  // Once the slide were over, even a glow that never moves would match the box.
  EXPECT_LT(box->shift().y, 0);  // still sliding
  EXPECT_EQ(glow->toGlobal({}), box->toGlobal({}));
}

}  // namespace
