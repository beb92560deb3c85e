#pragma once

#include <functional>

#include "runtime/core/Object.h"

// Easing functions. They convert the elapsed time (0 to 1) into progress (0 to 1).
namespace ease {
double linear(double t);
double quintOut(double t);
double backIn(double t);
double backOut(double t);
double backInOut(double t);
}  // namespace ease

struct TweenOptions {
  double delay = 0;  // seconds
  double (*ease)(double) = ease::quintOut;
  bool reverse = false;  // whether the tween runs back and forth until it is stopped
  std::function<void()> done = {};
  std::function<void()> stopped = {};  // called instead of `done` if the tween is stopped early
};

// Changes values over time. An owner can have several tweens, which end when the owner is
// destroyed.
class Tween {
 public:
  // Calls `begin` after the delay, to read the initial values. Then calls `apply` in every frame
  // with the eased progress, which is exactly 1 at the end.
  static void run(const Object* owner, double seconds, std::function<void()> begin,
                  std::function<void(double)> apply, TweenOptions options = {});
  static void value(const Object* owner, double from, double to, double seconds,
                    std::function<void(double)> apply, TweenOptions options = {});
  static void stop(const Object* owner);
  static bool running(const Object* owner);
};
