/*
 * Poses the children of a sprite from keyframes. The loop's clips phase calls advance(), which
 * moves a playing clip on by one frame. This and every jump to a frame end in show(), which limits
 * the frame to the timeline, places the child of each track between its surrounding keys and then
 * calls the functions registered for that frame.
 */
#include "runtime/display/Clip.h"

#include <algorithm>

#include "runtime/core/Loop.h"

namespace {

constexpr Name frameReached{"frameReached"};  // see Clip::onFrame()

// Also descends into sprites that aren't clips, because they may contain clips further down.
void stopBelow(Sprite& sprite) {
  if (auto* clip = dynamic_cast<Clip*>(&sprite)) clip->stop();
  for (int i = 0; i < sprite.count(); ++i) {
    if (auto* child = dynamic_cast<Sprite*>(sprite.at(i))) stopBelow(*child);
  }
}

// Returns how far a child has moved from one key to the next, from 0 to 1.
double progressBetween(const Timeline::Key& from, const Timeline::Key& to, double frame) {
  if (from.move == Timeline::Move::jump) return 0;
  // Never divides by 0, because keyAt() passes a key at or before the frame and one after it.
  // Between keys at 10 and 20, frame 15 gives 0.5.
  const double time = (frame - from.frame) / (to.frame - from.frame);
  if (from.move == Timeline::Move::steady) return time;
  // A time of 0.25 gives 0.15625, and 0.5 stays 0.5.
  return time * (time * (3 - 2 * time));  // slow at both ends
}

// Returns the properties that a child has at this frame on its way from one key to the next.
Timeline::Key between(const Timeline::Key& from, const Timeline::Key& to, double frame) {
  const double progress = progressBetween(from, to, frame);
  const auto mix = [progress](double a, double b) { return a + (b - a) * progress; };

  // Visibility isn't mixed, so it keeps the earlier key's value until the next key is reached.
  Timeline::Key key = from;
  key.x = mix(from.x, to.x);
  key.y = mix(from.y, to.y);
  key.scaleX = mix(from.scaleX, to.scaleX);
  key.scaleY = mix(from.scaleY, to.scaleY);
  key.rotation = mix(from.rotation, to.rotation);
  key.alpha = mix(from.alpha, to.alpha);
  return key;
}

// Returns the properties that a child has at this frame. It must have at least one key.
Timeline::Key keyAt(const std::vector<Timeline::Key>& keys, int frame) {
  const auto next =
      std::find_if(keys.begin(), keys.end(), [&](const auto& key) { return key.frame > frame; });
  // With keys at frames 5 and 10, frame 2 uses the first key and frame 12 the last.
  if (next == keys.begin()) return keys.front();
  if (next == keys.end()) return keys.back();

  const Timeline::Key& previous = *(next - 1);
  return between(previous, *next, frame);
}

void place(DisplayObject& child, const Timeline::Key& key) {
  child.setPosition(key.x, key.y);
  child.setScaleX(key.scaleX);
  child.setScaleY(key.scaleY);
  child.setRotation(key.rotation);
  child.setAlpha(key.alpha);
  child.setVisible(key.visible);
}

}  // namespace

Clip::Clip() { Loop::phases().on(event::clips, this, &Clip::advance); }

void Clip::setTimeline(std::shared_ptr<const Timeline> timeline) {
  timeline_ = std::move(timeline);
  show(1);
}

std::string Clip::label() const {
  std::string found;
  for (const Timeline::Label& label : labels()) {
    if (label.frame <= frame_) found = label.name;
  }
  return found;
}

const std::vector<Timeline::Label>& Clip::labels() const {
  static const std::vector<Timeline::Label> none;
  return timeline_ ? timeline_->labels : none;
}

int Clip::frameOf(std::string_view name) const {
  const auto found = std::find_if(labels().begin(), labels().end(),
                                  [&](const auto& label) { return label.name == name; });
  return found == labels().end() ? 0 : found->frame;
}

void Clip::play() { playing_ = true; }
void Clip::stop() { playing_ = false; }

void Clip::goPlay(int frame) {
  playing_ = true;
  show(frame);
}

void Clip::goStop(int frame) {
  playing_ = false;
  show(frame);
}

bool Clip::goStop(std::string_view label) {
  const int frame = frameOf(label);
  // 0 can stand for a missing label because frames are counted from 1.
  if (frame) goStop(frame);
  return frame != 0;
}

void Clip::onFrame(int frame, const Object* owner, std::function<void()> call) {
  // The frame number is part of the event's name, so show() only reaches the functions for its own
  // frame.
  on(Name(frameReached, frame), owner, std::move(call));
}

void Clip::stopAll() { stopBelow(*this); }

void Clip::advance() {
  if (!playing_ || frames() < 2) return;
  const bool atEnd = frame_ >= frames();
  show(atEnd ? 1 : frame_ + 1);
}

void Clip::show(int frame) {
  // The timeline needs at least 1 frame, because std::clamp requires that the lower limit doesn't
  // exceed the upper one.
  frame_ = std::clamp(frame, 1, frames());
  if (timeline_) {
    for (const Timeline::Track& track : timeline_->tracks) {
      DisplayObject* child = find(track.child);
      if (child && !track.keys.empty()) place(*child, keyAt(track.keys, frame_));
    }
  }
  // Comes last, so that the called functions find the children in place. It also happens if the
  // clip was already at this frame.
  dispatch(Name(frameReached, frame_));
}
