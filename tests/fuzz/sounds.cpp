/*
 * Reads the input as a sound, plays it and stops it at once; the dummy driver, chosen before
 * opening, needs no audio device.
 */
#include <cstdint>
#include <cstdlib>
#include <stdexcept>

#include "runtime/sound/Sound.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  setenv("SDL_AUDIODRIVER", "dummy", 1);
  Sound::open();
  try {
    if (const auto playback = Sound::read({reinterpret_cast<const char*>(data), size}).play(1))
      playback->stop();
  } catch (const std::runtime_error&) {
  }
  return 0;
}
