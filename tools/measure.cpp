#include <cstdio>
#include <exception>

#include "runtime/art/MeasureFile.h"

// measure FILE: measures the built-in artwork for the release.
int main(int, char** arguments) try {
  MeasureFile::make(arguments[1]);
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
