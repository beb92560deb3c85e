#pragma once

#include <utility>
#include <vector>

#include "utility/ZQMRandom.h"

// Random numbers. Pass the generator of a battle if the result must match the server's. Otherwise,
// the device's own generator is used.
namespace Util {

int randomInt(int min, int max, ZQMRandom* generator = nullptr);  // includes min and max
double randomNumber(double min, double max, ZQMRandom* generator = nullptr);

// Returns the elements in random order.
template <class T>
std::vector<T> randomize(std::vector<T> list) {
  for (int last = static_cast<int>(list.size()) - 1; last > 0; --last)
    std::swap(list[last], list[randomInt(0, last)]);
  return list;
}

// Makes the device's generator repeatable, for tests and scripted runs.
void seedRandom(unsigned seed);

}  // namespace Util
