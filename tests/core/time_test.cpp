/*
 * Checks timers, delayed calls and tweens against the clock of the loop, which the tests move by
 * hand with Loop::step() in milliseconds. Half a second therefore takes no real time, and results
 * don't depend on the speed of the machine; just the test of RealTime sleeps. Calls belong to an
 * owner and are dropped with it. Tweens take durations in seconds.
 */
#include <cmath>
#include <gtest/gtest.h>
#include <string>
#include <thread>

#include "runtime/core/Loop.h"
#include "runtime/core/Tween.h"

namespace {

class Time : public testing::Test {
 protected:
  Ref<Dispatcher> owner_ = make<Dispatcher>();
  int calls_ = 0;
  const std::function<void()> count_ = [this] { ++calls_; };
};

TEST_F(Time, RunsThirtyFramesPerSecond) {
  Loop::phases().on(event::frame, owner_.get(), count_);

  Loop::step(1000);

  // A frame lasts about 33.3 ms, so the count may differ by one at the edges of the second.
  EXPECT_NEAR(calls_, 30, 1);
}

TEST_F(Time, RunsTimersInOrderOfTheirDueTimes) {
  std::string order;
  constexpr int times = 3;
  // Due at 250, 500 and 750 ms, while the other timer is due at 600. One step of 1000 ms has to
  // merge these times instead of finishing one timer before the next.
  Timer::every(
      250, owner_.get(), [&] { order += "250 "; }, times);
  Timer::once(600, owner_.get(), [&] { order += "600 "; });

  Loop::step(1000);

  EXPECT_EQ(order, "250 250 600 250 ");
}

// The time spent on drawing is part of the frame, so the loop must sleep for less time.
TEST_F(Time, AlreadySpentIsNotIdle) {
  const RealTime time;
  std::this_thread::sleep_for(std::chrono::milliseconds(5));

  EXPECT_LE(time.idle(), std::max(0.0, Loop::idle() - 5));
}

TEST_F(Time, NeverComesForDelayOfNaN) {
  Loop::later(NAN, owner_.get(), count_);

  Loop::step(1000);

  EXPECT_EQ(calls_, 0);
}

TEST_F(Time, DoesNotPassInStepOfNaN) {
  const double before = Loop::now();

  Loop::step(NAN);

  EXPECT_EQ(Loop::now(), before);
}

TEST_F(Time, RunsCallWithoutDelayInNextStep) {
  Loop::later(0, owner_.get(), count_);
  EXPECT_EQ(calls_, 0);

  Loop::step(1);

  EXPECT_EQ(calls_, 1);
}

TEST_F(Time, DropsDelayedCallOfDeletedOwner) {
  Loop::later(0.1, owner_.get(), count_);
  owner_ = nullptr;

  Loop::step(500);

  EXPECT_EQ(calls_, 0);
}

TEST_F(Time, StartsAgainForRestartedTimer) {
  const auto timer = Timer::once(100, owner_.get(), count_);
  Loop::step(80);
  // Restarting at 80 ms moves the due time from 100 to 180. The clock then reads 160, which is too
  // early, and 190 after the last step.
  timer->restart();
  Loop::step(80);
  EXPECT_EQ(calls_, 0);

  Loop::step(30);

  EXPECT_EQ(calls_, 1);
}

TEST_F(Time, NeverComesForStoppedTimer) {
  const auto timer = Timer::once(100, owner_.get(), count_);
  timer->stop();

  Loop::step(500);

  EXPECT_EQ(calls_, 0);
}

TEST_F(Time, RunsRepeatingTimerOnceAfterMachineWasAsleep) {
  constexpr double second = 1000, hour = 3600 * second;
  Timer::every(second, owner_.get(), count_);

  // In this hour, 3600 calls would have been due; the next step makes up for them with a single
  // one.
  Loop::skip(hour);
  Loop::step(10);

  EXPECT_EQ(calls_, 1);
}

class Tweens : public testing::Test {
 protected:
  // Moves the value from 0 to 100 in half a second.
  void move(TweenOptions options) {
    Tween::value(
        owner_.get(), 0, 100, 0.5, [this](double value) { value_ = value; }, std::move(options));
  }

  const Ref<Dispatcher> owner_ = make<Dispatcher>();
  double value_ = -1;
};

TEST_F(Tweens, ReadTheirStartAfterTheirDelay) {
  double start = -1;
  const auto readStart = [&] { start = value_; };
  const auto ignoreProgress = [](double) {};
  Tween::run(owner_.get(), 0.5, readStart, ignoreProgress, {.delay = 0.5});
  Loop::step(400);
  EXPECT_EQ(start, -1);
  // The delay ends at 500 ms. At 400 the start is still unread, so readStart finds the 10 set here
  // once the clock reaches 700.
  value_ = 10;

  Loop::step(300);

  EXPECT_EQ(start, 10);
}

TEST_F(Tweens, EndExactlyAtTheirTarget) {
  bool done = false;
  move({.done = [&] { done = true; }});  // from 0 to 100 in half a second
  Loop::step(300);
  EXPECT_GT(value_, 0);
  EXPECT_FALSE(done);

  // Reaches 700 ms, past the end at 500; the value must stay at 100 instead of overshooting.
  Loop::step(400);

  EXPECT_EQ(value_, 100);
  EXPECT_TRUE(done);
}

struct TweenOutcome : Tweens {
  // Starts a tween of half a second, which reports whether it was done or stopped.
  void start(const std::function<void(double)>& onProgress = [](double) {}) {
    Tween::run(
        owner_, 0.5, nullptr, onProgress,
        {.done = [this] { outcome += "done "; }, .stopped = [this] { outcome += "stopped "; }});
  }

  std::string outcome;
};

TEST_F(TweenOutcome, IsReportedOnceIfStopped) {
  start();
  Loop::step(200);  // less than half a second

  Tween::stop(owner_);
  Loop::step(1000);

  EXPECT_EQ(outcome, "stopped ");
}

TEST_F(TweenOutcome, IsReportedOnceIfDone) {
  start();
  Loop::step(1000);

  Tween::stop(owner_);  // too late

  EXPECT_EQ(outcome, "done ");
}

TEST_F(TweenOutcome, IsReportedOnceIfStoppedByLastStep) {
  constexpr double end = 1;
  start([&](double progress) {
    // The last step reports a progress of exactly 1 before the outcome is settled, so stopping
    // here still counts as stopped, and done must not follow.
    if (progress == end) Tween::stop(owner_);
  });

  Loop::step(1000);

  EXPECT_EQ(outcome, "stopped ");
}

TEST_F(Tweens, RunBackAndForth) {
  move({.ease = ease::linear, .reverse = true});  // from 0 to 100 in half a second, and back

  Loop::step(500);
  // The latest frame may lie up to 33.3 ms back, which is 6.7 of 100 at this speed.
  EXPECT_NEAR(value_, 100, 10);

  Loop::step(500);
  EXPECT_NEAR(value_, 0, 10);
  EXPECT_TRUE(Tween::running(owner_.get())) << "it starts again";
}

TEST_F(Tweens, DoNotMoveOnceStopped) {
  move({.ease = ease::linear, .reverse = true});
  Loop::step(200);
  const double reached = value_;
  ASSERT_GT(reached, 0);

  Tween::stop(owner_.get());
  Loop::step(500);

  EXPECT_EQ(value_, reached);
}

}  // namespace
