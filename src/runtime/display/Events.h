#pragma once

#include <string>

#include "runtime/core/Dispatcher.h"
#include "runtime/core/Geometry.h"

namespace event {
// Display: the object itself has left its parent; it and every object below it has come on the
// stage or left it.
inline constexpr Name removed{"removed"}, toStage{"toStage"}, fromStage{"fromStage"};
// Pointer. These rise to the parents, all but over and out: each object that the pointer enters or
// leaves hears its own.
inline constexpr Name press{"press"}, release{"release"}, move{"move"}, click{"click"},
    rightClick{"rightClick"}, wheel{"wheel"}, over{"over"}, out{"out"};
// Keys go to the object with the focus and rise from there.
inline constexpr Name keyDown{"keyDown"}, keyUp{"keyUp"}, focusIn{"focusIn"}, focusOut{"focusOut"};
inline constexpr Name change{"change"}, copy{"copy"}, select{"select"}, link{"link"},
    scroll{"scroll"}, close{"close"}, clear{"clear"}, complete{"complete"};
// Stage
inline constexpr Name resize{"resize"}, activate{"activate"}, deactivate{"deactivate"},
    keyboardOn{"keyboardOn"}, keyboardOff{"keyboardOff"};
}  // namespace event

class MouseEvent : public Event {
 public:
  MouseEvent(Name type, Point stage, bool bubbles = true) : Event(type, bubbles), stage(stage) {}
  Point stage;                     // in pixels of the stage
  double delta = 0, sideways = 0;  // wheel: above 0 away from the user, and to the right
  bool shift = false;
};

class KeyEvent : public Event {
 public:
  KeyEvent(Name type, int code) : Event(type, true), code(code) {}
  int code;  // numbered as in KeyCodes
  bool ctrl = false, shift = false;
};

// A click on a link in a text.
class LinkEvent : public Event {
 public:
  explicit LinkEvent(std::string address) : Event(event::link, true), address(std::move(address)) {}
  std::string address;
};
