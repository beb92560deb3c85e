#include "tools/FrameWatch.h"

#include <GLES2/gl2.h>
#include <chrono>
#include <cmath>
#include <utility>

#include "runtime/core/Aside.h"
#include "runtime/core/Loop.h"
#include "runtime/display/Window.h"
#include "runtime/render/Painter.h"

namespace {

// The milliseconds that it took to draw a frame.
struct DrawingTime {
  double total;
  double onThread;  // the part in which the game's thread was busy
};

DrawingTime drawFrame() {
  const double threadTimeBefore = threadMilliseconds();
  const auto start = std::chrono::steady_clock::now();
  Window::current()->refresh();
  const double onThread = threadMilliseconds() - threadTimeBefore;

  glFinish();  // waits until the frame has been drawn
  const std::chrono::duration<double, std::milli> total = std::chrono::steady_clock::now() - start;
  return {.total = total.count(), .onThread = onThread};
}

std::string rounded(double milliseconds) { return std::to_string(std::lround(milliseconds)); }

}  // namespace

FrameWatch::FrameWatch(double limit) : limit_(limit), began_(Aside::gameMilliseconds()) {
  Painter::shared().setFrameBudget(Painter::PLAYER_FRAME_BUDGET);
  Loop::phases().on(event::render, this, &FrameWatch::draw);
}

// Notes a slow frame as WORK+OWN/DRAWING, such as "12+3/20": the game worked for 12 ms, and drawing
// took 20 ms, of which the game's thread was busy for 3 ms.
void FrameWatch::draw() {
  const double worked = Aside::gameMilliseconds() - began_;
  const DrawingTime drawing = drawFrame();
  if (worked + drawing.total > limit_)
    slow_ += " " + rounded(worked) + "+" + rounded(drawing.onThread) + "/" + rounded(drawing.total);
  began_ = Aside::gameMilliseconds();  // of the next frame
}

std::string FrameWatch::takeSlowFrames() {
  began_ = Aside::gameMilliseconds();
  return std::exchange(slow_, {});
}
