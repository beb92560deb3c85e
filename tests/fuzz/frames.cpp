#include "runtime/net/Frames.h"

#include <algorithm>
#include <stdexcept>

// What a peer may send, in pieces whose size the first byte gives.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  if (size == 0) return 0;
  const std::size_t piece = data[0] + 1u;
  std::span<const std::uint8_t> left(data + 1, size - 1);
  Frames frames(100'000);
  try {
    while (!left.empty()) {
      frames.add(left.first(std::min(piece, left.size())));
      left = left.subspan(std::min(piece, left.size()));
      while (const auto message = frames.take()) {
        ServerObject::Bytes written;
        message->write(written);
        if (ServerObject::read(written).dump() != message->dump()) __builtin_trap();
      }
    }
  } catch (const std::runtime_error&) {
  }
  return 0;
}
