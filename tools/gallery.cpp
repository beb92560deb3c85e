#include "runtime/art/Gallery.h"

#include <algorithm>
#include <cstdio>
#include <exception>
#include <fstream>

#include "runtime/core/Numbers.h"

// gallery OUT.png [SCALE [SYMBOL...]]: a picture of the built-in artwork, all or some of it.
int main(int count, char** arguments) {
  try {
    if (count < 2) throw std::runtime_error("usage: gallery OUT.png [SCALE [SYMBOL...]]");
    const double scale = count > 2 ? toNumber(arguments[2]) : 1;
    const Ref<Pixels> sheet =
        drawGallery(scale, {arguments + std::min(count, 3), arguments + count});
    const auto png = sheet->encodePng();
    std::ofstream file(arguments[1], std::ios::binary);
    file.write(reinterpret_cast<const char*>(png.data()), static_cast<std::streamsize>(png.size()));
    if (!file) throw std::runtime_error("the file can't be written");
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
