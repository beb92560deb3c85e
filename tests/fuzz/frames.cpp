/*
 * Gives the input to the message reader twice, first as one whole message and then as a stream in
 * pieces. Each message that comes out is written and read again, and traps if its dump differs.
 */
#include "runtime/net/Frames.h"

#include <algorithm>
#include <stdexcept>

static void writeAndReadAgain(const ServerObject& message) {
  ServerObject::Bytes written;
  message.write(written);
  if (ServerObject::read(written).dump() != message.dump()) __builtin_trap();
}

// Reads messages that arrive in pieces. The first byte determines the size of the pieces.
static void readFrames(std::span<const std::uint8_t> left) {
  // A first byte of 0 gives pieces of 1 byte, and 255 gives 256, so the loop below always
  // advances.
  const std::size_t piece = left[0] + 1u;
  left = left.subspan(1);
  Frames frames(100'000);
  while (!left.empty()) {
    frames.add(left.first(std::min(piece, left.size())));
    left = left.subspan(std::min(piece, left.size()));
    while (const auto message = frames.take()) writeAndReadAgain(*message);
  }
}

template <class F>
static void attempt(F work) {
  try {
    work();
  } catch (const std::runtime_error&) {
  }
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  if (size == 0) return 0;
  attempt([&] { writeAndReadAgain(ServerObject::read({data, size})); });
  // Runs even if the input was rejected as a whole message, because each attempt catches its own
  // error.
  attempt([&] { readFrames({data, size}); });
  return 0;
}
