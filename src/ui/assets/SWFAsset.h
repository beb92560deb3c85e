#pragma once

#include "ui/assets/Asset.h"
#include "ui/assets/IAnimationControl.h"

class Clip;
class ClipFile;
class Timer;

// Shows an animation clip and plays the parts of it that begin at its labels. Until one is asked
// for, the whole clip plays over and over. While one plays, no other starts: stop it first.
class SWFAsset : public Asset, public IAnimationControl {
 public:
  explicit SWFAsset(const Ref<ClipFile>& file);

  // The labels of clips are in small letters. These three take a label in any letters.
  void playAnimation(std::string_view label, const AnimationOptions& options = {}) override;
  bool hasAnimation(std::string_view label) const override;
  double getAnimationSeconds(std::string_view label) const override;

  void playAnimationFPS(std::string_view label, double fps, bool loop = false) override;
  void stopAnimation() override;
  void forceStopAnimation() override;  // and shows the first frame
  double getAnimationLength(std::string_view label) const override;
  void goToEndOfAnimation(std::string_view label);

  Clip* clip() const;                                  // none when there is nothing to play
  const std::string& label() const { return label_; }  // what plays; empty when idle
  std::string getCurrentLabel() const;                 // where the clip stands

 protected:
  void created() override;
  Ref<DisplayObject> createObject() override;

 private:
  enum class Pace { own, factor, fixed };
  struct Span {
    int first = 0, last = 0;
  };

  Span span(std::string_view label) const;  // up to the next label
  void start(const std::string& label, const Span& span, bool loop, Pace pace);
  void step();
  void stepTimer();
  double passed();
  bool atEnd() const;
  void end();

  bool playing_ = false, loop_ = true;
  Pace pace_ = Pace::own;
  std::string label_, endLabel_;
  Span span_;
  Ref<Timer> timer_;
  double clock_ = 0;                     // at the last step
  double speed_ = 1, position_ = 0;      // for Pace::factor: frames with their fractions
  double frameTime_ = 0, leftOver_ = 0;  // for Pace::fixed: milliseconds
};
