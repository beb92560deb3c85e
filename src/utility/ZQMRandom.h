#pragma once

#include <cstdint>

// Gives the same numbers as the server's generator after the same seed.
class ZQMRandom {
 public:
  explicit ZQMRandom(std::int32_t seed) : seed_(seed) {}

  std::int32_t nextInt();
  double nextFloat();           // from 0 up to 1
  int nextIntRange(int bound);  // from 0 to bound - 1; throws for a bound below 1

 private:
  std::int32_t seed_;
};
