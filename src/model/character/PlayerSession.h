#pragma once

class Object;

// The stay of one player, up to the log-out or the end of the connection. Whatever is static and
// belongs to a player ends here, or the next account would inherit it.
class PlayerSession {
 public:
  // At file scope: const bool forgets = PlayerSession::onEnd([] { cache.clear(); });
  static bool onEnd(void (*forget)());
  // The owner for listeners, timers and requests that no screen owns.
  static const Object* owner();
  // Also after a connection on which nobody had logged in.
  static void end();
};
