#pragma once

#include <asio/io_context.hpp>

// The context on which all sockets run. The loop polls it in every step.
namespace Network {
asio::io_context& context();
// Waits until something arrives, but no longer than this time.
void wait(double milliseconds);
}  // namespace Network
