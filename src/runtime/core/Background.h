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
  // gone. Work that throws gives an empty result. Work that may take much memory tells how many
  // bytes, and waits until there is room for them.
  template <class Work, class Done>
  static void run(const Object* owner, Work work, Done done, std::size_t bytes = 0) {
    const auto result = std::make_shared<std::invoke_result_t<Work>>();
    start(
        owner, [work = std::move(work), result]() mutable { *result = work(); },
        [done = std::move(done), result]() mutable { done(std::move(*result)); }, bytes);
  }

  // While one lives, work is taken but not begun, so that a frame has the machine to itself.
  struct Hold {
    Hold();
    ~Hold();
    Hold(const Hold&) = delete;
  };

  // How many results have not been handed over yet.
  static int running();
  // Whether these may take all the room already, so that no more should be fetched.
  static bool full();

 private:
  static void start(const Object* owner, std::function<void()> work, std::function<void()> done,
                    std::size_t bytes);
};
