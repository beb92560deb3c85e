#include "ui/assets/SWFAsset.h"

#include <algorithm>

#include "model/pet/PetRef.h"
#include "runtime/core/Loop.h"
#include "runtime/core/Numbers.h"
#include "runtime/core/Text.h"
#include "ui/assets/AssetFiles.h"
#include "utility/Random.h"

SWFAsset::SWFAsset(const Ref<ClipFile>& file) : Asset(file) {}

// Completes after a moment even if the file is already loaded, so that the caller can add
// listeners.
void SWFAsset::created() {
  if (file_->loaded())
    Loop::later(0, this, [this] { complete(); });
  else
    Asset::created();
}

Ref<DisplayObject> SWFAsset::createObject() {
  return static_cast<const ClipFile&>(*file_).create();
}

Clip* SWFAsset::clip() const { return dynamic_cast<Clip*>(object()); }

std::string SWFAsset::getCurrentLabel() const { return clip() ? clip()->label() : ""; }

SWFAsset::Span SWFAsset::span(std::string_view label) const {
  if (!clip()) return {};
  const auto& labels = clip()->labels();
  const auto found = std::ranges::find(labels, label, &Timeline::Label::name);
  if (found == labels.end()) return {};
  const auto next = found + 1;
  const int last = next == labels.end() ? clip()->frames() : next->frame - 1;
  return {found->frame, last};
}

void SWFAsset::playAnimation(std::string_view label, const AnimationOptions& options) {
  const std::string name = lowerCase(label);
  const Span span = this->span(name);
  if (playing_ || !span.exists()) return;

  const int first = options.randomFrame ? Util::randomInt(span.first, span.last) : span.first;
  clip()->goStop(first);
  endLabel_ = options.endLabel;
  if (options.speed == 1) {
    start(name, span, options.loop, Pace::own);
    stepWithEachFrame();
    clip()->play();
  } else {
    start(name, span, options.loop, Pace::factor);
    stepWithTimer(options.speed);
  }
  animationBegun(options);
}

bool SWFAsset::hasAnimation(std::string_view label) const {
  return span(lowerCase(label)).exists();
}

void SWFAsset::playAnimationFPS(std::string_view label, double fps, bool loop) {
  const Span span = this->span(label);
  if (playing_ || !span.exists()) return;
  clip()->goStop(span.first);
  start(std::string(label), span, loop, Pace::fixed);
  frameTime_ = 1000 / (fps > 0 ? fps : 1);
  stepWithEachFrame();
}

void SWFAsset::start(const std::string& label, const Span& span, bool loop, Pace pace) {
  playing_ = true;
  label_ = label;
  span_ = span;
  loop_ = loop;
  pace_ = pace;
  clock_ = Loop::now();
}

void SWFAsset::stepWithEachFrame() { Loop::phases().on(event::frame, this, &SWFAsset::step); }

// Plays the current animation at a multiple of its normal speed.
void SWFAsset::stepWithTimer(double speed) {
  speed_ = speed;
  position_ = clip()->frame();
  constexpr double interval = 1000.0 / 30;  // milliseconds
  timer_ = Timer::every(interval, this, [this] { stepTimer(); });
}

void SWFAsset::stopAnimation() {
  if (!playing_) return;
  Loop::phases().off(event::frame, this, &SWFAsset::step);
  if (timer_) timer_->stop();
  timer_ = nullptr;
  playing_ = false;
  label_.clear();
  endLabel_.clear();
}

void SWFAsset::forceStopAnimation() {
  stopAnimation();
  if (clip()) clip()->goStop(1);
}

// Returns the time since the last call, in milliseconds.
double SWFAsset::elapsed() {
  const double before = clock_;
  clock_ = Loop::now();
  return clock_ - before;
}

bool SWFAsset::atEnd() const {
  const int frame = clip()->frame();
  return frame < span_.first || frame > span_.last || frame == clip()->frames();
}

// Called in each frame. A clip that plays at its own pace moves by itself, so only its end matters.
void SWFAsset::step() {
  if (pace_ == Pace::fixed) advanceByTime();
  if (atEnd()) end();
}

// Advances by as many whole frames as fit into the time since the last step. Keeps the rest of the
// time for the next step.
void SWFAsset::advanceByTime() {
  leftOver_ += elapsed();
  const int frames = toInt(leftOver_ / frameTime_);
  if (frames > 0) clip()->goStop(std::min(clip()->frame() + frames, clip()->frames()));

  const double rest = leftOver_ - frames * frameTime_;
  leftOver_ = std::max(0.0, rest);  // not negative after rounding
}

void SWFAsset::stepTimer() {
  // At 30 frames per second, this counts 30 ms as a frame instead of 33 ms. So an animation whose
  // speed isn't 1 plays a little faster than its speed says.
  position_ += speed_ * elapsed() / Loop::frameRate();
  const bool isAtLastFrame = clip()->frame() == clip()->frames();
  if (isAtLastFrame) return end();

  clip()->goStop(toInt(roundHalfUp(position_)));
  const int frame = clip()->frame();
  const bool isPlaying = frame >= span_.first && frame <= span_.last;
  if (!isPlaying) end();
}

// Called when the current animation has reached its end.
void SWFAsset::end() {
  if (loop_) return repeat();

  clip()->goStop(span_.last);
  const std::string next = endLabel_;
  stopAnimation();
  // At any other pace, animationBegun() calls the callback when the next animation starts.
  if (pace_ == Pace::own) animationEnded();
  if (!next.empty()) playAnimation(next);  // does nothing if the callback has started another one
}

void SWFAsset::repeat() {
  clip()->goStop(span_.first);
  if (pace_ == Pace::own) clip()->play();
  position_ = span_.first;
}

double SWFAsset::getAnimationLength(std::string_view label) const {
  const Span span = this->span(label);
  if (!span.exists()) return 0;
  // Don't count the clip's last frame, because the animation ends as soon as it is reached.
  const bool isLastAnimation = span.last == clip()->frames();
  return isLastAnimation ? span.last - span.first : span.last + 1 - span.first;
}

double SWFAsset::getAnimationSeconds(std::string_view label) const {
  const std::string movement = PetRef::animationLabelLookup(label);
  return getAnimationLength(lowerCase(movement.empty() ? label : movement)) / Loop::frameRate();
}

void SWFAsset::goToEndOfAnimation(std::string_view label) {
  const Span span = this->span(label);
  if (span.exists()) clip()->goStop(span.last);
}
