#include "runtime/core/Tween.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "runtime/core/Errors.h"
#include "runtime/core/Loop.h"

namespace ease {
namespace {
constexpr double overshoot = 1.70158;
}
double linear(double t) { return t; }
double quintOut(double t) { return 1 - std::pow(1 - t, 5); }
double backIn(double t) { return t * t * ((overshoot + 1) * t - overshoot); }
double backOut(double t) { return 1 - backIn(1 - t); }
double backInOut(double t) {
  constexpr double s = overshoot * 1.525;
  const auto half = [](double u) { return u * u * ((s + 1) * u - s) / 2; };
  return t < 0.5 ? half(2 * t) : 1 - half(2 - 2 * t);
}
}  // namespace ease

namespace {

struct Running {
  Bond owner;
  double start;  // time at which the delay ends, in milliseconds
  double duration;
  std::function<void()> begin;
  std::function<void(double)> apply;
  TweenOptions options;
  bool begun = false;
  bool ended = false;

  void advance(double now) {
    if (now < start) return;
    if (!begun) {
      begun = true;
      if (begin) guarded(begin);
    }
    double progress = duration > 0 ? (now - start) / duration : 1;
    const bool last = progress >= 1 && !options.reverse;
    if (options.reverse) {
      progress = std::fmod(progress, 2);
      progress = progress > 1 ? 2 - progress : progress;
    }
    guarded([&] { apply(progress >= 1 ? 1 : options.ease(progress)); });
    if (!last || ended || !owner.alive()) return;
    ended = true;
    if (options.done) guarded(options.done);
  }
};

std::vector<std::shared_ptr<Running>>& tweens() {
  static auto* list = new std::vector<std::shared_ptr<Running>>;
  return *list;
}

void advanceAll() {
  const auto current = tweens();
  for (const auto& tween : current) {
    if (!tween->ended && tween->owner.alive()) tween->advance(Loop::now());
  }
  std::erase_if(tweens(), [](const auto& tween) { return tween->ended || !tween->owner.alive(); });
}

}  // namespace

void Tween::run(const Object* owner, double seconds, std::function<void()> begin,
                std::function<void(double)> apply, TweenOptions options) {
  static const bool listening = [] {
    Loop::phases().on(event::tweens, nullptr, [] { advanceAll(); });
    return true;
  }();
  static_cast<void>(listening);
  tweens().push_back(std::make_shared<Running>(
      Running{Bond(owner), Loop::now() + options.delay * 1000, seconds * 1000, std::move(begin),
              std::move(apply), std::move(options)}));
}

void Tween::value(const Object* owner, double from, double to, double seconds,
                  std::function<void(double)> apply, TweenOptions options) {
  run(
      owner, seconds, {},
      [=, apply = std::move(apply)](double t) { apply(from + (to - from) * t); },
      std::move(options));
}

void Tween::stop(const Object* owner) {
  const auto current = tweens();
  for (const auto& tween : current) {
    if (tween->ended || !tween->owner.belongsTo(owner)) continue;
    tween->ended = true;
    if (tween->options.stopped) guarded(tween->options.stopped);
  }
}

bool Tween::running(const Object* owner) {
  return std::any_of(tweens().begin(), tweens().end(), [&](const auto& tween) {
    return !tween->ended && tween->owner.belongsTo(owner);
  });
}
