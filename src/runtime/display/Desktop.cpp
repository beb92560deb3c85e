/*
 * Calls Xlib directly, mostly through the display that SDL already uses. Without such a display,
 * the scale is 1 and no copy is announced.
 */
#include "runtime/display/Desktop.h"

#include <SDL.h>
#include <SDL_syswm.h>
#include <algorithm>

#include "runtime/core/Numbers.h"

// Returns null if the desktop doesn't use X11.
static Display* displayOf(SDL_Window* window) {
  SDL_SysWMinfo info;
  SDL_VERSION(&info.version);
  const bool known = SDL_GetWindowWMInfo(window, &info) && info.subsystem == SDL_SYSWM_X11;
  return known ? info.info.x11.display : nullptr;
}

double Desktop::scale(SDL_Window* window) {
  Display* display = displayOf(window);
  const char* dpi = display ? XGetDefault(display, "Xft", "dpi") : nullptr;
  // A setting of 192 gives 2, while 72 gives 1 because the scale is never smaller.
  return dpi ? std::max(1.0, toNumber(dpi) / 96) : 1;
}

void Desktop::announceCopy() {
  Display* display = displayOf(SDL_GL_GetCurrentWindow());
  if (!display) return;
  const Atom clipboard = XInternAtom(display, "CLIPBOARD", False);
  // Names the current owner again, so the selection stays with the same window.
  XSetSelectionOwner(display, clipboard, XGetSelectionOwner(display, clipboard), CurrentTime);
}

void Desktop::forgiveErrors() {
  XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });
}

void Desktop::stayConnected() { XOpenDisplay(nullptr); }
