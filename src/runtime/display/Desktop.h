#pragma once

struct SDL_Window;

// What SDL neither asks of X11 nor tells it. On other desktops nothing is done.
struct Desktop {
  // Pixels for each unit of what is drawn for a common screen; 2 at double resolution. Others
  // enlarge windows by themselves.
  static double scale(SDL_Window* window);
  // Else Xlib ends the program for a single request that came too late, such as for another
  // program's window that has gone.
  static void forgiveErrors();
  // Before 2.28 SDL only tells of the first copy, and other programs would go on pasting that.
  static void announceCopy();
  // Until the program ends. An X server that has no program left starts anew.
  static void stayConnected();
};
