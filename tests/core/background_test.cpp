/*
 * Checks that background work runs on a thread of its own and hands its result back on the thread
 * that steps the loop. Each test starts one task, then steps the loop until none is running.
 */
#include "runtime/core/Background.h"

#include <gtest/gtest.h>
#include <stdexcept>
#include <thread>

#include "runtime/core/Dispatcher.h"
#include "runtime/core/Loop.h"

namespace {

void finishBackgroundWork() {
  while (Background::running()) Loop::step(0);
}

TEST(BackgroundWork, RunsOnOtherThreadAndDeliversResultOnLoopThread) {
  const auto loopThread = std::this_thread::get_id();
  std::thread::id workThread, deliveryThread;

  Background::run(
      nullptr, [] { return std::this_thread::get_id(); },
      [&](std::thread::id result) {
        workThread = result;
        deliveryThread = std::this_thread::get_id();
      });
  // Work counts as running until the loop has delivered its result, even if the other thread is
  // already done.
  EXPECT_EQ(Background::running(), 1);
  finishBackgroundWork();

  EXPECT_NE(workThread, std::thread::id());
  EXPECT_NE(workThread, loopThread);
  EXPECT_EQ(deliveryThread, loopThread);
}

TEST(BackgroundWork, DeliversEmptyResultAfterError) {
  const auto fail = []() -> int { throw std::runtime_error("damaged"); };
  // Neither the empty result 0 nor a likely leftover, so the check proves that the callback ran.
  int result = -1;

  Background::run(nullptr, fail, [&](int delivered) { result = delivered; });
  finishBackgroundWork();

  EXPECT_EQ(result, 0);
}

TEST(BackgroundWork, DeliversNothingToDeletedOwner) {
  auto owner = make<Dispatcher>();
  bool delivered = false;

  Background::run(
      owner.get(), [] { return 1; }, [&](int) { delivered = true; });
  owner = nullptr;
  finishBackgroundWork();

  EXPECT_FALSE(delivered);
}

}  // namespace
