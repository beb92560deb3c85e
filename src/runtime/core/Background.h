#pragma once

#include <functional>
#include <memory>
#include <type_traits>

#include "runtime/core/Object.h"

// Work that would hold up a frame, done beside the loop by a few threads. It handles plain data and
// touches no object.
class Background {
 public:
  // What `work` returns goes to `done` with a later turn of the loop, and nowhere once the owner is
  // gone. Work that throws gives an empty result.
  template <class Work, class Done>
  static void run(const Object* owner, Work work, Done done) {
    const auto result = std::make_shared<std::invoke_result_t<Work>>();
    start(
        owner, [work = std::move(work), result]() mutable { *result = work(); },
        [done = std::move(done), result]() mutable { done(std::move(*result)); });
  }

  // How many results have not been handed over yet.
  static int running();

 private:
  static void start(const Object* owner, std::function<void()> work, std::function<void()> done);
};
