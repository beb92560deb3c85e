/*
 * Builds a victory banner from art and, if asked, animates its appearance. The constructor sets
 * the texts and hides the star clip that doesn't apply; slideIn() then pops in the other clip, and
 * half a second later one timer starts the stars and dispatches `complete`. A banner that isn't
 * animated skips slideIn() and dispatches nothing, so its owner must not wait for the event.
 */
#include "ui/battle/victory/VictoryTween.h"

#include "model/audio/AudioManager.h"
#include "runtime/art/Art.h"
#include "runtime/core/Loop.h"
#include "runtime/display/Motion.h"
#include "runtime/display/TextField.h"
#include "ui/utility/Effects.h"
#include "utility/Format.h"

namespace {

// In the order of winning: showStars() takes the first entries, so two stars show the left and
// middle ones.
constexpr struct {
  const char* name;
  const char* sound;  // played if this is the last star won
  double scale;
} STARS[] = {{"star_left", SoundRef::VICTORY_1_STAR, 1},
             {"star_middle", SoundRef::VICTORY_2_STAR, 1.5},
             {"star_right", SoundRef::VICTORY_3_STAR, 1}};

struct PopIn {
  double seconds, scale = 1, delay = 0;
};

// Lets an object appear by shrinking from twice its normal size.
void popIn(DisplayObject& object, const PopIn& look) {
  object.setVisible(true);
  // Hidden at once, because a delay would otherwise leave the object visible at double size until
  // the animation starts.
  object.setAlpha(0);
  object.setScale(2);
  animate(&object, look.seconds, {.scaleX = look.scale, .scaleY = look.scale, .alpha = 1},
          {.delay = look.delay, .ease = ease::backInOut});
}

}  // namespace

VictoryTween::VictoryTween(const VictoryBanner& banner) {
  Art::fill(*this, "VictoryTween");
  child(banner.hasStars ? "noStarMC" : "starMC").setVisible(false);
  const std::string points = "+" + Util::numberFormat(banner.points) + " Points";
  child<TextField>("pointsTxt").setText(banner.points > 0 ? points : "");
  if (banner.animated) slideIn(banner);
}

void VictoryTween::slideIn(const VictoryBanner& banner) {
  popIn(child(banner.hasStars ? "starMC" : "noStarMC"), {.seconds = 0.75});
  Util::fadeIn(&child("pointsTxt"), 1, 1.25);

  // The stars and the pets appear while the banner is still shrinking into place.
  const int stars = banner.hasStars ? std::min<int>(banner.stars, std::size(STARS)) : 0;
  Loop::later(0.5, this, [this, stars] {
    // showStars() reads STARS[stars - 1], so it needs at least one star. `complete` follows even
    // with none.
    if (stars > 0) showStars(stars);
    dispatch(event::complete);
  });
}

void VictoryTween::showStars(int stars) {
  for (int i = 0; i < stars; ++i) {
    const auto& star = STARS[i];
    // The starts are 0.4 seconds apart: 0.2, 0.6 and 1.0 for three stars.
    popIn(child(star.name), {.seconds = 0.25, .scale = star.scale, .delay = 0.2 + 0.4 * i});
  }
  Loop::later(0.07 + 0.04 * stars, this,
              [stars] { AudioManager::playSound(STARS[stars - 1].sound); });
}
