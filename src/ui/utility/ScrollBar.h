#pragma once

#include "runtime/core/Loop.h"
#include "runtime/core/Tween.h"
#include "ui/utility/Component.h"

// Raised on every wheel turn and swipe move ("TRIGGERED"), while a swipe moves ("SWIPE_BEGIN") and
// when it has ended ("SWIPE_END").
namespace ScrollbarEvent {
inline constexpr Name SWIPE_BEGIN{"SWIPE_BEGIN"}, SWIPE_END{"SWIPE_END"}, TRIGGERED{"TRIGGERED"};
}

// A vertical scroll bar, and the model of everything that scrolls: a position between 0 and the
// track size less the thumb size, in whatever unit its user chooses. It moves by thumb, track,
// arrows, wheel, and swipes with a fling, and raises `change` for each of these moves; the user
// then places the contents.
class ScrollBar : public Component {
 public:
  static constexpr double INSET_LENGTH = 16, WIDTH = 16, MIN_THUMB_LENGTH = 16;

  explicit ScrollBar(double thumbSize = 1, double trackSize = 1);

  void setWidth(double) override {}  // the artwork decides

  double thumbSize() const { return thumbSize_; }  // units that can be seen
  double trackSize() const { return trackSize_; }  // units there are
  void setThumbSize(double units);
  void setTrackSize(double units);

  double scrollPosition() const { return position_; }
  double targetPosition() const { return target_; }
  bool isMoving() const { return dragging_ || swipeMoves_ || Tween::running(this); }
  // Ends a movement, and raises no change.
  void setScrollPosition(double position);
  void tweenTo(double position, double duration = 0.4, bool force = false);
  void stopTween() { Tween::stop(this); }

  // Turning the wheel over the object, or swiping on it, moves the bar. What is touched while it
  // moves stops, and takes no click.
  void listenForWheel(DisplayObject* object);
  void listenForSwipe(DisplayObject* object, bool horizontal = false);
  bool isSwiped() const { return static_cast<bool>(swipeObject_); }
  void stopSwipe();

  bool enabled() const { return enabled_; }
  void setEnabled(bool enabled);

  // One step of the arrow buttons.
  void onMoveScroll(double steps = 1);
  void setRepeatDirection(bool down) { repeatDown_ = down; }

 protected:
  void layout() override;

 private:
  double sizeSpan() const { return std::max(0.0, trackSize_ - thumbSize_); }
  double travel() const { return trackLength_ - thumbLength_; }
  bool canMove() const { return enabled_ && thumbSize_ < trackSize_; }

  void placeThumb();
  void applyEnabled();
  void showThumb();
  void moveTo(double position);
  Point pointer() const;
  double unitsIn(double way) const;

  void onDragStart();
  void onDragMove();
  void onDragEnd();
  void onTrackClick(MouseEvent& event);
  void pressArrow(bool down);
  void repeatStep();
  void onWheel(MouseEvent& event);

  void onSwipePress();
  void onSwipeMove();
  void onSwipeFrame();
  void onSwipeRelease();
  void setContentsInput(bool on);

  DisplayObject &up_, &down_, &thumb_, &track_;
  double thumbSize_, trackSize_;
  double position_ = 0, target_ = 0;
  double trackLength_ = 0, thumbLength_ = 0;
  bool enabled_ = true, dragging_ = false, thumbOver_ = false, repeatDown_ = true;
  bool toldStandstill_ = false;
  double repeatPeriod_ = 0;
  Ref<Timer> repeat_;
  Weak<DisplayObject> wheelObject_, swipeObject_;
  bool horizontal_ = false, swiping_ = false, swipeMoves_ = false;
  Point swipeAt_, frameAt_;  // where the swipe was last, and in the last frame
  double swipeDiff_ = 0;     // its way in a frame
  double grip_ = 0;
};
