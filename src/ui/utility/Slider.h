#pragma once

#include <string>

#include "runtime/display/Sprite.h"
#include "runtime/display/TextField.h"

// A slider for choosing a number. Dispatches `change` whenever its knob moves.
class Slider : public Sprite {
 public:
  // If `flip` is true, the slider starts at `high` and ends at `low`. If `axis` is "y", it is
  // vertical and starts at the bottom.
  Slider(double low = 0, double high = 1, const std::string& name = "", double start = 0,
         bool flip = false, const std::string& axis = "x");

  double currentValue() const;  // rounded to hundredths
  // Sets the upper limit but keeps the current value if possible, even during a drag.
  void setHigh(double high);
  // Returns where the value lies between the lower limit (0) and the upper limit (1).
  double percent() const { return flip_ ? 1 - place_ : place_; }
  // Sets the text beside the knob. The caller formats the value.
  void setValueText(const std::string& text = "");

  // Disabling a slider doesn't change its look or interrupt a drag.
  void enable() { mouseEnabled = true; }
  void disable() { mouseEnabled = false; }

 private:
  // Also accepts presses near the track, because it is thin.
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
