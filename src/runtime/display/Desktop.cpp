#include "runtime/display/Desktop.h"

#include <SDL.h>
#include <SDL_syswm.h>
#include <cmath>

#include "runtime/core/Numbers.h"

namespace {

std::optional<SDL_SysWMinfo> x11Of(SDL_Window* window) {
  SDL_SysWMinfo info;
  SDL_VERSION(&info.version);
  if (!SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_X11) return {};
  return info;
}

}  // namespace

double Desktop::scale(SDL_Window* window) {
  const auto info = x11Of(window);
  const char* dpi = info ? XGetDefault(info->info.x11.display, "Xft", "dpi") : nullptr;
  return dpi ? std::max(1.0, std::floor(toNumber(dpi) / 96)) : 1;
}

void Desktop::watchCover(SDL_Window* window) {
  const auto info = x11Of(window);
  if (!info) return;
  Display* display = info->info.x11.display;
  XWindowAttributes attributes;
  XGetWindowAttributes(display, info->info.x11.window, &attributes);
  XSelectInput(display, info->info.x11.window, attributes.your_event_mask | VisibilityChangeMask);
  SDL_EventState(SDL_SYSWMEVENT, SDL_ENABLE);
}

std::optional<bool> Desktop::covered(const SDL_Event& event) {
  if (event.type != SDL_SYSWMEVENT || event.syswm.msg->subsystem != SDL_SYSWM_X11) return {};
  const XEvent& told = event.syswm.msg->msg.x11.event;
  if (told.type != VisibilityNotify) return {};
  return told.xvisibility.state == VisibilityFullyObscured;
}
