/*
 * Advances a 32-bit xorshift state, which each draw overwrites, so the number and order of calls
 * decide all later results. A seed of 0 yields only zeros.
 */
#include "utility/ZQMRandom.h"

#include <stdexcept>
#include <string>

std::int32_t ZQMRandom::nextInt() {
  auto x = static_cast<std::uint32_t>(seed_);
  x ^= x << 21;
  x ^= static_cast<std::uint32_t>(static_cast<std::int32_t>(x) >> 15);  // arithmetic shift
  x ^= x << 4;
  seed_ = static_cast<std::int32_t>(x);
  return seed_;
}

double ZQMRandom::nextFloat() {
  const std::int32_t draw = nextInt() & 0xFFFFFF;  // 24 random bits
  return draw / 16777216.0;
}

int ZQMRandom::nextIntRange(int bound) {
  if (bound <= 0) throw std::invalid_argument("Invalid bound range of " + std::to_string(bound));
  const std::int64_t draw = nextInt() & 0x7FFF;  // 15 random bits
  const bool isPowerOfTwo = (bound & (bound - 1)) == 0;
  // A power of two uses the draw's high bits: bound 8 and draw 20000 give 160000 >> 15 = 4.
  return static_cast<int>(isPowerOfTwo ? (bound * draw) >> 15 : draw % bound);
}
