#pragma once

#include <optional>

struct SDL_Window;
union SDL_Event;

// What X11 knows of a window and SDL does not tell. On other desktops it says nothing.
struct Desktop {
  // Pixels for each unit of what is drawn for a common screen; 2 at double resolution. Others
  // enlarge windows by themselves.
  static double scale(SDL_Window* window);

  // From now on events tell whether other windows cover this one whole.
  static void watchCover(SDL_Window* window);
  static std::optional<bool> covered(const SDL_Event& event);
};
