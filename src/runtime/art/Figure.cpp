#include "runtime/art/Figure.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <stdexcept>

#include "runtime/core/Loop.h"
#include "runtime/render/Painter.h"

const Skeleton::Animation* Skeleton::find(std::string_view animation) const {
  const auto found = std::ranges::find(animations, animation, &Animation::name);
  return found == animations.end() ? nullptr : &*found;
}

void Skeleton::Animation::pose(Pose& pose, double time) const {
  for (const Channel& channel : channels) {
    const auto after = std::ranges::upper_bound(channel.keys, time, {}, &Key::time);
    const Key& from = after == channel.keys.begin() ? *after : *(after - 1);
    double& value = pose[channel.value];
    value = from.value;
    if (after == channel.keys.begin() || after == channel.keys.end() ||
        from.move == Timeline::Move::jump)
      continue;
    double t = (time - from.time) / (after->time - from.time);
    if (from.move == Timeline::Move::eased) t *= t * (3 - 2 * t);
    value += (after->value - from.value) * t;
  }
}

Figure::Model::Model(FigurePackage package) : skeleton(std::move(package.skeleton)) {
  for (RawPicture& page : package.pages) pages.push_back(make<Pixels>(std::move(page)));
}

Figure::Figure(Ref<Model> model) : model_(std::move(model)), clock_(Loop::now()) {
  Loop::phases().on(event::clips, this, &Figure::advance);
}

std::optional<double> Figure::duration(std::string_view animation) const {
  const Skeleton::Animation* found = skeleton().find(animation);
  return found ? std::optional(found->duration) : std::nullopt;
}

bool Figure::play(std::string_view animation, bool loop, std::string_view next) {
  const Skeleton::Animation* first = skeleton().find(animation);
  const Skeleton::Animation* second = next.empty() ? nullptr : skeleton().find(next);
  if (!first || (!next.empty() && !second)) return false;
  next_ = loop ? nullptr : second;
  begin({first, loop});
  return true;
}

void Figure::begin(const Play& play) {
  before_ = now_;
  now_ = play;
  const auto blend = std::ranges::find_if(blends_, [&](const Blend& blend) {
    return blend.from == before_.animation && blend.to == now_.animation;
  });
  blendTime_ = blend == blends_.end() ? 0 : blend->seconds;
  blended_ = 0;
  changed();
}

void Figure::seek(double share) {
  if (now_.animation) now_.time = share * now_.animation->duration;
}

void Figure::setBlend(std::string_view from, std::string_view to, double seconds) {
  const Skeleton::Animation *first = skeleton().find(from), *second = skeleton().find(to);
  if (!first || !second)
    throw std::runtime_error("the figure has no animation " + std::string(first ? to : from));
  blends_.push_back({first, second, seconds});
}

void Figure::stop() {
  now_ = {};
  next_ = nullptr;
  blendTime_ = 0;
  changed();
}

bool Figure::Play::advance(double seconds) {
  const double before = time;
  time += seconds * speed;
  if (time < animation->duration) return false;
  time = loop ? std::fmod(time, animation->duration) : animation->duration;
  return loop || before < animation->duration;
}

void Figure::advance() {
  const double seconds = (Loop::now() - std::exchange(clock_, Loop::now())) / 1000;
  if (frozen_ || !now_.animation) return;
  blended_ += seconds;
  if (blended_ < blendTime_) before_.advance(seconds);
  const bool ended = now_.advance(seconds);
  if (ended && next_) begin({std::exchange(next_, nullptr), true});
  changed();
  if (ended) dispatch(event::complete);
}

std::vector<Figure::Placed> Figure::bones() const {
  Skeleton::Pose pose = skeleton().rest;
  if (now_.animation) now_.animation->pose(pose, now_.time);
  if (blended_ < blendTime_) {
    Skeleton::Pose before = skeleton().rest;
    before_.animation->pose(before, before_.time);
    const double share = blended_ / blendTime_;
    for (std::size_t i = 0; i < pose.size(); ++i)
      pose[i] = before[i] + (pose[i] - before[i]) * share;
  }
  std::vector<Placed> bones;
  bones.reserve(skeleton().parents.size());
  for (const int parent : skeleton().parents) {
    const double* value = &pose[bones.size() * Skeleton::valuesPerBone];
    const double angle = value[Skeleton::rotation] * std::numbers::pi / 180;
    const double sine = std::sin(angle), cosine = std::cos(angle);
    const double sx = value[Skeleton::scaleX], sy = value[Skeleton::scaleY];
    Placed bone{
        {sx * cosine, sx * sine, -sy * sine, sy * cosine, value[Skeleton::x], value[Skeleton::y]},
        sx && sy ? value[Skeleton::alpha] : 0};
    if (parent >= 0) {
      bone.matrix = bone.matrix.then(bones[parent].matrix);
      bone.alpha *= bones[parent].alpha;
    }
    bones.push_back(bone);
  }
  return bones;
}

void Figure::draw(Painter& painter) const {
  const std::vector<Placed> bones = this->bones();
  for (const Skeleton::Slot& slot : skeleton().slots) {
    const Placed& bone = bones[slot.bone];
    if (bone.alpha <= 0) continue;
    painter.push(bone.matrix, {}, bone.alpha);
    painter.picture(*model_->pages[slot.page], slot.part, slot.box);
    painter.pop();
  }
}

bool Figure::covers(Point local) const {
  const std::vector<Placed> bones = this->bones();
  return std::ranges::any_of(skeleton().slots, [&](const Skeleton::Slot& slot) {
    const Point at = bones[slot.bone].matrix.inverse().apply(local);
    if (bones[slot.bone].alpha <= 0 || !slot.box.contains(at)) return false;
    const Pixels& page = *model_->pages[slot.page];
    const Rect& part = slot.part;
    const int x = int(part.x + (at.x - slot.box.x) / slot.box.width * part.width);
    const int y = int(part.y + (at.y - slot.box.y) / slot.box.height * part.height);
    return page.at(std::min(x, page.width() - 1), std::min(y, page.height() - 1)) >> 24 > 127;
  });
}
