#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <utility>

struct AnimationOptions {
  bool loop = true;
  double speed = 1;
  std::string endLabel = {};  // animation to repeat after this one
  bool randomFrame = false;
  // Called when the animation ends or is replaced. Not called for animations that loop.
  std::function<void()> onComplete = {};
};

// Interface for playing the animations of clips and skeletal figures. Unknown animations are
// ignored.
class IAnimationControl {
 public:
  virtual ~IAnimationControl() = default;

  virtual void playAnimation(std::string_view label, const AnimationOptions& options = {}) = 0;
  virtual bool hasAnimation(std::string_view label) const = 0;
  virtual void playAnimationFPS(std::string_view label, double fps, bool loop = false) = 0;
  virtual void stopAnimation() = 0;
  virtual void forceStopAnimation() = 0;
  // Returns the length in frames for a clip, or in seconds for a figure.
  virtual double getAnimationLength(std::string_view label) const = 0;
  // Returns the length in seconds at normal speed. Also accepts the labels that skills use, such as
  // "attack2".
  virtual double getAnimationSeconds(std::string_view label) const = 0;

 protected:
  // Stores the callback of a new animation, and calls the previous callback if it is still pending.
  void animationBegun(const AnimationOptions& options) {
    const auto before = std::exchange(onComplete_, options.loop ? nullptr : options.onComplete);
    if (before) before();
  }
  void animationEnded() {
    if (const auto call = std::exchange(onComplete_, nullptr)) call();
  }

 private:
  std::function<void()> onComplete_;
};
