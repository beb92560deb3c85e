#pragma once

#include "runtime/core/Loop.h"
#include "runtime/core/Tween.h"
#include "ui/utility/Component.h"

// TRIGGERED is dispatched on every wheel turn and swipe movement, SWIPE_BEGIN on every swipe
// movement, and SWIPE_END when the swipe ends.
namespace ScrollbarEvent {
inline constexpr Name SWIPE_BEGIN{"SWIPE_BEGIN"}, SWIPE_END{"SWIPE_END"}, TRIGGERED{"TRIGGERED"};
}

// A vertical scroll bar. Dispatches `change` whenever the player or a tween moves it, so that the
// owner can move the contents. The position ranges from 0 to the track size minus the thumb size.
class ScrollBar : public Component {
 public:
  static constexpr double INSET_LENGTH = 16, WIDTH = 16, MIN_THUMB_LENGTH = 16;

  explicit ScrollBar(double thumbSize = 1, double trackSize = 1);

  void setWidth(double) override {}  // the artwork has a fixed width

  double thumbSize() const { return thumbSize_; }  // units in view
  double trackSize() const { return trackSize_; }  // units in total
  void setThumbSize(double units);
  void setTrackSize(double units);

  double scrollPosition() const { return position_; }
  double targetPosition() const { return target_; }
  bool isMoving() const { return dragging_ || swipeMoves_ || Tween::running(this); }
  // Stops any movement and sets the position without dispatching `change`.
  void setScrollPosition(double position);
  // Scrolls smoothly, or immediately if the duration is 0 and `force` is false.
  void tweenTo(double position, double duration = 0.4, bool force = false);
  void stopTween() { Tween::stop(this); }

  // Lets the player scroll by turning the wheel over an object, or by swiping the object.
  void listenForWheel(DisplayObject* object);
  enum Direction { VERTICAL, HORIZONTAL };
  void listenForSwipe(DisplayObject* object, Direction direction = VERTICAL);
  bool listensForSwipe() const { return static_cast<bool>(swipeObject_); }
  void stopSwipe();

  bool enabled() const { return enabled_; }
  void setEnabled(bool enabled);

  // Scrolls by a number of steps in the direction set by setRepeatDirection().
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
  double unitsIn(double distance) const;

  void onDragStart();
  void onDragMove();
  void onDragEnd();
  void onTrackClick(MouseEvent& event);
  enum class Arrow { UP, DOWN };
  void pressArrow(Arrow arrow);
  void repeatStep();
  void onWheel(MouseEvent& event);

  void onSwipePress();
  void onSwipeMove();
  void beginSwipe();
  void swipeTo(Point pointer);
  void onSwipeFrame();
  void onSwipeRelease();
  void setContentsInput(bool on);

  DisplayObject *up_, *down_, *thumb_, *track_;
  double thumbSize_, trackSize_;
  double position_ = 0, target_ = 0;
  double trackLength_ = 0, thumbLength_ = 0;
  bool enabled_ = true, dragging_ = false, thumbOver_ = false, repeatDown_ = true;
  bool reportedStop_ = false;
  double repeatPeriod_ = 0;
  Ref<Timer> repeat_;
  Weak<DisplayObject> wheelObject_, swipeObject_;
  bool horizontal_ = false, swiping_ = false, swipeMoves_ = false;
  Point swipeAt_, frameAt_;  // pointer positions at the last swipe movement and in the last frame
  double swipeDiff_ = 0;     // average swipe distance per frame
  double grip_ = 0;
};
