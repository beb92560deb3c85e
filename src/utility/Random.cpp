#include "utility/Random.h"

#include <cmath>
#include <random>

#include "runtime/core/Numbers.h"

namespace Util {
namespace {

std::mt19937& device() {
  static std::mt19937 device{std::random_device{}()};
  return device;
}

// Returns a number from 0 to less than 1.
double deviceRandom() {
  constexpr double count = 4294967296.0;  // number of values that the generator can return
  return device()() / count;
}

}  // namespace

int randomInt(int min, int max, ZQMRandom* generator) {
  if (min == max) return max;
  const double count = static_cast<double>(max) - min + 1;
  if (generator) return toInt(min + std::trunc(generator->nextFloat() * count));
  return toInt(std::floor(deviceRandom() * count) + min);
}

double randomNumber(double min, double max, ZQMRandom* generator) {
  if (min == max) return max;
  const double share = generator ? generator->nextFloat() : deviceRandom();
  return min + share * (max - min);
}

void seedRandom(unsigned seed) { device().seed(seed); }

}  // namespace Util
