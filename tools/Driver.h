#pragma once

#include <string>

#include "localserver/Server.h"
#include "runtime/display/Stage.h"
#include "runtime/display/Window.h"

// Plays the whole game without a screen, against a server of its own and on a clock that only moves
// when told. The clock stands still while an answer of the server is on its way, so the same script
// gives the same result on every machine.
//
// Objects are named as on the display, or by their class; a path such as "BasicWindow/closeBtn"
// narrows. Of several the topmost visible one is meant. What names nothing throws.
class Driver {
 public:
  // Starts the game as `run` does. `saved` keeps the settings of an earlier Driver.
  explicit Driver(int width = 800, int height = 480, bool keepSettings = false);
  ~Driver();

  void wait(double milliseconds);

  DisplayObject& find(const std::string& path) const;
  bool has(const std::string& path) const;
  void click(const std::string& path);
  void click(Point at);
  void drag(Point from, Point to);
  void wheel(Point at, double delta);
  void type(const std::string& text);
  void key(const std::string& name);
  void setSize(int width, int height);

  // What is on the stage at or below an object: class, name, box and text, a line each.
  std::string tree(const std::string& path = "") const;
  Ref<Pixels> screenshot();
  void shot(const std::string& file);

  localserver::Server& server() { return *server_; }

 private:
  DisplayObject* search(const std::string& path) const;

  Ref<localserver::Server> server_;
  Ref<Stage> stage_;
  Ref<Window> window_;
};
