#pragma once

#include <optional>
#include <vector>

#include "runtime/core/Loop.h"
#include "ui/game/GameSprite.h"

// For what needs its place as a whole, or also while it is not there.
class KeepsRoom {
 public:
  virtual ~KeepsRoom() = default;
  virtual Rect keptRoom() const = 0;  // in the parent's coordinates
};
// The same for all of an object at its full size, whatever it does just now.
Rect wholeOf(const DisplayObject& object);

// The parts of the screen where nothing stands that the player reads or presses: no text, no
// button, no window, and nothing that can still be read behind a window's shade. All in design
// units.
class FreeRoom {
 public:
  // As the screen is but for this object.
  explicit FreeRoom(const DisplayObject& without);

  bool has(const Rect& box) const;
  // Moves the box to where it is free: from its own height towards the other one, and there as
  // little to the side as can be, if at all. None when there is no such place.
  std::optional<Rect> find(const Rect& box, double towards, bool aside = true) const;
  // For a sign of this size: in the middle below the top bar, on the upper edge of the screen or on
  // the lower one; or anywhere.
  std::optional<Rect> findForSign(double width, double height, bool anywhere = false) const;

  // For what can't wait: the place on the upper or the lower edge that hides the least.
  Rect findOnEdge(double width, double height) const;
  // How much the player would miss there, in texts and buttons.
  double harm(const Rect& box) const;
  static constexpr double HARMLESS = 0.4;

 private:
  const Rect* standingAt(const Rect& box) const;  // or none
  Rect pastAll(Rect box, bool right) const;
  void lookAtWindow(const DisplayObject& window);
  void look(const DisplayObject& object, const Matrix& above, Rect shown);
  void take(const Rect& box, const Rect& shown);
  struct Weight {
    double lit = 1, shaded = 0.25;
  };
  void need(const Rect& box, const Rect& shown, Weight weight);

  struct Part {
    Rect box;
    double need;
  };
  const DisplayObject* const without_;
  const Rect screen_;
  std::vector<Rect> taken_;
  std::vector<Part> needed_;
  double lit_;  // what stands higher on the screen is in front of all shades
};

// A notice, banner or sign that comes unasked. It stands in free room only, steps aside for what
// opens there, and waits unseen while there is none.
class Visitor : public GameSprite, public KeepsRoom {
 public:
  Rect keptRoom() const override { return place_.value_or(Rect{}); }

 protected:
  // Has come, or has changed its size.
  void seekRoom();
  // Has nothing more to show for now.
  void rest();
  // Goes of itself, and keeps its place until it is gone.
  void leave();
  // Comes back as soon as it is gone and there is room.
  void stepAside(double seconds = 0.1);

  // Goes where there is room, and gives what it covers there.
  virtual std::optional<Rect> settle(const FreeRoom& room) = 0;
  virtual void enter();
  // One that can't wait finds a place on every screen, above whatever is open.
  virtual bool isUrgent() const { return false; }
  // Another moment at its place has passed.
  virtual void stay(double /*milliseconds*/) {}

 private:
  void check();
  void giveWay();
  bool mustWait() const;
  bool isInTheWay() const;

  std::optional<Rect> place_;
  Rect screen_;           // when it took the place
  bool insists_ = false;  // on a place that is not free
  double inTheWay_ = 0;   // for so many milliseconds
  Ref<Timer> watch_;
};
