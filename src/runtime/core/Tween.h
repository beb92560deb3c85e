#pragma once

#include <functional>

#include "runtime/core/Object.h"

// Easing curves: from 0 to 1 over a time from 0 to 1.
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
  bool reverse = false;  // runs back and forth until it is stopped
  std::function<void()> done = {};
  std::function<void()> stopped = {};  // in place of `done`, when it is stopped before its end
};

// Changes values over time. Several tweens may run for one owner; they end with it.
class Tween {
 public:
  // `begin` runs when the delay has passed: the moment to read where the change starts from.
  // `apply` gets the eased progress, at last exactly 1.
  static void run(const Object* owner, double seconds, std::function<void()> begin,
                  std::function<void(double)> apply, TweenOptions options = {});
  static void value(const Object* owner, double from, double to, double seconds,
                    std::function<void(double)> apply, TweenOptions options = {});
  static void stop(const Object* owner);
  static bool running(const Object* owner);
};
