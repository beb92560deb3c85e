#pragma once

#include <cstdint>

// Generates the same numbers as the server if the seed is the same.
class ZQMRandom {
 public:
  explicit ZQMRandom(std::int32_t seed) : seed_(seed) {}

  std::int32_t nextInt();
  double nextFloat();           // at least 0 and less than 1
  int nextIntRange(int bound);  // 0 to bound - 1; throws if bound < 1

 private:
  std::int32_t seed_;
};
