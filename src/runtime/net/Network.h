#pragma once

#include <asio/io_context.hpp>

// The context of all sockets. The loop polls it in every step.
namespace Network {
asio::io_context& context();
// Waits for the next network event, for at most the given time.
void wait(double milliseconds);
}  // namespace Network
