#include <gtest/gtest.h>

#include "runtime/core/Loop.h"
#include "runtime/display/Clip.h"
#include "runtime/display/Stage.h"
#include "runtime/display/TextField.h"

namespace {

struct Tree : testing::Test {
  Ref<Stage> stage = make<Stage>(400, 300);
  Sprite& left = stage->add(make<Sprite>());
  Sprite& right = stage->add(make<Sprite>());
  const Ref<Sprite> child = make<Sprite>();
};

TEST_F(Tree, ObjectCanMoveWhileBeingRemoved) {
  // The handlers remove the child a second time, as some destructors do.
  left.add(child);
  const auto owner = make<Sprite>();
  for (Name type : {event::removed, event::fromStage})
    child->on(type, owner, [&] { child->detach(); });
  left.removeChild(child);
  EXPECT_TRUE(left.empty());
  EXPECT_FALSE(child->stage());
  owner->endBonds();

  for (Name type : {event::removed, event::fromStage}) {
    left.add(child);
    child->once(type, nullptr, [&] { right.add(child); });
    left.removeChild(child);
    EXPECT_TRUE(left.empty());
    EXPECT_EQ(child->parent(), &right);
    EXPECT_EQ(child->stage(), stage);
    right.removeChildren();
    EXPECT_FALSE(child->stage());
  }
}

TEST_F(Tree, LeavingStageNotifiesEachObjectOnce) {
  left.add(child);
  const auto inner = make<Sprite>(), other = make<Sprite>();
  child->add(inner);
  child->add(other);
  std::string log;
  for (const auto& [object, letter] : {std::pair{child, 'c'}, {inner, 'i'}, {other, 'o'}}) {
    object->on(event::fromStage, nullptr, [&log, letter = letter] { log += letter; });
    object->on(event::removed, nullptr,
               [&log, letter = letter] { log += static_cast<char>(letter - 32); });
  }
  inner->on(event::fromStage, nullptr, [&] { other->detach(); });
  left.removeChild(child);
  EXPECT_EQ(log, "CciOo");
}

TEST_F(Tree, ObjectScaledToZeroIsNotClickable) {
  for (Sprite* each : {&left, &right}) {
    each->graphics().fill(0);
    each->graphics().rect(0, 0, 50, 50);
  }
  right.setScaleX(0);
  EXPECT_EQ(&stage->objectAt({20, 20}), &left);
}

TEST_F(Tree, EachFrameActionRunsOnce) {
  const auto clip = make<Clip>();
  clip->setTimeline(std::make_shared<Timeline>(Timeline{3, {}, {}}));
  std::string log;
  clip->onFrame(2, nullptr, [&] { log += 'a'; });
  clip->onFrame(2, nullptr, [&] { log += 'b'; });
  clip->goStop(2);
  EXPECT_EQ(log, "ab");
}

TEST_F(Tree, FocusStaysWhereItWasSetLast) {
  std::vector<TextField*> fields;
  std::string log;
  for (char letter : {'a', 'b', 'c'}) {
    auto& field = left.add(make<TextField>());
    field.setEditable(true);
    field.on(event::focusIn, nullptr, [&log, letter] { log += letter; });
    fields.push_back(&field);
  }
  stage->setFocus(fields[0]);
  fields[0]->on(event::focusOut, nullptr, [&] { stage->setFocus(fields[2]); });
  stage->setFocus(fields[1]);
  EXPECT_EQ(stage->focus(), fields[2]);
  EXPECT_EQ(log, "ac");
}

}  // namespace
