#pragma once

class Object;

// The time between logging in and logging out or losing the connection. At the end, all static data
// about the player must be cleared, so that the next account can't see it.
class PlayerSession {
 public:
  // Registers a function that clears static data when the session ends. Call this at file scope:
  //   const bool registered = PlayerSession::onEnd([] { cache.clear(); });
  static bool onEnd(void (*cleanUp)());
  // Returns the owner for listeners, timers and requests that don't belong to a screen.
  static const Object* owner();
  // Can be called even if nobody has logged in.
  static void end();
};
