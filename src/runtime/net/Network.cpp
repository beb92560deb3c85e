#include "runtime/net/Network.h"

#include <asio/executor_work_guard.hpp>

#include "runtime/core/Loop.h"

static void poll() {
  // Limit the number of calls, so that a peer that never stops sending can't block the loop.
  for (int i = 0; i < 64 && Network::context().poll_one(); ++i) continue;
}

asio::io_context& Network::context() {
  static auto* context = [] {
    auto* created = new asio::io_context(1);
    static auto* guard = new asio::executor_work_guard(asio::make_work_guard(*created));
    (void)guard;  // keeps the context running even if it has no work
    Loop::phases().on(event::input, nullptr, [] { poll(); });
    return created;
  }();
  return *context;
}

void Network::wait(double milliseconds) {
  context().run_one_for(std::chrono::duration_cast<std::chrono::steady_clock::duration>(
      std::chrono::duration<double, std::milli>(milliseconds)));
}
