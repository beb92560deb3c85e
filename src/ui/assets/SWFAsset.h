#pragma once

#include "ui/assets/Asset.h"
#include "ui/assets/IAnimationControl.h"

class Clip;
class ClipFile;
class Timer;

// An animated clip. Each label in the clip marks the start of an animation that can be played by
// name. Requests to play an animation are ignored while another one is playing.
class SWFAsset : public Asset, public IAnimationControl {
 public:
  explicit SWFAsset(const Ref<ClipFile>& file);

  // These three functions ignore the case of `label`.
  void playAnimation(std::string_view label, const AnimationOptions& options = {}) override;
  bool hasAnimation(std::string_view label) const override;
  double getAnimationSeconds(std::string_view label) const override;

  void playAnimationFPS(std::string_view label, double fps, bool loop = false) override;
  void stopAnimation() override;
  void forceStopAnimation() override;  // also shows the first frame
  double getAnimationLength(std::string_view label) const override;
  void goToEndOfAnimation(std::string_view label);

  Clip* clip() const;                                  // null if there is nothing to play
  const std::string& label() const { return label_; }  // current animation, or empty
  std::string getCurrentLabel() const;                 // label at the current frame

 protected:
  void created() override;
  Ref<DisplayObject> createObject() override;

 private:
  enum class Pace { own, factor, fixed };
  struct Span {
    int first = 0, last = 0;  // frames, which are counted from 1
    bool exists() const { return first > 0; }
  };

  Span span(std::string_view label) const;  // range from this label to the next
  void start(const std::string& label, const Span& span, bool loop, Pace pace);
  void stepWithEachFrame();
  void stepWithTimer(double speed);
  void step();
  void advanceByTime();
  void stepTimer();
  double elapsed();
  bool atEnd() const;
  void end();
  void repeat();

  bool playing_ = false, loop_ = true;
  Pace pace_ = Pace::own;
  std::string label_, endLabel_;
  Span span_;
  Ref<Timer> timer_;
  double clock_ = 0;                     // time of the last step
  double speed_ = 1, position_ = 0;      // position in frames, used with Pace::factor
  double frameTime_ = 0, leftOver_ = 0;  // times in milliseconds, used with Pace::fixed
};
