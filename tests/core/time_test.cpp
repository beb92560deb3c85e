#include <cmath>
#include <gtest/gtest.h>
#include <string>
#include <thread>

#include "runtime/core/Loop.h"
#include "runtime/core/Tween.h"

namespace {

TEST(Time, TimersDoNotDependOnFrameRate) {
  auto owner = make<Dispatcher>();
  int frames = 0;
  std::string order;
  Loop::phases().on(event::frame, owner.get(), [&] { ++frames; });
  Timer::every(
      250, owner.get(), [&] { order += 'q'; }, 3);
  Timer::once(600, owner.get(), [&] { order += 's'; });
  Loop::step(1000);
  EXPECT_NEAR(frames, 30, 1);
  EXPECT_EQ(order, "qqsq");
  owner = nullptr;
  Loop::step(1000);
  EXPECT_NEAR(frames, 30, 1);
}

// The time spent on drawing is part of the frame, so the loop must sleep for less time.
TEST(Time, IdleTimeExcludesTimeAlreadySpent) {
  RealTime time;
  std::this_thread::sleep_for(std::chrono::milliseconds(5));
  EXPECT_LE(time.idle(), std::max(0.0, Loop::idle() - 5));
}

TEST(Time, DelayOfNaNNeverEnds) {
  auto owner = make<Dispatcher>();
  std::string order;
  Loop::later(NAN, owner.get(), [&] { order += 'n'; });
  Loop::later(0.5, owner.get(), [&] { order += 'h'; });
  Loop::step(NAN);
  Loop::step(1000);
  EXPECT_EQ(order, "h");
}

TEST(Time, DelayedCallNeverRunsAtOnceAndEndsWithOwner) {
  auto owner = make<Dispatcher>();
  int calls = 0;
  Loop::later(0, owner.get(), [&] { ++calls; });
  EXPECT_EQ(calls, 0);
  Loop::step(1);
  EXPECT_EQ(calls, 1);
  Loop::later(0.1, owner.get(), [&] { ++calls; });
  owner = nullptr;
  Loop::step(500);
  EXPECT_EQ(calls, 1);
}

TEST(Time, RestartedTimerBeginsFullPeriodAndStoppedOneIsSilent) {
  int calls = 0;
  auto timer = Timer::once(100, nullptr, [&] { ++calls; });
  Loop::step(80);
  timer->restart();
  Loop::step(80);
  EXPECT_EQ(calls, 0);
  Loop::step(30);
  EXPECT_EQ(calls, 1);
  timer->restart();
  timer->stop();
  Loop::step(500);
  EXPECT_EQ(calls, 1);
}

TEST(Time, RepeatingTimerRunsOnceAfterSleep) {
  int calls = 0;
  auto timer = Timer::every(1000, nullptr, [&] { ++calls; });
  Loop::skip(3'600'000);
  Loop::step(10);
  EXPECT_EQ(calls, 1);
  timer->stop();
}

TEST(Time, TweenReadsStartAfterDelayAndFinishesExactly) {
  auto owner = make<Dispatcher>();
  double value = 0, start = -1;
  bool done = false;
  Tween::run(
      owner.get(), 0.5, [&] { start = value; }, [&](double t) { value = 10 + 20 * t; },
      {.delay = 0.5, .done = [&] { done = true; }});
  Loop::step(400);
  EXPECT_EQ(start, -1);
  value = 10;
  Loop::step(300);
  EXPECT_EQ(start, 10);
  EXPECT_GT(value, 10);
  EXPECT_FALSE(done);
  Loop::step(400);
  EXPECT_EQ(value, 30);
  EXPECT_TRUE(done);
}

TEST(Time, StoppedTweenDoesNotReportCompletion) {
  auto owner = make<Dispatcher>();
  std::string log;
  for (double stopAt : {0.5, 1.0, 2.0}) {
    Tween::run(owner, 0.5, {},
               [=, owner = owner.get()](double t) {
                 if (t >= stopAt) Tween::stop(owner);
               },
               {.ease = ease::linear, .done = [&] { log += 'd'; }, .stopped = [&] { log += 's'; }});
    Loop::step(1000);
    Tween::stop(owner);
  }
  EXPECT_EQ(log, "ssd");
}

TEST(Time, ReversingTweenRunsUntilStopped) {
  auto owner = make<Dispatcher>();
  double value = -1;
  Tween::value(owner.get(), 0, 100, 0.5, [&](double v) { value = v; },
               {.ease = ease::linear, .reverse = true});
  Loop::step(500);
  EXPECT_GT(value, 90);
  Loop::step(500);
  EXPECT_LT(value, 10);
  EXPECT_TRUE(Tween::running(owner.get()));
  Tween::stop(owner.get());
  value = -1;
  Loop::step(500);
  EXPECT_EQ(value, -1);
}

}  // namespace
