#pragma once

struct SDL_Window;

// What X11 knows of a window and SDL does not tell. On other desktops it says nothing.
struct Desktop {
  // Pixels for each unit of what is drawn for a common screen; 2 at double resolution. Others
  // enlarge windows by themselves.
  static double scale(SDL_Window* window);
  // Else Xlib ends the program for a single request that came too late, such as for another
  // program's window that has gone.
  static void forgiveErrors();
  // Until the program ends. An X server that has no program left starts anew.
  static void stayConnected();
};
