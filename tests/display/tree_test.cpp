/*
 * Tests how the display tree, the frame functions of a clip and the focus behave, above all when a
 * listener changes the tree or the focus while an operation is still running. Such tests register
 * a listener, start a removal or a change of focus, and then check where the objects ended up. The
 * nested change made by the listener has to survive the rest of the outer call.
 */
#include <gmock/gmock.h>

#include "runtime/core/Loop.h"
#include "runtime/display/Clip.h"
#include "runtime/display/Stage.h"
#include "runtime/display/TextField.h"

namespace {

using testing::ElementsAre;
using Log = std::vector<std::string>;

// GoogleTest builds a new fixture for each test, so listeners and children don't carry over. The
// stage must be declared before the sprites that are added to it. The child starts without a
// parent.
struct Tree : testing::Test {
  Ref<Stage> stage = make<Stage>(400, 300);
  Sprite& left = stage->add(make<Sprite>());
  Sprite& right = stage->add(make<Sprite>());
  const Ref<Sprite> child = make<Sprite>();

  TextField& addInput() {
    TextField& input = left.add(make<TextField>());
    input.setEditable(true);
    return input;
  }
};

TEST_F(Tree, ListenerMayRemoveChildASecondTime) {
  // These listeners stay registered, so they would call themselves endlessly if the inner detach()
  // announced the removal again.
  for (Name type : {event::removed, event::fromStage})
    child->on(type, nullptr, [&] { child->detach(); });
  left.add(child);

  left.removeChild(child);

  EXPECT_TRUE(left.empty());
  EXPECT_FALSE(child->stage());
}

TEST_F(Tree, ListenerMayMoveRemovedChildElsewhere) {
  left.add(child);
  child->once(event::removed, nullptr, [&] { right.add(child); });

  left.removeChild(child);

  EXPECT_TRUE(left.empty());
  EXPECT_EQ(child->parent(), &right);
  EXPECT_EQ(child->stage(), stage);
}

TEST_F(Tree, ListenerMayReturnChildToStage) {
  left.add(child);
  child->once(event::fromStage, nullptr, [&] { right.add(child); });

  left.removeChild(child);

  EXPECT_TRUE(left.empty());
  EXPECT_EQ(child->parent(), &right);
  EXPECT_EQ(child->stage(), stage);
}

// When the parent leaves the stage, the first of its children moves the second one elsewhere.
TEST_F(Tree, ChildStaysOnStageIfListenerMovesItElsewhere) {
  const Ref<Sprite> parent = make<Sprite>(), first = make<Sprite>(), second = make<Sprite>();
  left.add(parent);
  parent->add(first);
  parent->add(second);
  // This runs while the parent's subtree is still leaving the stage, so the second child is gone
  // from the parent before its turn comes.
  first->on(event::fromStage, nullptr, [&] { right.add(second); });

  left.removeChild(parent);

  EXPECT_FALSE(first->stage());
  EXPECT_EQ(second->stage(), stage);
}

TEST_F(Tree, ParentLeavesStageBeforeItsChildren) {
  left.add(child);
  Sprite& grandchild = child->add(make<Sprite>());
  Log log;
  child->on(event::removed, nullptr, [&] { log.push_back("child removed"); });
  child->on(event::fromStage, nullptr, [&] { log.push_back("child left stage"); });
  grandchild.on(event::removed, nullptr, [&] { log.push_back("grandchild removed"); });
  grandchild.on(event::fromStage, nullptr, [&] { log.push_back("grandchild left stage"); });

  left.removeChild(child);

  // The grandchild keeps its parent, so it hears only that it left the stage, not that it was
  // removed.
  EXPECT_THAT(log, ElementsAre("child removed", "child left stage", "grandchild left stage"));
}

TEST_F(Tree, ObjectScaledToZeroIsNotClickable) {
  Sprite &below = stage->add(make<Sprite>()), &above = stage->add(make<Sprite>());
  for (Sprite* each : {&below, &above}) {
    each->graphics().fill(0);
    each->graphics().rect(0, 0, 50, 50);
  }
  // Both squares cover this point, and the one added later wins.
  ASSERT_EQ(&stage->objectAt({20, 20}), &above);

  above.setScaleX(0);

  EXPECT_EQ(&stage->objectAt({20, 20}), &below);
}

TEST(Clips, RunAllFunctionsOfFrameOnce) {
  const auto clip = make<Clip>();
  clip->setTimeline(std::make_shared<Timeline>(Timeline{.frames = 3, .labels = {}, .tracks = {}}));
  Log log;
  clip->onFrame(2, nullptr, [&] { log.push_back("first"); });
  clip->onFrame(2, nullptr, [&] { log.push_back("second"); });

  clip->goStop(2);

  // The exact list also fails if a function runs twice or out of order.
  EXPECT_THAT(log, ElementsAre("first", "second"));
}

TEST_F(Tree, FocusStaysWhereListenerMovedIt) {
  TextField &before = addInput(), &clicked = addInput(), &chosen = addInput();
  stage->setFocus(&before);
  // This runs inside the outer setFocus(&clicked), which must then not overwrite the newer choice.
  before.on(event::focusOut, nullptr, [&] { stage->setFocus(&chosen); });
  clicked.on(event::focusIn, nullptr, [] { ADD_FAILURE() << "it never gets the focus"; });

  stage->setFocus(&clicked);

  EXPECT_EQ(stage->focus(), &chosen);
}

}  // namespace
