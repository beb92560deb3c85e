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

// Returns an animated value at this time. It doesn't change before the first key or after the last.
// There must be at least one key.
static double valueAt(const std::vector<Skeleton::Key>& keys, double time) {
  const auto next = std::ranges::upper_bound(keys, time, {}, &Skeleton::Key::time);
  if (next == keys.begin()) return next->value;
  const Skeleton::Key& previous = *(next - 1);
  if (next == keys.end() || previous.move == Timeline::Move::jump) return previous.value;

  double progress = (time - previous.time) / (next->time - previous.time);
  if (previous.move == Timeline::Move::eased) progress *= progress * (3 - 2 * progress);
  return previous.value + (next->value - previous.value) * progress;
}

void Skeleton::Animation::pose(Pose& pose, double time) const {
  for (const Channel& channel : channels) pose[channel.value] = valueAt(channel.keys, time);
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
  blendTime_ = transitionTime(before_.animation, now_.animation);
  blended_ = 0;
  changed();
}

// Returns the duration that setBlend() has set for these animations, or 0.
double Figure::transitionTime(const Skeleton::Animation* from,
                              const Skeleton::Animation* to) const {
  for (const Blend& blend : blends_) {
    if (blend.from == from && blend.to == to) return blend.seconds;
  }
  return 0;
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
  const double seconds = (Loop::now() - clock_) / 1000;
  clock_ = Loop::now();
  if (frozen_ || !now_.animation) return;

  // During a transition, the previous animation continues too.
  blended_ += seconds;
  if (blended_ < blendTime_) before_.advance(seconds);

  const bool hasEnded = now_.advance(seconds);
  if (hasEnded && next_) beginNext();
  changed();
  if (hasEnded) dispatch(event::complete);
}

// Begins the animation that play() has chosen to follow the current one.
void Figure::beginNext() {
  const Play next{.animation = next_, .loop = true};
  next_ = nullptr;
  begin(next);
}

// Returns the current pose, which is a mixture of two animations during a transition.
Skeleton::Pose Figure::pose() const {
  Skeleton::Pose current = skeleton().rest;
  if (now_.animation) now_.animation->pose(current, now_.time);
  const bool isInTransition = blended_ < blendTime_;
  if (!isInTransition) return current;

  // Transitions exist only between two animations, so there is a previous one.
  Skeleton::Pose previous = skeleton().rest;
  before_.animation->pose(previous, before_.time);
  const double share = blended_ / blendTime_;
  Skeleton::Pose mixed = previous;
  for (std::size_t i = 0; i < mixed.size(); ++i) mixed[i] += (current[i] - previous[i]) * share;
  return mixed;
}

// Returns the transformation from a bone to its parent. `values` are those of the bone in a pose.
static Matrix matrixOf(const double* values) {
  const double angle = values[Skeleton::rotation] * std::numbers::pi / 180;
  const double sine = std::sin(angle), cosine = std::cos(angle);
  const double scaleX = values[Skeleton::scaleX], scaleY = values[Skeleton::scaleY];
  return {scaleX * cosine, scaleX * sine,       -scaleY * sine,
          scaleY * cosine, values[Skeleton::x], values[Skeleton::y]};
}

// Returns the alpha of a bone. Nothing is visible of a bone without a size.
static double alphaOf(const double* values) {
  const bool hasSize = values[Skeleton::scaleX] != 0 && values[Skeleton::scaleY] != 0;
  return hasSize ? values[Skeleton::alpha] : 0;
}

// Returns the position and alpha of each bone in the figure's own coordinates.
std::vector<Figure::Placed> Figure::bones() const {
  const Skeleton::Pose pose = this->pose();
  const std::vector<int>& parents = skeleton().parents;
  std::vector<Placed> bones(parents.size());
  for (std::size_t i = 0; i < bones.size(); ++i) {
    const double* values = &pose[i * Skeleton::valuesPerBone];
    Placed& bone = bones[i];
    bone = {matrixOf(values), alphaOf(values)};

    const bool hasParent = parents[i] >= 0;
    if (!hasParent) continue;
    // The parent is already complete, because parents come before their children.
    const Placed& parent = bones[parents[i]];
    bone.matrix = bone.matrix.then(parent.matrix);
    bone.alpha *= parent.alpha;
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

// True if a part is opaque at this point of its box, in the coordinates of its bone.
static bool isOpaque(const Pixels& page, const Skeleton::Slot& slot, Point at) {
  const Rect &part = slot.part, &box = slot.box;
  const int x = int(part.x + (at.x - box.x) / box.width * part.width);
  const int y = int(part.y + (at.y - box.y) / box.height * part.height);
  // A point at the right or bottom edge of the box can lead just beyond the page.
  const std::uint32_t pixel =
      page.at(std::min(x, page.width() - 1), std::min(y, page.height() - 1));
  const std::uint32_t alpha = pixel >> 24;
  return alpha > 127;
}

bool Figure::covers(Point local) const {
  const std::vector<Placed> bones = this->bones();
  for (const Skeleton::Slot& slot : skeleton().slots) {
    const Placed& bone = bones[slot.bone];
    const Point at = bone.matrix.inverse().apply(local);
    const bool isVisible = bone.alpha > 0 && slot.box.contains(at);
    if (isVisible && isOpaque(*model_->pages[slot.page], slot, at)) return true;
  }
  return false;
}
