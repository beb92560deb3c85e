#include "runtime/display/Clip.h"

#include <algorithm>

#include "runtime/core/Loop.h"

static constexpr Name frameReached{"frameReached"};  // see Clip::onFrame()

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

void Clip::stopAll() {
  const auto stopBelow = [](const auto& self, Sprite& sprite) -> void {
    if (auto* clip = dynamic_cast<Clip*>(&sprite)) clip->stop();
    for (int i = 0; i < sprite.count(); ++i) {
      if (auto* child = dynamic_cast<Sprite*>(sprite.at(i))) self(self, *child);
    }
  };
  stopBelow(stopBelow, *this);
}

void Clip::advance() {
  if (playing_ && frames() > 1) show(frame_ < frames() ? frame_ + 1 : 1);
}

void Clip::show(int frame) {
  frame_ = std::clamp(frame, 1, frames());
  if (timeline_) {
    for (const Timeline::Track& track : timeline_->tracks) {
      DisplayObject* child = find(track.child);
      if (!child || track.keys.empty()) continue;
      const auto after = std::find_if(track.keys.begin(), track.keys.end(),
                                      [&](const auto& key) { return key.frame > frame_; });
      const Timeline::Key& from = after == track.keys.begin() ? *after : *(after - 1);
      const bool moves = from.move != Timeline::Move::jump && after != track.keys.begin() &&
                         after != track.keys.end();
      const Timeline::Key& to = moves ? *after : from;
      double t = moves ? (frame_ - from.frame) / (to.frame - from.frame) : 0;
      if (from.move == Timeline::Move::eased) t *= t * (3 - 2 * t);
      const auto between = [t](double a, double b) { return a + (b - a) * t; };
      child->setPosition(between(from.x, to.x), between(from.y, to.y));
      child->setScaleX(between(from.scaleX, to.scaleX));
      child->setScaleY(between(from.scaleY, to.scaleY));
      child->setRotation(between(from.rotation, to.rotation));
      child->setAlpha(between(from.alpha, to.alpha));
      child->setVisible(from.visible);
    }
  }
  dispatch(Name(frameReached, frame_));
}
