#include "runtime/display/Clip.h"

#include <algorithm>

#include "runtime/core/Loop.h"

namespace {

constexpr Name frameReached{"frameReached"};  // see Clip::onFrame()

void stopBelow(Sprite& sprite) {
  if (auto* clip = dynamic_cast<Clip*>(&sprite)) clip->stop();
  for (int i = 0; i < sprite.count(); ++i) {
    if (auto* child = dynamic_cast<Sprite*>(sprite.at(i))) stopBelow(*child);
  }
}

// Returns how far a child has moved from one key to the next, from 0 to 1.
double progressBetween(const Timeline::Key& from, const Timeline::Key& to, double frame) {
  if (from.move == Timeline::Move::jump) return 0;
  const double time = (frame - from.frame) / (to.frame - from.frame);
  if (from.move == Timeline::Move::steady) return time;
  return time * (time * (3 - 2 * time));  // slow at both ends
}

// Places a child as its keys say for this frame. It must have at least one key.
void place(DisplayObject& child, const std::vector<Timeline::Key>& keys, int frame) {
  const auto next =
      std::find_if(keys.begin(), keys.end(), [&](const auto& key) { return key.frame > frame; });
  // Before the first key and after the last one, the child stays where that key puts it.
  const bool isBeforeFirst = next == keys.begin(), isAfterLast = next == keys.end();
  const Timeline::Key& from = isBeforeFirst ? *next : *(next - 1);
  const Timeline::Key& to = isAfterLast ? from : *next;
  const bool moves = !isBeforeFirst && !isAfterLast;
  const double progress = moves ? progressBetween(from, to, frame) : 0;

  const auto between = [&](double a, double b) { return a + (b - a) * progress; };
  child.setPosition(between(from.x, to.x), between(from.y, to.y));
  child.setScaleX(between(from.scaleX, to.scaleX));
  child.setScaleY(between(from.scaleY, to.scaleY));
  child.setRotation(between(from.rotation, to.rotation));
  child.setAlpha(between(from.alpha, to.alpha));
  child.setVisible(from.visible);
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
  if (frame) goStop(frame);
  return frame != 0;
}

void Clip::onFrame(int frame, const Object* owner, std::function<void()> call) {
  on(Name(frameReached, frame), owner, std::move(call));
}

void Clip::stopAll() { stopBelow(*this); }

void Clip::advance() {
  if (!playing_ || frames() < 2) return;
  const bool atEnd = frame_ >= frames();
  show(atEnd ? 1 : frame_ + 1);
}

void Clip::show(int frame) {
  frame_ = std::clamp(frame, 1, frames());
  if (timeline_) {
    for (const Timeline::Track& track : timeline_->tracks) {
      DisplayObject* child = find(track.child);
      if (child && !track.keys.empty()) place(*child, track.keys, frame_);
    }
  }
  dispatch(Name(frameReached, frame_));
}
