#pragma once

#include <optional>
#include <string>
#include <vector>

#include "runtime/display/Stage.h"

class TextField;
struct SDL_Window;
struct SDL_Cursor;
union SDL_Event;
struct SDL_MouseButtonEvent;
struct SDL_KeyboardEvent;

// The window that shows the stage and hands it the player's input. Its loop runs the program.
class Window : public Object {
 public:
  // Hidden, it draws without any screen: for tests and the test driver.
  Window(const Ref<Stage>& stage, const std::string& title, bool hidden = false);
  ~Window() override;

  // The one window of the program, if there is one.
  static Window* current();

  bool hidden() const { return hidden_; }

  // Lets the program run in real time until the window is closed.
  void run();
  void close() { open_ = false; }

  // In pixels of the stage.
  void setSize(int width, int height);
  void setFullscreen(bool fullscreen);
  void setIcon(const Pixels& icon);

  // Draws the stage if it looks different from before and somebody can see it.
  void refresh();
  // What the player sees.
  Ref<Pixels> screenshot();

  // What run() does with the events of SDL that are at hand.
  void take(const std::vector<SDL_Event>& events);

 private:
  void create();
  void createContext();
  void draw();
  int swapInterval();
  void takeEvents(double wait);
  void takeEvent(const SDL_Event& event);
  void takeWindowEvent(int kind);
  void takeButton(const SDL_MouseButtonEvent& button);
  void takeKey(const SDL_KeyboardEvent& key);
  void finishMove();
  Point toStage(int x, int y) const;
  void placeWordList(const Rect& caret);
  void updatePointerAndKeyboard();
  void fitStage();
  void fitDesktop();
  void center();
  void turnWheel(double frames);
  bool dozing() const;

  Ref<Stage> stage_;
  std::string title_;
  const bool hidden_;
  int width_, height_;
  SDL_Window* window_ = nullptr;
  void* context_ = nullptr;
  SDL_Cursor *arrow_, *hand_;
  bool open_ = false, exposed_ = false;
  bool seen_ = true;       // while nobody does, nothing is drawn, and the screen may go to sleep
  bool shortcut_ = false;  // the last key was pressed with Ctrl, and writes nothing
  double touchedAt_ = 0, shownAt_ = 0;
  int framesDue_ = 0, frames_ = 0;
  Point notches_;  // that the wheel was turned since the last frame, to the right and away
  std::optional<Point> movedTo_;
  Weak<TextField> typedInto_;
  Rect typedAt_;
};
