// Tests the guide's lessons on a stage without a game.

#include <gtest/gtest.h>

#include "runtime/core/Loop.h"
#include "tests/BareStage.h"
#include "ui/tutorial/OracleOverlay.h"

namespace {

// A lesson about an object on the main screen, which ends when the player clicks anywhere.
class LessonTest : public testing::Test, public BareStage {
 protected:
  LessonTest() {
    const auto subject = make<Sprite>();
    container->addToLayer(subject, GameContainer::LAYER_PROJECT);
    Oracle::showOracle({.subject = subject, .onClickAnywhere = [this] { isOver = true; }});
  }

  void clickAnywhere() {
    stage->movePointer({200, 100});
    stage->pressPointer();
    stage->releasePointer();
  }

  bool isOver = false;
};

// The player may have double-clicked the button that opened the lesson.
TEST_F(LessonTest, IgnoresClickRightAfterItHasAppeared) {
  Loop::step(200);
  clickAnywhere();
  EXPECT_FALSE(isOver);

  Loop::step(300);
  clickAnywhere();
  EXPECT_TRUE(isOver);
}

}  // namespace
