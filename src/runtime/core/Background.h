#pragma once

#include <functional>
#include <memory>
#include <type_traits>

#include "runtime/core/Object.h"

// Runs slow work on worker threads, so that it doesn't hold up a frame. The work may only handle
// plain data and must not touch any Object.
class Background {
 public:
  // Runs `work` on a worker thread, then passes its result to `done` on the main thread. If `work`
  // throws, `done` receives an empty result. `done` isn't called if the owner has been destroyed.
  template <class Work, class Done>
  static void run(const Object* owner, Work work, Done done) {
    const auto result = std::make_shared<std::invoke_result_t<Work>>();
    start(
        owner, [work = std::move(work), result]() mutable { *result = work(); },
        [done = std::move(done), result]() mutable { done(std::move(*result)); });
  }

  // Returns the number of jobs that haven't delivered their result yet.
  static int running();

 private:
  static void start(const Object* owner, std::function<void()> work, std::function<void()> done);
};
