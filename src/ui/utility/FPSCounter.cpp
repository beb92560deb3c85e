/*
 * Measures the frame rate over intervals of at least a second and shows it above the loaded data
 * in KiB. Each frame event runs count(), which passes an average to show() once the interval is
 * over.
 */
#include "ui/utility/FPSCounter.h"

#include <cstdio>

#include "model/assets/ContentFile.h"
#include "runtime/core/Loop.h"

FPSCounter::FPSCounter()
    : rate_(add(make<TextField>())), memory_(add(make<TextField>())), since_(Loop::now()) {
  mouseEnabled = mouseChildren = false;
  for (TextField* field : {&rate_, &memory_}) {
    field->setFormat({.size = 16, .bold = true});
    field->setEffect(TextEffect::shadow());
    field->setAutoSize(TextField::AutoSize::left);
  }
  // Fills both fields first, because the layout below uses their heights.
  show(Loop::frameRate());
  memory_.setY(rate_.height() + 5);
  graphics().fill(0, 0.85);
  graphics().rect(0, 0, 85, memory_.y() + memory_.height() + 4);
  Loop::phases().on(event::frame, this, &FPSCounter::count);
}

void FPSCounter::count() {
  ++frames_;
  const double elapsed = Loop::now() - since_;
  if (elapsed < 1000) return;
  // Uses the real elapsed time: 60 frames in 1005 ms give 59.7.
  show(frames_ / elapsed * 1000);
  frames_ = 0;
  since_ = Loop::now();
}

void FPSCounter::show(double rate) {
  char text[32];
  std::snprintf(text, sizeof text, "%.1f FPS", rate);
  rate_.setText(text);
  memory_.setText(std::to_string(ContentFile::allBytesLoaded / 1024) + " KiB");
}
