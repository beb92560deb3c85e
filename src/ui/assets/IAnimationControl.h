#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <utility>

struct AnimationOptions {
  bool loop = true;
  double speed = 1;
  std::string endLabel = {};  // loops once an animation that plays once has ended
  bool randomFrame = false;   // starts somewhere in the middle
  // Runs when an animation that plays once has ended, at the latest when the next one starts.
  std::function<void()> onComplete = {};
};

// What clips and skeletal figures have in common: animations that are played by name. A name that
// the art lacks changes nothing.
class IAnimationControl {
 public:
  virtual ~IAnimationControl() = default;

  virtual void playAnimation(std::string_view label, const AnimationOptions& options = {}) = 0;
  virtual bool hasAnimation(std::string_view label) const = 0;
  virtual void playAnimationFPS(std::string_view label, double fps, bool loop = false) = 0;
  virtual void stopAnimation() = 0;
  virtual void forceStopAnimation() = 0;
  // In the art's own measure: frames of a clip, seconds of a figure.
  virtual double getAnimationLength(std::string_view label) const = 0;
  // In seconds at normal speed, whatever the art. Knows the words of skills too, such as "attack2".
  virtual double getAnimationSeconds(std::string_view label) const = 0;

 protected:
  // Takes the new animation's action in place of that of the one before, which now runs.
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
