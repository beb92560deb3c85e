#include "ui/utility/ScrollBar.h"

#include <algorithm>
#include <cmath>

#include "Droskans.h"
#include "runtime/art/Art.h"
#include "runtime/core/Numbers.h"
#include "runtime/display/Stage.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Panel.h"

namespace {
constexpr double firstRepeat = 250, fastestRepeat = 100;  // milliseconds
constexpr double swipeThreshold = 12;  // distance at which a press becomes a swipe
constexpr double flingDivisor = 7;
constexpr double wheelNotch = 3;  // wheel delta that scrolls one unit

// Returns the length of the thumb, which shows what share of the contents is in view. The sizes are
// in scroll units, the lengths in the coordinates of the bar.
double lengthOfThumb(double thumbSize, double trackSize, double trackLength) {
  const double divisor = std::max(trackSize, 1e-9);  // never 0
  const double proportional = roundHalfUp(thumbSize / divisor * trackLength);
  return std::max(ScrollBar::MIN_THUMB_LENGTH, std::min(proportional, trackLength));
}

}  // namespace

ScrollBar::ScrollBar(double thumbSize, double trackSize)
    : thumbSize_(thumbSize), trackSize_(trackSize) {
  Art::fill(*this, "ScrollBar");
  up_ = &child("upBtn");
  down_ = &child("downBtn");
  thumb_ = &child("thumb");
  track_ = &child("track");
  width_ = WIDTH;

  thumb_->on(event::press, this, &ScrollBar::onDragStart);
  thumb_->on(event::over, this, [this] {
    thumbOver_ = true;
    showThumb();
  });
  thumb_->on(event::out, this, [this] {
    thumbOver_ = false;
    showThumb();
  });
  track_->on(event::click, this, &ScrollBar::onTrackClick);
  up_->on(event::press, this, [this] { pressArrow(Arrow::UP); });
  down_->on(event::press, this, [this] { pressArrow(Arrow::DOWN); });
  applyEnabled();
}

void ScrollBar::setThumbSize(double units) {
  thumbSize_ = std::isnan(units) ? 1 : units;
  applyEnabled();
  invalidate();
}

void ScrollBar::setTrackSize(double units) {
  trackSize_ = std::isnan(units) ? 0 : units;
  applyEnabled();
  invalidate();
}

void ScrollBar::setEnabled(bool enabled) {
  enabled_ = enabled;
  applyEnabled();
}

void ScrollBar::layout() {
  down_->setY(height() - down_->height() / 2);

  trackLength_ = height() - 2 * INSET_LENGTH;
  track_->setPosition(track_->x(), INSET_LENGTH);
  track_->setSize(WIDTH, std::max(trackLength_, 0.0));

  thumbLength_ = lengthOfThumb(thumbSize_, trackSize_, trackLength_);
  thumb_->setSize(WIDTH, thumbLength_);
  placeThumb();
}

void ScrollBar::placeThumb() {
  double offset = 0;
  if (sizeSpan() > 0)
    offset = std::clamp(position_ / sizeSpan() * travel(), 0.0, std::max(travel(), 0.0));
  thumb_->setPosition(0, roundHalfUp(INSET_LENGTH + offset));
}

void ScrollBar::applyEnabled() {
  constexpr double disabledAlpha = 0.2;
  setAlpha(canMove() ? 1 : disabledAlpha);
  handCursor = canMove();
  if (dragging_ && !canMove()) onDragEnd();
  showThumb();
}

void ScrollBar::showThumb() {
  double brightness = 0;
  if (canMove() && dragging_)
    brightness = -30;
  else if (canMove() && thumbOver_)
    brightness = 30;
  Util::offsetColorTransform(thumb_, brightness);
}

void ScrollBar::moveTo(double position) {
  position_ = position;
  placeThumb();
  dispatch(event::change);
}

void ScrollBar::setScrollPosition(double position) {
  stopTween();
  position_ = target_ = std::clamp(position, 0.0, sizeSpan());
  placeThumb();
  applyEnabled();
}

void ScrollBar::tweenTo(double position, double duration, bool force) {
  stopTween();
  target_ = std::clamp(position, 0.0, sizeSpan());

  const bool isImmediate = duration <= 0 && !force;
  if (isImmediate) return moveTo(target_);

  constexpr double defaultDuration = 0.4;
  const double seconds = duration > 0 ? duration : defaultDuration;
  Tween::value(this, position_, target_, seconds, [this](double at) { moveTo(at); });
}

// Returns the pointer position in the coordinates of the swiped object, which may be scaled.
Point ScrollBar::pointer() const { return swipeObject_->toLocal(Droskans::STAGE()->pointer()); }

double ScrollBar::unitsIn(double distance) const {
  const double length = horizontal_ ? swipeObject_->width() : swipeObject_->height();
  return length > 0 ? distance * thumbSize_ / length : 0;
}

void ScrollBar::onDragStart() {
  if (!canMove()) return;
  stopTween();
  dragging_ = true;
  grip_ = toLocal(stage()->pointer()).y - thumb_->y();
  showThumb();
  stage()->on(event::move, this, &ScrollBar::onDragMove);
  stage()->on(event::release, this, &ScrollBar::onDragEnd);
}

void ScrollBar::onDragMove() {
  if (!stage() || travel() <= 0) return;
  const double pointerY = toLocal(stage()->pointer()).y;
  const double y = std::clamp(pointerY - grip_, INSET_LENGTH, INSET_LENGTH + travel());
  thumb_->setY(y);

  const double position = (y - INSET_LENGTH) / travel() * sizeSpan();
  const bool hasMoved = position != position_;
  if (hasMoved) position_ = target_ = position;

  // Dispatch `change` once more when the thumb stops moving, for example at the end of the track.
  const bool hasJustStopped = !hasMoved && !reportedStop_;
  reportedStop_ = !hasMoved;
  if (hasMoved || hasJustStopped) dispatch(event::change);
}

void ScrollBar::onDragEnd() {
  dragging_ = false;
  showThumb();
  Droskans::STAGE()->off(event::move, this, &ScrollBar::onDragMove);
  Droskans::STAGE()->off(event::release, this, &ScrollBar::onDragEnd);
}

void ScrollBar::onTrackClick(MouseEvent& event) {
  if (!canMove() || travel() <= 0) return;
  stopTween();
  double position = (toLocal(event.stage).y - INSET_LENGTH) / travel() * sizeSpan();
  // If the click is below the thumb, move the thumb's lower end there instead of its top.
  if (position > target_ + thumbSize_) position -= thumbSize_;
  if (position != position_) tweenTo(position);
}

void ScrollBar::pressArrow(Arrow arrow) {
  if (!enabled_) return;
  repeatDown_ = arrow == Arrow::DOWN;
  repeatPeriod_ = firstRepeat;
  repeat_ = Timer::once(0, this, [this] { repeatStep(); });
  repeatStep();
  Droskans::STAGE()->once(event::release, this, [this] { repeat_->stop(); });
}

// Called at shorter and shorter intervals while an arrow button is held.
void ScrollBar::repeatStep() {
  onMoveScroll();
  repeat_->setPeriod(repeatPeriod_);
  repeat_->restart();
}

void ScrollBar::onMoveScroll(double steps) {
  const double distance = repeatDown_ ? steps : -steps;
  const double position = std::clamp(target_ + distance, 0.0, sizeSpan());
  if (position == target_) return;
  if (repeatPeriod_ > fastestRepeat) repeatPeriod_ *= 0.8;
  tweenTo(position, 0.2);
}

void ScrollBar::listenForWheel(DisplayObject* object) {
  if (wheelObject_) wheelObject_->off(event::wheel, this, &ScrollBar::onWheel);
  wheelObject_ = object;
  if (object) object->on(event::wheel, this, &ScrollBar::onWheel);
}

void ScrollBar::onWheel(MouseEvent& event) {
  const bool isSideways = std::fabs(event.sideways) > std::fabs(event.delta);
  const double distance = horizontal_ && isSideways ? event.sideways : -event.delta;
  tweenTo(target_ + distance / wheelNotch);
  dispatch(ScrollbarEvent::TRIGGERED);
}

void ScrollBar::listenForSwipe(DisplayObject* object, Direction direction) {
  stopSwipe();
  if (swipeObject_) swipeObject_->off(event::press, this, &ScrollBar::onSwipePress);
  swipeObject_ = object;
  horizontal_ = direction == HORIZONTAL;
  if (object) object->on(event::press, this, &ScrollBar::onSwipePress);
}

void ScrollBar::onSwipePress() {
  if (swiping_) return;
  swiping_ = true;
  swipeAt_ = frameAt_ = pointer();
  swipeDiff_ = 0;
  Droskans::STAGE()->on(event::move, this, &ScrollBar::onSwipeMove);
  Droskans::STAGE()->on(event::release, this, &ScrollBar::onSwipeRelease);
  Loop::phases().on(event::frame, this, &ScrollBar::onSwipeFrame);

  // Touching a list that is still moving stops it. This counts as a swipe, not as a click.
  const double distanceLeft = std::fabs(target_ - position_);
  const bool isStillMoving = Tween::running(this) && distanceLeft > unitsIn(swipeThreshold);
  if (isStillMoving) {
    beginSwipe();
    swipeTo(swipeAt_);
  }
}

void ScrollBar::onSwipeMove() {
  if (!swipeObject_) return stopSwipe();

  const Point at = pointer();
  if (!swipeMoves_) {
    const double distance = std::hypot(at.x - swipeAt_.x, at.y - swipeAt_.y);
    const bool isSwipe = !dragging_ && distance > swipeThreshold;
    if (!isSwipe) return;
    beginSwipe();
  }
  swipeTo(at);
}

// Turns a press into a swipe, and stops the list if it is still moving.
void ScrollBar::beginSwipe() {
  swipeMoves_ = true;
  target_ = position_;
}

// Scrolls the list by the distance that the pointer has moved since the last call.
void ScrollBar::swipeTo(Point pointer) {
  const double distance = horizontal_ ? pointer.x - swipeAt_.x : pointer.y - swipeAt_.y;
  setContentsInput(false);  // so that the release doesn't click a tile
  constexpr double immediately = 0;
  tweenTo(target_ - unitsIn(distance), immediately);
  swipeAt_ = pointer;
  dispatch(ScrollbarEvent::SWIPE_BEGIN);  // on every movement, in spite of its name
  dispatch(ScrollbarEvent::TRIGGERED);
}

// Measures the speed once per frame, not per event, because each release sends another move event,
// usually without any movement.
void ScrollBar::onSwipeFrame() {
  if (!swipeMoves_ || !swipeObject_) return;
  const Point at = pointer();
  const double distance = horizontal_ ? at.x - frameAt_.x : at.y - frameAt_.y;
  swipeDiff_ = (swipeDiff_ + distance) / 2;
  frameAt_ = at;
}

void ScrollBar::onSwipeRelease() {
  stopSwipe();
  const double fling = std::trunc(swipeDiff_ / flingDivisor);
  constexpr double seconds = 1;
  if (fling != 0) tweenTo(target_ - fling, seconds);
}

void ScrollBar::stopSwipe() {
  if (!swiping_) return;
  swiping_ = swipeMoves_ = false;
  setContentsInput(true);
  Droskans::STAGE()->off(event::move, this, &ScrollBar::onSwipeMove);
  Droskans::STAGE()->off(event::release, this, &ScrollBar::onSwipeRelease);
  Loop::phases().off(event::frame, this, &ScrollBar::onSwipeFrame);
  dispatch(ScrollbarEvent::SWIPE_END);
}

void ScrollBar::setContentsInput(bool on) {
  if (auto* panel = dynamic_cast<Panel*>(swipeObject_.get())) panel->contents().mouseChildren = on;
}
