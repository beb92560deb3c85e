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

// The parts of the screen where nothing stands that the player reads or presses now: no text, no
// button, no window. What a window shades does not count, and is no place for a visitor either. All
// in design units.
class FreeRoom {
 public:
  // As the screen is but for this object.
  explicit FreeRoom(const DisplayObject& without);

  bool has(const Rect& box) const;
  // Moves the box to where it is free: from its own height towards the other one, and there as
  // little to the side as can be, if at all. None when there is no such place.
  std::optional<Rect> find(Rect box, double towards, bool aside = true) const;
  // For a sign of this size: in the middle below the top bar, on the upper edge of the screen or on
  // the lower one; or anywhere.
  std::optional<Rect> findForSign(double width, double height, bool anywhere = false) const;

 private:
  void lookAtWindow(const DisplayObject& window, const Rect& lit);
  void look(const DisplayObject& object, const Matrix& above, Rect shown);
  void take(const Rect& box, const Rect& shown);

  const DisplayObject* const without_;
  const Rect screen_;
  std::vector<Rect> taken_;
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

  // Goes where there is room, and gives what it covers there.
  virtual std::optional<Rect> settle(const FreeRoom& room) = 0;
  virtual void enter();
  // Another moment at its place has passed.
  virtual void stay(double /*milliseconds*/) {}

 private:
  void check();
  void giveWay();

  std::optional<Rect> place_;
  Rect screen_;  // when it took the place
  Ref<Timer> watch_;
};
