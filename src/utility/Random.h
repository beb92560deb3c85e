#pragma once

#include "utility/ZQMRandom.h"

// Random picks: from the battle's generator where they must agree with the server, else from the
// device's own source.
namespace Util {

int randomInt(int min, int max, ZQMRandom* generator = nullptr);  // both ends included
double randomNumber(double min, double max, ZQMRandom* generator = nullptr);

// Makes the device's source repeat itself, for tests and scripted runs.
void seedRandom(unsigned seed);

}  // namespace Util
