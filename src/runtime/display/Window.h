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

// The window that shows the stage and passes the player's input to it. Its loop runs the whole
// program.
class Window : public Object {
 public:
  // A hidden window renders without a screen. Used by tests and the test driver.
  enum class Mode { visible, hidden };

  Window(const Ref<Stage>& stage, const std::string& title, Mode mode = Mode::visible);
  ~Window() override;

  // Returns the program's only window, or null.
  static Window* current();

  bool hidden() const { return hidden_; }

  // Runs the program in real time until the window is closed.
  void run();
  void close() { open_ = false; }

  // Sets the size of the stage in pixels.
  void setSize(int width, int height);
  void setFullscreen(bool fullscreen);
  void setIcon(const Pixels& icon);

  // Draws the stage if it has changed and the window is visible.
  void refresh();
  Ref<Pixels> screenshot();

  // Handles SDL events in the same way as run().
  void take(const std::vector<SDL_Event>& events);

 private:
  void create();
  void renewContext();
  void draw();
  int swapInterval() const;
  void takeEvents(double wait);
  void takeEvent(const SDL_Event& event);
  void takeWindowEvent(int kind);
  void takeButton(const SDL_MouseButtonEvent& button);
  void takeKey(const SDL_KeyboardEvent& key);
  void finishMove();
  Point toStage(int x, int y) const;
  void placeCandidateList(const Rect& caret);
  void updateCursor();
  void updateTextInput();
  void updateScreenSaver();
  void fitStage();
  void fitDesktop();
  void center();
  void finishFrames();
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
  // False if the window is hidden or minimised, so that nothing needs to be drawn.
  bool visible_ = true;
  bool shortcut_ = false;  // true if the last key was a shortcut, so that its text is ignored
  double touchedAt_ = 0, shownAt_ = 0;
  int framesDue_ = 0, frames_ = 0;
  Point notches_;  // wheel movement since the last frame, to the right and upwards
  std::optional<Point> movedTo_;
  Weak<TextField> typedInto_;
  Rect typedAt_;
};
