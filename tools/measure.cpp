#include <cstdio>
#include <exception>

#include "runtime/art/Art.h"
#include "runtime/art/MeasureFile.h"
#include "runtime/art/Symbol.h"

// measure FILE: writes the measurements of the built-in artwork to a file, for the release.
int main(int, char** arguments) try {
  MeasureFile::make(arguments[1], [] {
    for (const std::string& name : Art::symbols()) Symbol::named(name);
  });
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
