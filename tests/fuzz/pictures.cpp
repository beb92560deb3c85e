/*
 * Decodes the input as a picture, and traps unless its data has exactly width times height
 * elements.
 */
#include <stdexcept>

#include "runtime/render/Pixels.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  try {
    const RawPicture picture = RawPicture::decode({data, size});
    if (picture.data.size() != std::size_t(picture.width) * picture.height) __builtin_trap();
  } catch (const std::runtime_error&) {
  }
  return 0;
}
