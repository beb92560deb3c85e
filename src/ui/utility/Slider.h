#pragma once

#include <string>

#include "runtime/display/Sprite.h"
#include "runtime/display/TextField.h"

// A slider for choosing a number. Dispatches `change` whenever its knob moves.
class Slider : public Sprite {
 public:
  // If `flip` is true, the values run from `high` to `low`. If `axis` is "y", the slider is
  // vertical and its first value is at the bottom.
  Slider(double low = 0, double high = 1, const std::string& name = "", double start = 0,
         bool flip = false, const std::string& axis = "x");

  double currentValue() const;  // rounded to two decimal places
  // Sets the upper limit. Keeps the current value if it is still in range, even during a drag.
  void setHigh(double high);
  // Returns the value as a fraction of the range, from 0 to 1.
  double percent() const { return flip_ ? 1 - place_ : place_; }
  // Sets the text beside the knob, such as the formatted value.
  void setValueText(const std::string& text = "");

  // Enables or disables input. A drag in progress continues.
  void enable() { mouseEnabled = true; }
  void disable() { mouseEnabled = false; }

 private:
  // Also accepts presses near the track, because the track is thin.
  bool covers(Point local) const override {
    return Sprite::covers(local) || track_->bounds(this).grown(10).contains(local);
  }
  double pointer(const MouseEvent& event) const;
  double placeOf(double value) const;
  void setPlace(double place);
  void onPress(const MouseEvent& event);
  void onMove(const MouseEvent& event);
  void onRelease();

  double low_, high_;
  bool flip_, vertical_;
  DisplayObject *track_, *knob_;
  TextField* valueTxt_;
  double length_;     // length of the track
  double place_ = 0;  // position of the knob on the track, from 0 to 1
  double grip_ = 0;   // distance from the knob's centre to the pointer
};
