#pragma once

#include <string>

#include "runtime/display/Sprite.h"
#include "runtime/display/TextField.h"

// A knob on a track that stands for a number. Raises `change` whenever the player moves it.
class Slider : public Sprite {
 public:
  // Flipped, the track runs from the high value to the low one. On the axis "y" it runs upwards.
  Slider(double low = 0, double high = 1, const std::string& name = "", double start = 0,
         bool flip = false, const std::string& axis = "x");

  double currentValue() const;  // to hundredths
  // The value stays as far as it can, also while the player holds the knob.
  void setHigh(double high);
  // Where the knob stands between the low value's end and the high one's.
  double percent() const { return flip_ ? 1 - place_ : place_; }
  // The text at the knob: the user writes the value there in its own way.
  void setValueText(const std::string& text = "");

  // A disabled one looks the same. A drag that is under way goes on to its end.
  void enable() { mouseEnabled = true; }
  void disable() { mouseEnabled = false; }

 private:
  // The track is thin, but pressed as high as the knob.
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
  double length_;     // of the track
  double place_ = 0;  // of the knob on the track, from 0 to 1
  double grip_ = 0;   // how far from the knob's middle the pointer holds it
};
