#pragma once

// The OpenGL ES context that everything is drawn with: the window's or, without a window, one for
// pictures in memory alone.
class Context {
 public:
  // Makes sure that there is one. Its number changes when it is another than before and whatever
  // lay in the graphics memory has to be made anew. Throws when this machine has no OpenGL ES.
  static unsigned enter();
  // The window takes its context with it.
  static void closed();
};
