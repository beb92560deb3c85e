/*
 * Plays the named animations of a skeletal figure and reports their durations. createObject()
 * builds the figure from the file's model, and playback and queries reach it through figure().
 * While that is null, playback requests do nothing and sizes are 0. A successful playAnimation()
 * leads to animationBegun(), and the figure's complete event to animationEnded().
 */
#include "ui/assets/SpineAsset.h"

#include "model/pet/PetRef.h"
#include "runtime/core/Errors.h"
#include "runtime/display/Events.h"
#include "ui/assets/AssetFiles.h"
#include "utility/Random.h"

namespace {

// Lets the figure return smoothly to its idle animation.
void blendIntoIdle(Figure& figure) {
  constexpr double seconds = 0.2;
  figure.setBlend(PetRef::ANIMATION_ATTACK, PetRef::ANIMATION_IDLE, seconds);
  // Only these two are looked up first, so a figure may lack them without being reported.
  for (const char* name : {PetRef::ANIMATION_ATTACK_TWO, PetRef::ANIMATION_HIT}) {
    if (figure.duration(name)) figure.setBlend(name, PetRef::ANIMATION_IDLE, seconds);
  }
}

}  // namespace

SpineAsset::SpineAsset(const Ref<FigureFile>& file) : Asset(file) {}

Figure* SpineAsset::figure() const { return static_cast<Figure*>(object()); }

Ref<DisplayObject> SpineAsset::createObject() {
  const Ref<Figure::Model>& model = static_cast<const FigureFile&>(*file_).model();
  if (!model) return nullptr;
  const auto figure = make<Figure>(model);
  // A figure that lacks one of the animations is reported, but can still be shown.
  guarded([&] { blendIntoIdle(*figure); });
  figure->on(event::complete, this, [this] { animationEnded(); });
  return figure;
}

void SpineAsset::playAnimation(std::string_view label, const AnimationOptions& options) {
  if (!figure() || !figure()->play(label, options.loop, options.endLabel)) return;
  if (options.randomFrame) figure()->seek(Util::randomNumber(0, 1));
  figure()->setSpeed(options.speed);
  animationBegun(options);
}

// An animation of length 0 counts too, because this tests only whether a duration exists.
bool SpineAsset::hasAnimation(std::string_view label) const {
  return figure() && figure()->duration(label);
}

void SpineAsset::stopAnimation() {
  if (figure()) figure()->stop();
}

void SpineAsset::forceStopAnimation() {
  if (figure()) figure()->freeze();
}

double SpineAsset::getAnimationLength(std::string_view label) const {
  return duration(PetRef::animationLabelLookup(label));
}

double SpineAsset::getAnimationSeconds(std::string_view label) const {
  // A label without a mapping is itself used as the animation name, unlike in
  // getAnimationLength(). The view passed on may point into this string, so it must stay a local
  // variable.
  const std::string movement = PetRef::animationLabelLookup(label);
  return duration(movement.empty() ? label : movement);
}

double SpineAsset::duration(std::string_view animation) const {
  constexpr double unknown = 0.5;
  return figure() ? figure()->duration(animation).value_or(unknown) : unknown;
}

// Negating only the horizontal scale mirrors the figure. At scale 0.5, a flipped box of 100 x 80
// is reported as -50 x 40.
void SpineAsset::setDisplayScale(const PetDisplayRef& display) {
  setScaleX(display.flipped() ? -display.scale() : display.scale());
  setScaleY(display.scale());
}

double SpineAsset::width() const { return figure() ? figure()->box().width * scaleX() : 0; }
double SpineAsset::height() const { return figure() ? figure()->box().height * scaleY() : 0; }
