#include "model/utility/Queue.h"

#include <gtest/gtest.h>
#include <stdexcept>

#include "runtime/core/Errors.h"
#include "runtime/core/Loop.h"
#include "runtime/display/Events.h"

namespace {

class Queues : public ::testing::Test {
 protected:
  Queues() { listen(*queue); }
  void listen(Queue& to) {
    to.on(event::complete, nullptr, [this] { log += '!'; });
  }
  QueueObject step(char name, double seconds = 0) {
    return {[this, name] { log += name; }, seconds};
  }

  std::string log;
  Ref<Queue> queue = make<Queue>();
};

}  // namespace

TEST_F(Queues, StepsRunInOrderAndEndWithOneEvent) {
  queue->insert(step('a', 0.5));
  queue->insert(step('b'));
  queue->insert(step('c'));
  EXPECT_EQ(log, "");  // not started yet
  queue->startMovement();
  queue->insert(step('d', 1), true);
  EXPECT_EQ(log, "a");
  Loop::step(600);
  EXPECT_EQ(log, "abcd");
  Loop::step(1000);
  EXPECT_EQ(log, "abcd!");
}

TEST_F(Queues, PausingLetsRunningStepFinish) {
  queue->insert(step('a', 0.5), true);
  queue->insert(step('b'));
  queue->setPaused(true);
  Loop::step(1000);
  EXPECT_EQ(log, "a");
  queue->setPaused(false);
  EXPECT_EQ(log, "ab!");
}

TEST_F(Queues, ClearingLetsRunningStepFinish) {
  queue->insert(step('a', 0.5), true);
  queue->insert(step('b'));
  queue->clear();
  EXPECT_EQ(log, "a");
  Loop::step(600);
  EXPECT_EQ(log, "a!");
}

TEST_F(Queues, FailedStepDoesNotBlockOthers) {
  std::string error;
  catchErrors([&error](const std::exception& e) { error = e.what(); });
  queue->insert({[] { throw std::runtime_error("no such pet"); }});
  queue->insert(step('b'));
  queue->startMovement();
  catchErrors({});
  EXPECT_EQ(log, "b!");
  EXPECT_EQ(error, "no such pet");
}

TEST_F(Queues, StepMayDeleteItsQueue) {
  queue->insert({[this] { queue = nullptr; }, 0.5});
  queue->insert(step('b'));
  queue->startMovement();
  Loop::step(1000);
  EXPECT_EQ(log, "");
}
