#pragma once

#include "runtime/display/Sprite.h"

// A progress bar whose origin is its centre.
class ProgressBar : public Sprite {
 public:
  explicit ProgressBar(Color color, double width = 140, double height = 20);
  // Creates a progress bar that fills a placeholder.
  static ProgressBar& in(DisplayObject& placeholder, Color color, double progress);

  double progress() const { return progress_; }
  void setProgress(double progress);  // from 0 to 1
  // Sets the colours at the top and bottom of the fill.
  void setColors(Color light, Color dark);
  // Fills the bar with a picture instead of colours.
  void setPicture(const Ref<DisplayObject>& picture);

 private:
  void show();

  double width_, height_;
  double progress_ = 1;
  Color light_, dark_;
  Sprite& fill_;
  bool hasPicture_ = false;
};
