#pragma once

#include <utility>
#include <vector>

#include "utility/ZQMRandom.h"

// Random picks: from the battle's generator where they must agree with the server, else from the
// device's own source.
namespace Util {

int randomInt(int min, int max, ZQMRandom* generator = nullptr);  // both ends included
double randomNumber(double min, double max, ZQMRandom* generator = nullptr);

// The same elements in a random order.
template <class T>
std::vector<T> randomize(std::vector<T> list) {
  for (int last = static_cast<int>(list.size()) - 1; last > 0; --last)
    std::swap(list[last], list[randomInt(0, last)]);
  return list;
}

// Makes the device's source repeat itself, for tests and scripted runs.
void seedRandom(unsigned seed);

}  // namespace Util
