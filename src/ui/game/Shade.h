#pragma once

#include <vector>

#include "runtime/display/Sprite.h"
#include "ui/game/GameDisplay.h"

class Painter;

// The full-screen shade behind an object. For a window, it only blocks the pointer, because the
// window's layer draws the shade.
class Shade : public Sprite {
 public:
  Shade();

  // Returns the window's shade. Null if the window is hidden or has no shade.
  static Shade* of(const DisplayObject* window);

  void show(const Backdrop& backdrop);
  double strength() const { return backdrop_.alpha; }
  // Height of the strip at the top of the screen where the resources are shown.
  static constexpr double CLEAR_TOP = 60;
  bool leavesTopClear() const { return backdrop_.gradient && backdrop_.margin == Backdrop::bottom; }
  bool coversAll() const { return !backdrop_.gradient && !backdrop_.leftCut && !backdrop_.hole; }

  // Draws the shade. `alpha` is its opacity at the darkest point.
  void darken(Painter& painter, double alpha) const;
  bool drawnByLayer = false;

 protected:
  void draw(Painter& painter) const override;
  DisplayObject* pointerTarget(Point local) override;

 private:
  void follow();
  void cover();
  Rect areaToShade() const;
  void drawAround(const Rect& hole, const Rect& area);
  void fill(const Rect& area);

  Backdrop backdrop_;
  Rect bounds_;
  Point place_;
};

// Draws the shades behind the windows of a layer. The screen doesn't get darker when several
// windows are open: each shade only adds what those in front of it lack.
//
// Darkness and opacity are numbers from 0 to 1. The darkness of a place is the combined opacity of
// all shades that cover it.
class LayerShades {
 public:
  // Combined state of all shades in front of the next one, including those of other layers.
  struct Front {
    double maxChange;            // by which a shade's darkness may change in this frame
    double screenDarkness = 0;   // darkness of the whole screen
    double darkestPlace = 0;     // darkness of the darkest part of the screen
    bool isGettingDark = false;  // true if the shade of a new window isn't complete yet
  };

  // Updates the shades. Returns true if the layer must be redrawn.
  bool update(const Sprite& layer, Front& front);
  // Returns the opacity of a hidden window while the window that replaced it fades in. Otherwise 0.
  double opacityWhileReplaced(const Sprite& layer, int index) const;
  // Draws the shades directly below a child. If `index` is the number of children, draws the shades
  // above all of them.
  void paint(Painter& painter, int index) const;

 private:
  // A shade with the state of its window.
  struct Veil {
    Ref<Shade> shade;
    int index = 0;  // index of its window
    // False after the window has closed. The shade remains until new windows have faded in.
    bool open = true;
    double windowAlpha = 0;
    bool windowFadesOut = false;
    double darkness = 0;  // minimum darkness of everything below
    double opacity = 0;   // opacity that, combined with the shades in front, results in `darkness`
    bool isGettingDark = false;  // true while the shade of a new window isn't complete
  };
  void matchWindows(const Sprite& layer);
  Veil& veilOf(Shade& shade);
  bool hasShade(const DisplayObject& window) const;
  static void followWindow(Veil& veil, const Sprite& layer, int index);
  static void fade(Veil& veil, const Front& front);
  static double goalOf(const Veil& veil, const Front& front);
  static double opacityBehind(const Front& front, const Veil& veil);
  static void addToFront(const Veil& veil, Front& front);

  std::vector<Veil> veils_;  // from back to front
};
