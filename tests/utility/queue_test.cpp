/*
 * Checks in which order a queue runs its steps and when it reports completion. Steps write their
 * names to a shared log, and the listener adds "complete", so one string shows the whole course of
 * events. Time passes only through Loop::step, which takes milliseconds, while steps last for
 * seconds.
 */
#include "model/utility/Queue.h"

#include <gtest/gtest.h>
#include <stdexcept>

#include "runtime/core/Errors.h"
#include "runtime/core/Loop.h"
#include "runtime/display/Events.h"

namespace {

class Queues : public ::testing::Test {
 protected:
  Queues() {
    queue_->on(event::complete, nullptr, [this] { log_ += "complete"; });
  }
  // Removes the error handler of a test, which may refer to local variables that are gone by now.
  ~Queues() override { catchErrors({}); }

  // Returns a step that writes its name to the log and lasts for some time.
  QueueObject step(const std::string& name, double seconds = 0) {
    // The name is copied, because the step runs after this function has returned.
    return {[this, name] { log_ += name + " "; }, seconds};
  }

  // Adds a step and starts the queue. If a step is already running, the new one waits for its
  // turn.
  void insertAndStart(QueueObject step) {
    constexpr bool start = true;
    queue_->insert(std::move(step), start);
  }

  std::string log_;
  Ref<Queue> queue_ = make<Queue>();
};

TEST_F(Queues, WaitUntilStarted) {
  queue_->insert(step("first"));
  Loop::step(1000);
  EXPECT_EQ(log_, "");

  queue_->startMovement();

  EXPECT_EQ(log_, "first complete");
}

TEST_F(Queues, RunStepsInOrderAndCompleteAfterLastOne) {
  queue_->insert(step("first", 0.5));
  queue_->insert(step("second"));
  insertAndStart(step("third", 1));
  EXPECT_EQ(log_, "first ");

  // After 600 ms, the first step has ended at 500 ms, the second took no time, and the third still
  // has most of its second left.
  Loop::step(600);
  EXPECT_EQ(log_, "first second third ");

  Loop::step(1000);
  EXPECT_EQ(log_, "first second third complete");
}

TEST_F(Queues, GoOnWithStepAddedWhileRunning) {
  insertAndStart(step("first", 0.5));
  insertAndStart(step("second"));
  EXPECT_EQ(log_, "first ");

  Loop::step(600);

  EXPECT_EQ(log_, "first second complete");
}

TEST_F(Queues, FinishRunningStepWhenPaused) {
  insertAndStart(step("first", 0.5));
  queue_->insert(step("second"));
  queue_->setPaused(true);
  Loop::step(1000);
  EXPECT_EQ(log_, "first ");  // the second step hasn't started

  queue_->setPaused(false);

  EXPECT_EQ(log_, "first second complete");  // at once, because the first step has ended
}

TEST_F(Queues, FinishRunningStepWhenCleared) {
  insertAndStart(step("first", 0.5));
  queue_->insert(step("second"));

  // Drops the waiting step only. The running one keeps its time, and completion is reported when
  // it ends.
  queue_->clear();
  EXPECT_EQ(log_, "first ");
  Loop::step(600);

  EXPECT_EQ(log_, "first complete");
}

TEST_F(Queues, ContinueAfterFailedStep) {
  std::string error;
  catchErrors([&error](const std::exception& e) { error = e.what(); });
  queue_->insert({[] { throw std::runtime_error("no such pet"); }});
  queue_->insert(step("second"));

  queue_->startMovement();

  EXPECT_EQ(log_, "second complete");
  EXPECT_EQ(error, "no such pet");
}

TEST_F(Queues, MayBeDeletedByTheirOwnStep) {
  // The step releases the fixture's reference to the queue that is running it. After that, neither
  // the second step nor the listener may be called.
  queue_->insert({[this] { queue_ = nullptr; }, 0.5});
  queue_->insert(step("second"));

  queue_->startMovement();
  Loop::step(1000);

  EXPECT_EQ(log_, "");
}

}  // namespace
