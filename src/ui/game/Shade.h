#pragma once

#include <vector>

#include "runtime/display/Sprite.h"
#include "ui/game/GameDisplay.h"

class Painter;

// The full-screen shade behind an object. In a window it only stops the pointer: what can be seen
// of it is drawn below the window, by the layer that the window stands on.
class Shade : public Sprite {
 public:
  Shade();

  // That of a window which is on show, or none.
  static Shade* of(const DisplayObject* window);

  void show(const Backdrop& backdrop);
  double strength() const { return backdrop_.alpha; }
  // Above this height the resources may stay clear, and in reach.
  static constexpr double CLEAR_TOP = 60;
  bool leavesTopClear() const { return backdrop_.gradient && backdrop_.margin == Backdrop::bottom; }
  // Else a part of the screen stays clear.
  bool coversAll() const { return !backdrop_.gradient && !backdrop_.leftCut && !backdrop_.hole; }

  // Darkens the screen by so much where the shade is darkest.
  void darken(Painter& painter, double alpha) const;
  bool drawnByLayer = false;

 protected:
  void draw(Painter& painter) const override;
  DisplayObject* pointerTarget(Point local) override;

 private:
  void follow();
  void cover();
  void fill(const Rect& area);

  Backdrop backdrop_;
  Rect bounds_;
  Point place_;
};

// How dark the windows of one layer make the screen. The dark belongs to the screen: it comes and
// goes gently however windows come and go, does not blink when one opens in the place of another,
// and gets no deeper by several. What lies below a window is as dark as the darkest shade above it.
class LayerShades {
 public:
  // What the layers in front have come to.
  struct Front {
    double change;        // by which a shade may get darker or lighter now
    double dark = 0;      // below all shades that cover the screen
    double darkest = 0;   // where any shade is darkest
    bool coming = false;  // a window is still coming in
  };

  // Gives whether the layer looks different now.
  bool update(const Sprite& layer, Front& front);
  // How much is still to be seen of a hidden window, from which the next one opens right now.
  double rest(const Sprite& layer, int index) const;
  // Draws what lies right below the child at this index, or with the count above them all.
  void paint(Painter& painter, int index) const;

 private:
  struct Veil {
    Ref<Shade> shade;
    int index = 0;      // of its window
    bool open = true;   // else that has gone, and the dark stays until another has come in
    double window = 0;  // how far the window has faded in
    double dark = 0;    // what lies below is at least as dark as this
    double drawn = 0;   // what that takes besides the shades above
  };
  void find(const Sprite& layer);
  static void fade(Veil& veil, const Sprite& layer, Front& front);

  std::vector<Veil> veils_;  // from the back to the front
};
