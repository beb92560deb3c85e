#pragma once

#include <gmock/gmock.h>
#include <memory>

#include "tools/Driver.h"
#include "ui/dialog/DialogManager.h"

// Logs in as the veteran once for all tests of a class, which is much faster than a PlayTest for
// each of them. The tests may open windows, but must not change the player's record.
struct SharedGame : testing::Test {
  static void SetUpTestSuite() {
    game = std::make_unique<Driver>();
    game->login("veteran");
  }
  static void TearDownTestSuite() { game.reset(); }

  void TearDown() override {
    game->comeToRest();
    EXPECT_THAT(game->flaws(), testing::IsEmpty());
    DialogManager::clearDialogs();  // even after a failure, so that the next test can succeed
  }

  static inline std::unique_ptr<Driver> game;
};
