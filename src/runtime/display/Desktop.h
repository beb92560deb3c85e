#pragma once

struct SDL_Window;

// X11 functions that SDL doesn't provide. They have no effect without X11.
struct Desktop {
  // Returns the scale factor of the desktop, such as 2 on a high-resolution screen. Returns 1
  // without X11, because other desktops enlarge windows themselves.
  static double scale(SDL_Window* window);
  // Ignores errors in X11 requests. By default, Xlib exits the program on the first error.
  static void forgiveErrors();
  // Tells other programs that the clipboard has changed. SDL versions before 2.28 do this only for
  // the first copy.
  static void announceCopy();
  // Keeps a connection to the X server open until the program exits. Otherwise, the server may
  // restart when its last client disconnects.
  static void stayConnected();
};
