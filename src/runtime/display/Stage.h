#pragma once

#include <string>
#include <vector>

#include "runtime/display/Sprite.h"
#include "runtime/display/TextField.h"
#include "runtime/render/Painter.h"

// The root of what is shown, measured in pixels. Windows, the test driver and tests hand it the
// player's input through the same functions.
class Stage : public Sprite {
 public:
  Stage(int width, int height);
  ~Stage() override;

  int stageWidth() const { return width_; }
  int stageHeight() const { return height_; }
  void setSize(int width, int height);

  void movePointer(Point to);
  // What follows a click in quick succession counts only on what took that: a window that it has
  // closed or opened must not hand the rest to a button that the player never aimed at.
  void pressPointer();
  void releasePointer();
  void endPress();  // without a click
  void rightClickPointer();
  void turnWheel(double delta, double sideways = 0);
  // The pointer has left the window.
  void losePointer();
  Point pointer() const { return pointer_; }
  bool pointerPressed() const { return pressed_; }
  bool handCursor() const;
  // What the pointer would meet there; at least the stage.
  DisplayObject& objectAt(Point at);

  // While the key is held, only a text field goes on hearing it: else the back key would close all
  // windows at once.
  void pressKey(int code, bool ctrl = false, bool shift = false, bool held = false);
  void releaseKey(int code, bool ctrl = false, bool shift = false);
  void typeText(const std::string& text);
  // What an input method is about to type, with its caret.
  void composeText(const std::string& text, int caret);

  // The field that hears the keys.
  void setFocus(TextField* field);
  TextField* focus() const { return focus_.get(); }
  // Whether a field wants text to be typed, for the soft keyboard.
  bool wantsText() const;
  // Whether a line is being typed: its field holds something, or a key was pressed a moment ago.
  bool typing() const;

  void setActive(bool active);
  bool active() const { return active_; }

  // Set while there is nothing to watch but scenery. A few frames a second are enough for that,
  // once nobody has touched the game for a while.
  bool calm = true;

  // Whether anything looks different since the last call.
  bool takeChanged();

 protected:
  DisplayObject* pointerTarget(Point local) override;
  Rect contentBounds() const override { return {0, 0, double(width_), double(height_)}; }

 private:
  friend class DisplayObject;

  void update();
  void send(Name type, double delta = 0, double sideways = 0);
  void sendKey(Name type, int code, bool ctrl, bool shift);
  void setHovered(std::vector<Weak<DisplayObject>> objects);
  std::vector<Weak<DisplayObject>> chain(DisplayObject* from) const;
  bool missesLastClick();
  void focusNextField(bool backwards);
  void tellKeyboard();

  int width_, height_;
  bool changed_ = true, keyboardShown_ = false;
  unsigned pixelsChanged_ = 0;
  bool active_ = true, cameBack_ = false;
  Point pointer_{-1, -1};
  bool inside_ = false;
  bool pressed_ = false, ctrl_ = false, shift_ = false, enterDown_ = false;
  std::vector<Weak<DisplayObject>> hovered_;  // from the innermost object outwards
  std::vector<Weak<DisplayObject>> pressedOn_;
  Weak<DisplayObject> clicked_;  // last, and where
  Point clickedAt_;
  double clickedWhen_ = 0;
  Weak<TextField> focus_;
  std::string
      committedText_;  // by a field that lost the focus, before the input method has typed it
  double typedAt_ = -1e9;
};
