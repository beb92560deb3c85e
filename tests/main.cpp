#include <cstdlib>
#include <gmock/gmock.h>

#include "runtime/core/Loop.h"
#include "tools/ScriptDate.h"

#if __has_feature(address_sanitizer)
#include <sanitizer/lsan_interface.h>
#endif

int main(int count, char** arguments) {
  setenv("LC_ALL", "C.UTF-8", 1);       // a date has another form in each country
  setenv("TZ", "America/New_York", 0);  // the server's dates are in UTC, and few players live there
  setenv("SDL_VIDEODRIVER", "offscreen", 0);
  setenv("SDL_AUDIODRIVER", "dummy", 0);
  setenv("SDL_NO_SIGNAL_HANDLERS", "1", 0);  // Ctrl+C ends it
  // Tests change it while threads read others, which is only safe for a name that is there already.
  setenv("XDG_DATA_HOME", "", 0);
  // The leak check does not survive the threads of the software renderer.
  setenv("LP_NUM_THREADS", "0", 1);
  setenv("MESA_SHADER_CACHE_DISABLE", "true", 1);
  Loop::setWallClock(SCRIPT_DATE);
  testing::InitGoogleMock(&count, arguments);
  const int result = RUN_ALL_TESTS();
#if __has_feature(address_sanitizer)
  // Now, and not while the libraries are being torn down.
  __lsan_do_leak_check();
#endif
  return result;
}
