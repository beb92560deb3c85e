#pragma once

#include <string>
#include <vector>

#include "runtime/display/Sprite.h"
#include "runtime/display/TextField.h"
#include "runtime/render/Painter.h"

// The keys that are held while another key is pressed or released.
struct KeyModifiers {
  bool ctrl = false, shift = false;
};

// The root of the display tree, measured in pixels. It receives the player's input from the window,
// or from a test.
class Stage : public Sprite {
 public:
  Stage(int width, int height);
  ~Stage() override;

  int stageWidth() const { return width_; }
  int stageHeight() const { return height_; }
  void setSize(int width, int height);

  void movePointer(Point to);
  // Presses the pointer. A press right after a click on another object is ignored. Otherwise, a
  // double click on a close button could also press a button behind the window.
  void pressPointer();
  void releasePointer();
  void endPress();  // releases the pointer without a click
  void rightClickPointer();
  void turnWheel(double delta, double sideways = 0);
  // Called when the pointer leaves the window.
  void losePointer();
  Point pointer() const { return pointer_; }
  bool pointerPressed() const { return pressed_; }
  bool handCursor() const;
  // Returns the object that receives pointer events at this point, or the stage if there is no
  // other object.
  DisplayObject& objectAt(Point at);

  // Presses a key. `held` is true if the key repeats because it is held down. Only text fields
  // handle repeated keys, so holding the back key closes only one window.
  void pressKey(int code, KeyModifiers modifiers = {}, bool held = false);
  void releaseKey(int code, KeyModifiers modifiers = {});
  void typeText(const std::string& text);
  // Shows unfinished text from an input method, with the caret at this position.
  void composeText(const std::string& text, int caret);

  // The text field that receives keyboard input.
  void setFocus(TextField* field);
  TextField* focus() const { return focus_.get(); }
  // True if an editable field has focus, so that an on-screen keyboard is needed.
  bool wantsText() const;
  // True if the focused field contains text, or if a key was pressed within the last second.
  bool typing() const;

  void setActive(bool active);
  bool active() const { return active_; }

  // True if only scenery is moving, so that the window may draw fewer frames when there is no
  // input.
  bool calm = true;

  // True if anything on the stage has changed since the last call.
  bool takeChanged();

 protected:
  DisplayObject* pointerTarget(Point local) override;
  Rect contentBounds() const override { return {0, 0, double(width_), double(height_)}; }

 private:
  friend class DisplayObject;

  void update();
  void send(Name type, double delta = 0, double sideways = 0);
  void sendKey(Name type, int code, KeyModifiers modifiers);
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
  bool pressed_ = false, enterDown_ = false;
  KeyModifiers modifiers_;                    // held at the last key event
  std::vector<Weak<DisplayObject>> hovered_;  // from the innermost object outwards
  std::vector<Weak<DisplayObject>> pressedOn_;
  Weak<DisplayObject> clicked_;  // the object that was clicked last
  Point clickedAt_;
  double clickedWhen_ = -1e9;
  Weak<TextField> focus_;
  // Text that was accepted when a field lost focus. It is ignored when the input method delivers it
  // again.
  std::string committedText_;
  double typedAt_ = -1e9;
};
