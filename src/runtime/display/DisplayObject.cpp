/*
 * Keeps the placement and look of an object and tells the stage when a visible change needs
 * drawing. Setters store a new value and report it through changed() or appearanceChanged().
 * paint() applies the matrix, colour and opacity and then has the subclass draw its content, which
 * snapshot() does without the placement. Bounds and hit tests are derived from the same matrices,
 * but they leave out the squeeze.
 */
#include "runtime/display/DisplayObject.h"

#include <algorithm>
#include <numbers>

#include "runtime/core/Loop.h"
#include "runtime/display/Sprite.h"
#include "runtime/display/Stage.h"
#include "runtime/render/Painter.h"

DisplayObject::~DisplayObject() = default;

void DisplayObject::changed() const {
  // If the stage is already marked, there is no need to walk through the parents again.
  if (!stage_ || stage_->changed_) return;
  for (const DisplayObject* at = this; at; at = at->parent_) {
    if (!at->visible_ || at->alpha_ <= 0) return;  // the change isn't visible
  }
  stage_->changed_ = true;
}

// Used instead of changed() when the visibility or opacity changes, because changed() ignores
// hidden objects.
void DisplayObject::appearanceChanged() const {
  // Starts at the parent, because an object that has just been hidden would fail the test in
  // changed() and stay on the screen.
  const DisplayObject* seenIn = parent_ ? parent_ : this;
  seenIn->changed();
}

Dispatcher* DisplayObject::eventParent() const { return parent_; }

Matrix DisplayObject::contentMatrix() const {
  // Scales first and then rotates. With both scales at 2, a turn of 90 degrees gives {0, 2, -2, 0,
  // 0, 0}.
  return {scaleX_ * cos_, scaleX_ * sin_, -scaleY_ * sin_, scaleY_ * cos_, 0, 0};
}

Matrix DisplayObject::matrix() const {
  Matrix m = contentMatrix();
  m.tx = x_ + shift_.x;
  m.ty = y_ + shift_.y;
  return m;
}

Matrix DisplayObject::globalMatrix() const {
  Matrix m = matrix();
  // Goes from the inside out, because each matrix leads to the coordinates that the next one
  // expects.
  for (const DisplayObject* at = parent_; at; at = at->parent_) m = m.then(at->matrix());
  return m;
}

// Measures the upright box after rotation: content of 100 by 20 that is turned by 90 degrees has a
// width of 20.
double DisplayObject::width() const { return contentMatrix().apply(contentBounds()).width; }
double DisplayObject::height() const { return contentMatrix().apply(contentBounds()).height; }

void DisplayObject::setX(double x) { setPosition(x, y_); }
void DisplayObject::setY(double y) { setPosition(x_, y); }

void DisplayObject::setPosition(double x, double y) {
  if (!std::isfinite(x) || !std::isfinite(y) || (x == x_ && y == y_)) return;
  x_ = x;
  y_ = y;
  changed();
}

void DisplayObject::setShift(Point shift) {
  if (!std::isfinite(shift.x) || !std::isfinite(shift.y) || shift == shift_) return;
  shift_ = shift;
  changed();
}

void DisplayObject::setSqueeze(double factor) {
  if (factor == squeeze_) return;
  squeeze_ = factor;
  changed();
}

void DisplayObject::setRotation(double degrees) {
  if (!std::isfinite(degrees) || degrees == rotation_) return;
  rotation_ = degrees;
  // Brings the angle into the range from -180 to 180, so 450 becomes 90 and 270 becomes -90.
  // rotation() still returns the original number.
  const double turn = std::remainder(degrees, 360);
  const double radians = turn * std::numbers::pi / 180;
  // Make quarter turns exact, so that drawings stay aligned with the pixels.
  const bool quarter = std::fmod(turn, 90) == 0;
  sin_ = quarter ? std::round(std::sin(radians)) : std::sin(radians);
  cos_ = quarter ? std::round(std::cos(radians)) : std::cos(radians);
  changed();
}

void DisplayObject::setAlpha(double alpha) {
  if (!std::isfinite(alpha) || alpha == alpha_) return;
  alpha_ = alpha;
  appearanceChanged();
}

void DisplayObject::setVisible(bool visible) {
  if (visible == visible_) return;
  visible_ = visible;
  appearanceChanged();
}

void DisplayObject::setColor(const ColorTransform& color) {
  if (color == color_) return;
  color_ = color;
  changed();
}

void DisplayObject::setScaleX(double scale) {
  if (!std::isfinite(scale) || scale == scaleX_) return;
  scaleX_ = scale;
  changed();
}

void DisplayObject::setScaleY(double scale) {
  if (!std::isfinite(scale) || scale == scaleY_) return;
  scaleY_ = scale;
  changed();
}

// True if the object is rotated by about 90 degrees, so that its width depends on its scaleY.
static bool onSide(double sine, double cosine) { return std::fabs(sine) > std::fabs(cosine); }

static double rescaled(double scale, double length, double wanted) {
  // The negated comparison also rejects a length that is NaN.
  if (!(length > 0) || !std::isfinite(wanted) || wanted < 0) return scale;
  // Keeps mirrored objects mirrored: a length of 50, a wanted size of 100 and a scale of -1 give
  // -2.
  return std::copysign(wanted / length, scale);
}

// Changes only one of the scales, so the result is exact at quarter turns. At other angles, the
// other side adds to the width too. The qualified calls bypass overrides of the scale setters in
// subclasses.
void DisplayObject::setWidth(double width) {
  const Rect box = contentBounds();
  if (onSide(sin_, cos_))
    DisplayObject::setScaleY(rescaled(scaleY_, box.height, width));
  else
    DisplayObject::setScaleX(rescaled(scaleX_, box.width, width));
}

void DisplayObject::setHeight(double height) {
  const Rect box = contentBounds();
  if (onSide(sin_, cos_))
    DisplayObject::setScaleX(rescaled(scaleX_, box.width, height));
  else
    DisplayObject::setScaleY(rescaled(scaleY_, box.height, height));
}

void DisplayObject::setClip(std::optional<Rect> area) {
  clip_ = area;
  changed();
}

void DisplayObject::detach() {
  if (parent_) parent_->removeChild(this);
}

Rect DisplayObject::bounds() const { return contentBounds(); }

Rect DisplayObject::bounds(const DisplayObject* space) const {
  // If `space` contains this object, stop there, because its parents may have a scale of 0.
  Matrix matrix;
  // If `space` is this object, the loop doesn't run and the matrix changes nothing.
  const DisplayObject* at = this;
  while (at && at != space) {
    matrix = matrix.then(at->matrix());
    at = at->parent();
  }

  // Otherwise, the matrix now leads to the window. A null `space` means the window itself.
  const bool reachedWindow = at == nullptr;
  // For a sibling, for example, the path leads up to the window and then back down into `space`.
  if (reachedWindow && space) matrix = matrix.then(space->globalMatrix().inverse());
  return matrix.apply(bounds());
}

// Tests the upright box around the object, so the empty corners beside a rotated object count as
// hits. hitShape() converts the point to the object's own coordinates instead.
bool DisplayObject::hit(Point global) const { return bounds(nullptr).contains(global); }

bool DisplayObject::hitShape(Point global) const { return covers(toLocal(global)); }

void DisplayObject::letClicksThrough(double seconds) {
  // Loop::now() counts in milliseconds here. A shorter wait never cuts off a longer one that is
  // still running.
  seenAt_ = std::max(seenAt_, Loop::now() + 1000 * seconds);
}

bool DisplayObject::unseen() const { return Loop::now() < seenAt_; }

bool DisplayObject::takesPointer() const { return visible_ && !leaving && !unseen(); }

DisplayObject* DisplayObject::pointerTarget(Point local) {
  return mouseEnabled && covers(local) ? this : nullptr;
}

// Returns how many pixels a length touches.
static int wholePixels(double length) {
  constexpr double roundingError = 1e-6;  // must not add a pixel
  // 10.0000001 gives 10 pixels, but 10.2 gives 11.
  return static_cast<int>(std::ceil(length - roundingError));
}

Ref<Pixels> DisplayObject::snapshot(double scale) const {
  const Rect box = contentBounds();
  const int width = wholePixels(box.width * scale);
  const int height = wholePixels(box.height * scale);
  const bool isEmpty = width < 1 || height < 1;
  const bool isTooLarge = width > Pixels::maxSize || height > Pixels::maxSize;
  // Returns before the painter is used, so that no picture is begun without being ended.
  if (isEmpty || isTooLarge) return nullptr;

  // Move the top left corner of the box to that of the picture.
  const Matrix toPicture{scale, 0, 0, scale, -box.x * scale, -box.y * scale};
  constexpr double opaque = 1;

  Painter& painter = Painter::shared();
  painter.beginPicture(width, height);
  painter.push(toPicture, {}, opaque);
  paintContent(painter);
  painter.pop();
  return painter.endPicture();
}

void DisplayObject::paint(Painter& painter) const {
  if (!visible_ || alpha_ <= 0) return;
  Matrix placed = matrix();
  if (squeeze_ != 1) {
    // Make the object smaller without moving its centre.
    const Point center = contentBounds().center();
    // With a factor of 0.9 and a centre at 50, the offset is 5, and 50 * 0.9 + 5 is 50 again.
    const double rest = 1 - squeeze_;
    const Matrix squeezed{squeeze_, 0, 0, squeeze_, center.x * rest, center.y * rest};
    // The squeeze must come first, because the centre is in the object's own coordinates.
    placed = squeezed.then(placed);
  }
  painter.push(placed, color_, alpha_);
  paintContent(painter);
  painter.pop();
}

void DisplayObject::paintContent(Painter& painter) const {
  // The clip is pushed after the object's matrix, so it moves and turns with the object.
  if (clip_) painter.pushClip(*clip_);
  draw(painter);
  if (clip_) painter.popClip();
}

void DisplayObject::setStage(Stage* stage) {
  if (stage == stage_) return;
  changed();  // redraws the previous stage
  stage_ = stage;
  // Marks the new stage, which changed() can't reach until stage_ is set.
  changed();
  // Comes last, so that listeners already see the new value of stage().
  dispatch(stage ? event::toStage : event::fromStage);
}
