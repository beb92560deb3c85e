#pragma once

#include <asio/io_context.hpp>

// What sockets run on. It works whenever the loop polls its input.
namespace Network {
asio::io_context& context();
// Sleeps until something arrives, at most so long.
void wait(double milliseconds);
}  // namespace Network
