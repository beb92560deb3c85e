#include "runtime/core/Background.h"

#include <atomic>
#include <gtest/gtest.h>
#include <thread>

#include "runtime/core/Budget.h"
#include "runtime/core/Loop.h"

// However many files arrive at once, what they become is in memory one after the other.
TEST(Work, WaitsUntilThereIsRoomForWhatItMakes) {
  std::atomic<int> begun = 0, light = 0;
  int done = 0;
  const auto settle = [] {
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    Loop::step(0);
  };
  for (int i = 0; i < 3; ++i)
    Background::run(
        nullptr, [&] { return ++begun; }, [&](int) { ++done; }, Budget::atOnce);
  Background::run(
      nullptr, [&] { return ++light; }, [](int) {});
  EXPECT_TRUE(Background::full());
  std::this_thread::sleep_for(std::chrono::milliseconds(50));
  EXPECT_EQ(begun, 1);  // its result still waits to be taken
  EXPECT_EQ(light, 1);  // what takes no room doesn't wait behind the others
  for (int i = 0; i < 500 && Background::running(); ++i) settle();
  EXPECT_EQ(done, 3);
  EXPECT_FALSE(Background::full());
}
