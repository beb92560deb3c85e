/*
 * Reads the input as an untrusted SVG symbol, creates its sprite, sends a clip to a few frames,
 * and tests a point for a hit; a runtime_error counts as a rejection.
 */
#include <stdexcept>

#include "runtime/art/Symbol.h"
#include "runtime/display/Clip.h"

// Plays downloaded artwork, unless it is rejected.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  try {
    const Ref<Sprite> sprite =
        Symbol::read({reinterpret_cast<const char*>(data), size}, Svg::Source::untrusted)
            ->group.create();
    if (auto* clip = dynamic_cast<Clip*>(sprite.get())) {
      for (int frame : {1, 5, clip->frames()}) clip->goStop(frame);
    }
    sprite->hitShape({5, 5});
  } catch (const std::runtime_error&) {
  }
  return 0;
}
