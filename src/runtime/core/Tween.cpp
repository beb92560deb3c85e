#include "runtime/core/Tween.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "runtime/core/Errors.h"
#include "runtime/core/Loop.h"

namespace ease {

// how far the "back" functions go beyond the start or end
static constexpr double OVERSHOOT = 1.70158;

double linear(double t) { return t; }
double quintOut(double t) { return 1 - std::pow(1 - t, 5); }
double backIn(double t) { return t * t * ((OVERSHOOT + 1) * t - OVERSHOOT); }
double backOut(double t) { return 1 - backIn(1 - t); }

double backInOut(double t) {
  // Each half covers only half the distance, so it needs more to go equally far beyond its end.
  constexpr double s = OVERSHOOT * 1.525;
  const auto half = [](double u) { return u * u * ((s + 1) * u - s) / 2; };
  return t < 0.5 ? half(2 * t) : 1 - half(2 - 2 * t);
}

}  // namespace ease

namespace {

struct Running {
  Bond owner;
  double start;     // time at which the delay ends, in milliseconds
  double duration;  // milliseconds
  std::function<void()> begin;
  std::function<void(double)> apply;
  TweenOptions options;
  bool begun = false;
  bool ended = false;

  bool active() const { return !ended && owner.alive(); }

  void advance(double now) {
    if (now < start) return;
    if (!begun) {
      begun = true;
      if (begin) guarded(begin);
    }

    const double elapsed = duration > 0 ? (now - start) / duration : 1;  // 1 at the end
    const double progress = options.reverse ? thereAndBack(elapsed) : elapsed;
    guarded([&] { apply(progress >= 1 ? 1 : options.ease(progress)); });

    const bool finished = elapsed >= 1 && !options.reverse;
    if (!finished || !active()) return;  // `apply` may have stopped the tween
    ended = true;
    if (options.done) guarded(options.done);
  }

  // Converts 0 … 1 … 2 … 3 to 0 … 1 … 0 … 1.
  static double thereAndBack(double elapsed) {
    const double round = std::fmod(elapsed, 2);
    return round > 1 ? 2 - round : round;
  }
};

void advanceAll();

struct RunningTweens {
  RunningTweens() { Loop::phases().on(event::tweens, nullptr, advanceAll); }

  std::vector<std::shared_ptr<Running>> list;
};

std::vector<std::shared_ptr<Running>>& tweens() {
  static auto* const running = new RunningTweens;
  return running->list;
}

void advanceAll() {
  const auto current = tweens();  // a copy, because tweens can start others
  for (const auto& tween : current) {
    if (tween->active()) tween->advance(Loop::now());
  }
  std::erase_if(tweens(), [](const auto& tween) { return !tween->active(); });
}

}  // namespace

void Tween::run(const Object* owner, double seconds, std::function<void()> begin,
                std::function<void(double)> apply, TweenOptions options) {
  const double start = Loop::now() + options.delay * 1000;
  tweens().push_back(std::make_shared<Running>(Running{.owner = Bond(owner),
                                                       .start = start,
                                                       .duration = seconds * 1000,
                                                       .begin = std::move(begin),
                                                       .apply = std::move(apply),
                                                       .options = std::move(options)}));
}

void Tween::value(const Object* owner, double from, double to, double seconds,
                  std::function<void(double)> apply, TweenOptions options) {
  const auto applyValue = [=, apply = std::move(apply)](double t) {
    apply(from + (to - from) * t);
  };
  run(owner, seconds, nullptr, applyValue, std::move(options));
}

void Tween::stop(const Object* owner) {
  const auto current = tweens();  // a copy, because `stopped` can start other tweens
  for (const auto& tween : current) {
    if (tween->ended || !tween->owner.belongsTo(owner)) continue;
    tween->ended = true;
    if (tween->options.stopped) guarded(tween->options.stopped);
  }
}

bool Tween::running(const Object* owner) {
  return std::ranges::any_of(
      tweens(), [&](const auto& tween) { return !tween->ended && tween->owner.belongsTo(owner); });
}
