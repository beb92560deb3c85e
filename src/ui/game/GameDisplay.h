#pragma once

#include <functional>
#include <string_view>

#include "runtime/display/Clip.h"

// A full-screen shade behind an object. It blocks clicks on everything below it, even if it is
// invisible.
struct Backdrop {
  // Side of the screen where a gradient is darkest.
  enum Margin { right, left, bottom };

  double alpha = 0.75;
  bool gradient = false;
  Margin margin = right;
  double leftCut = 0;             // width of an unshaded strip at the left edge of the screen
  Weak<DisplayObject> hole = {};  // object that isn't shaded
};

// Base class of the game's sprites and clips. Handles the back key, the shade behind the object,
// and the removal of the object.
class GameDisplay {
 public:
  virtual ~GameDisplay() = default;

  // Sets the handler for the back key, unless there already is one.
  void listenForBack(std::function<void()> handler);
  void clearBackListener() { back_ = nullptr; }
  // Handles the back key. Returns false if there is no handler.
  virtual bool doBack();

  // Adds a shade behind the object, or changes the existing one. The shade always covers the
  // screen, even when the screen size changes.
  Sprite& addBG(const Backdrop& backdrop = {});
  Sprite& addBGCantCloseByClickingOutside() { return addBG({.alpha = 0}); }
  Sprite& addBGAroundDropdownParent(DisplayObject* hole) { return addBG({.hole = hole}); }
  // Adds a shade that leaves the resources at the top of the screen visible.
  Sprite& addBGAroundResources() { return addBG({.gradient = true, .margin = Backdrop::bottom}); }

  // Removes the object and everything in it from the display, dispatches `close`, and removes its
  // listeners and timers. Requests that were already sent still take effect.
  virtual void remove();
  bool isRemoved() const { return isRemoved_; }

  virtual void disable();
  virtual void enable();

  // Returns the first clip with this name at any depth, or null.
  static Clip* getChildMC(const Clip* clip, std::string_view name);
  // Returns the nearest parent of class T, or null.
  template <class T>
  T* getParentClass() {
    for (Sprite* at = sprite().parent(); at; at = at->parent()) {
      if (auto* found = dynamic_cast<T*>(at)) return found;
    }
    return nullptr;
  }

 protected:
  virtual Sprite& sprite() = 0;

 private:
  std::function<void()> back_;
  bool isRemoved_ = false;
};
