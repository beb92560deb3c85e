#pragma once

#include "runtime/display/Sprite.h"

// A bar that is filled up to a part of its length. Its origin is its middle.
class ProgressBar : public Sprite {
 public:
  explicit ProgressBar(Color color, double width = 140, double height = 20);
  // One that fills a placeholder.
  static ProgressBar& in(DisplayObject& placeholder, Color color, double progress);

  double progress() const { return progress_; }
  void setProgress(double progress);  // from 0 to 1
  // The fill runs from the light colour down to the dark one.
  void setColors(Color light, Color dark);
  // A picture that the fill uncovers, in place of its colours.
  void setPicture(const Ref<DisplayObject>& picture);

 private:
  void show();

  double width_, height_;
  double progress_ = 1;
  Color light_, dark_;
  Sprite& fill_;
  bool hasPicture_ = false;
};
