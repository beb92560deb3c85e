#pragma once

#include <string>

#include "runtime/core/Dispatcher.h"
#include "runtime/core/Geometry.h"

namespace event {
// `removed` is dispatched when the object leaves its parent. `toStage` and `fromStage` are
// dispatched when the object or one of its ancestors is added to the stage or removed from it.
inline constexpr Name removed{"removed"}, toStage{"toStage"}, fromStage{"fromStage"};
// Pointer events. They bubble, except for `over` and `out`, which are dispatched when the pointer
// enters or leaves an object.
inline constexpr Name press{"press"}, release{"release"}, move{"move"}, click{"click"},
    rightClick{"rightClick"}, wheel{"wheel"}, over{"over"}, out{"out"};
// Keyboard events are dispatched by the object that has focus, and bubble.
inline constexpr Name keyDown{"keyDown"}, keyUp{"keyUp"}, focusIn{"focusIn"}, focusOut{"focusOut"};
inline constexpr Name change{"change"}, copy{"copy"}, select{"select"}, link{"link"},
    scroll{"scroll"}, close{"close"}, clear{"clear"}, complete{"complete"};
// Dispatched by the stage.
inline constexpr Name resize{"resize"}, activate{"activate"}, deactivate{"deactivate"},
    keyboardOn{"keyboardOn"}, keyboardOff{"keyboardOff"};
}  // namespace event

class MouseEvent : public Event {
 public:
  MouseEvent(Name type, Point stage, bool bubbles = true) : Event(type, bubbles), stage(stage) {}
  Point stage;  // position on the stage, in pixels
  // Number of lines to scroll up and to the right. Negative values scroll down and to the left.
  double delta = 0, sideways = 0;
  bool shift = false;
};

class KeyEvent : public Event {
 public:
  KeyEvent(Name type, int code) : Event(type, true), code(code) {}
  int code;  // see KeyCodes
  bool ctrl = false, shift = false;
};

class LinkEvent : public Event {
 public:
  explicit LinkEvent(std::string address) : Event(event::link, true), address(std::move(address)) {}
  std::string address;
};
