#include "runtime/net/Network.h"

#include <asio/executor_work_guard.hpp>

#include "runtime/core/Loop.h"

namespace {

// Runs the handlers that are ready. Their number is limited, so that a peer that never stops
// sending can't block the loop.
void poll() {
  constexpr int MAX_HANDLERS = 64;
  for (int i = 0; i < MAX_HANDLERS; ++i) {
    if (Network::context().poll_one() == 0) return;
  }
}

struct PolledContext {
  PolledContext() { Loop::phases().on(event::input, nullptr, poll); }

  asio::io_context context{1};  // handlers run on one thread only
  // Keeps the context running even if it has no work.
  asio::executor_work_guard<asio::io_context::executor_type> guard{context.get_executor()};
};

}  // namespace

asio::io_context& Network::context() {
  static auto* const polled = new PolledContext;
  return polled->context;
}

void Network::wait(double milliseconds) {
  using namespace std::chrono;
  const duration<double, std::milli> limit(milliseconds);
  context().run_one_for(duration_cast<steady_clock::duration>(limit));
}
