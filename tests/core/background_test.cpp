#include "runtime/core/Background.h"

#include <gtest/gtest.h>
#include <stdexcept>
#include <thread>

#include "runtime/core/Dispatcher.h"
#include "runtime/core/Loop.h"

TEST(BackgroundWork, ReportsToItsOwnerOnLoopThread) {
  const auto loop = std::this_thread::get_id();
  auto owner = make<Dispatcher>(), gone = make<Dispatcher>();
  int sum = 0;
  const auto add = [&](int result) {
    EXPECT_EQ(std::this_thread::get_id(), loop);
    sum += result;
  };
  const auto fail = []() -> int { throw std::runtime_error("damaged"); };
  Background::run(
      owner.get(), [=] { return std::this_thread::get_id() == loop ? 0 : 3; }, add);
  Background::run(owner.get(), fail, [&](int result) { sum += 10 + result; });
  Background::run(
      gone.get(), [] { return 100; }, add);
  gone = nullptr;
  EXPECT_EQ(Background::running(), 3);
  while (Background::running()) Loop::step(0);
  EXPECT_EQ(sum, 13);
}
