#pragma once

// The OpenGL ES context for all drawing. Without a window, it can only draw pictures in memory.
class Context {
 public:
  // Makes sure that a context exists, and returns its number. A new number means that everything in
  // graphics memory must be created again. Throws if OpenGL ES 2 isn't available.
  static unsigned enter();
  // Must be called before the window's context is destroyed.
  static void closed();
};
