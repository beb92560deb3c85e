#pragma once

#include <functional>
#include <string_view>

#include "runtime/display/Clip.h"

// A full-screen shade behind an object. It stops clicks from reaching what lies below, also when it
// can't be seen.
struct Backdrop {
  // Where a gradient is dark.
  enum Margin { right, left, bottom };

  double alpha = 0.75;
  bool gradient = false;
  Margin margin = right;
  double leftCut = 0;             // a strip at the left edge of the screen that stays free
  Weak<DisplayObject> hole = {};  // whose box stays free
};

// What the game's sprites and clips have in common: the back key, the shade behind them and the
// teardown.
class GameDisplay {
 public:
  virtual ~GameDisplay() = default;

  // What the back key does here. The first handler stays until it is cleared.
  void listenForBack(std::function<void()> handler);
  void clearBackListener() { back_ = nullptr; }
  // Whether the key was handled.
  virtual bool doBack();

  // Shades the screen behind the object, or changes its shade. It covers the screen in every size.
  Sprite& addBG(const Backdrop& backdrop = {});
  Sprite& addBGCantCloseByClickingOutside() { return addBG({.alpha = 0}); }
  Sprite& addBGAroundDropdownParent(DisplayObject* hole) { return addBG({.hole = hole}); }
  // Leaves the top of the screen clear, where the resources stand.
  Sprite& addBGAroundResources() { return addBG({.gradient = true, .margin = Backdrop::bottom}); }

  // Takes the object off the display with all below it, ends all that it listens to and waits for,
  // and raises `close`.
  virtual void remove();
  bool isRemoved() const { return isRemoved_; }

  virtual void disable();
  virtual void enable();

  // The first clip of this name below, in the order of drawing, looking only into clips.
  static Clip* getChildMC(const Clip* clip, std::string_view name);
  // The nearest container above that is of the class, or none.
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
