#pragma once

struct SDL_Window;

// X11 functions that SDL doesn't offer. They have no effect on other desktops.
struct Desktop {
  // Returns the scale factor of the desktop, such as 2 on a high-resolution screen. Returns 1 on
  // other desktops, because they enlarge windows themselves.
  static double scale(SDL_Window* window);
  // Ignores errors in X11 requests. Otherwise, Xlib exits the program when a single request fails,
  // for example because another program's window has been closed.
  static void forgiveErrors();
  // Tells other programs that something has been copied. Before 2.28, SDL does this only for the
  // first copy, so other programs would keep pasting that one.
  static void announceCopy();
  // Keeps a connection to the X server open until the program exits. Otherwise, the server may
  // restart when its last client disconnects.
  static void stayConnected();
};
