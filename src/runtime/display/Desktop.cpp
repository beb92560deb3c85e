#include "runtime/display/Desktop.h"

#include <SDL.h>
#include <SDL_syswm.h>
#include <algorithm>

#include "runtime/core/Numbers.h"

double Desktop::scale(SDL_Window* window) {
  SDL_SysWMinfo info;
  SDL_VERSION(&info.version);
  if (!SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_X11) return 1;
  const char* dpi = XGetDefault(info.info.x11.display, "Xft", "dpi");
  return dpi ? std::max(1.0, toNumber(dpi) / 96) : 1;
}

void Desktop::forgiveErrors() {
  XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });
}

void Desktop::stayConnected() { XOpenDisplay(nullptr); }
