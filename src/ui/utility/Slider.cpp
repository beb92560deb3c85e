#include "ui/utility/Slider.h"

#include <algorithm>

#include "Droskans.h"
#include "runtime/art/Art.h"
#include "runtime/core/Numbers.h"
#include "runtime/display/Stage.h"

Slider::Slider(double low, double high, const std::string& name, double start, bool flip,
               const std::string& axis)
    : low_(low), high_(high), flip_(flip), vertical_(axis == "y") {
  Art::fill(*this, "Slider");
  track_ = &child("track");
  knob_ = &child("slider");
  valueTxt_ = &child<TextField>("valueTxt");
  child<TextField>("nameTxt").setText(name);
  setValueText();

  length_ = track_->width();
  if (vertical_) track_->setRotation(-90);
  // The level fills the track from the left up to the knob, so the lowest value must be there.
  child("level").setVisible(!vertical_ && !flip_);
  setPlace(placeOf(start));

  mouseChildren = false;
  handCursor = true;
  on(event::press, this, &Slider::onPress);
}

double Slider::currentValue() const {
  return roundHalfUp((low_ + (high_ - low_) * percent()) * 100) / 100;
}

double Slider::placeOf(double value) const {
  const double percent = high_ > low_ ? std::clamp((value - low_) / (high_ - low_), 0.0, 1.0) : 0;
  return flip_ ? 1 - percent : percent;
}

void Slider::setHigh(double high) {
  const double value = low_ + (high_ - low_) * percent();
  const double placeBefore = place_;
  high_ = high;
  setPlace(placeOf(value));
  // The knob has moved under the pointer, so adapt a drag in progress.
  grip_ += (placeBefore - place_) * length_;
}

void Slider::setValueText(const std::string& text) { valueTxt_->setText(text); }

// Returns the pointer's position along the track.
double Slider::pointer(const MouseEvent& event) const {
  const Point at = toLocal(event.stage);
  return vertical_ ? track_->y() - at.y : at.x - track_->x();
}

void Slider::setPlace(double place) {
  place_ = std::clamp(place, 0.0, 1.0);
  const double distance = place_ * length_;
  if (vertical_)
    knob_->setPosition(track_->x(), track_->y() - distance);
  else
    knob_->setPosition(track_->x() + distance, track_->y());

  // The level is at least half as wide as the knob, which hides it at the start of the track.
  child("level").setWidth(std::max(distance, knob_->width() / 2));
  dispatch(event::change);
}

// Starts dragging the knob. If the press is elsewhere on the track, moves the knob there first.
void Slider::onPress(const MouseEvent& event) {
  const bool onKnob = knob_->hit(event.stage);
  const bool onText = child("nameTxt").hit(event.stage) || valueTxt_->hit(event.stage);
  if (onText && !onKnob) return;

  if (onKnob) {
    grip_ = pointer(event) - place_ * length_;
  } else {
    grip_ = 0;
    onMove(event);
  }
  Droskans::STAGE()->on(event::move, this, &Slider::onMove);
  Droskans::STAGE()->once(event::release, this, &Slider::onRelease);
}

void Slider::onMove(const MouseEvent& event) { setPlace((pointer(event) - grip_) / length_); }

void Slider::onRelease() { Droskans::STAGE()->off(event::move, this, &Slider::onMove); }
