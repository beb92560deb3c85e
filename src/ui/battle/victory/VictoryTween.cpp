#include "ui/battle/victory/VictoryTween.h"

#include "model/audio/AudioManager.h"
#include "runtime/art/Art.h"
#include "runtime/core/Loop.h"
#include "runtime/display/Motion.h"
#include "runtime/display/TextField.h"
#include "ui/utility/Effects.h"
#include "utility/Format.h"

namespace {

constexpr struct {
  const char *name, *sound;  // sound played if this is the last star won
  double scale;
} STARS[] = {{"star_left", SoundRef::VICTORY_1_STAR, 1},
             {"star_middle", SoundRef::VICTORY_2_STAR, 1.5},
             {"star_right", SoundRef::VICTORY_3_STAR, 1}};

void popIn(DisplayObject& object, double seconds, double scale, double delay = 0) {
  object.setVisible(true);
  object.setAlpha(0);
  object.setScale(2);
  animate(&object, seconds, {.scaleX = scale, .scaleY = scale, .alpha = 1},
          {.delay = delay, .ease = ease::backInOut});
}

}  // namespace

VictoryTween::VictoryTween(int points, int stars, bool hasStars, bool animated) {
  Art::fill(*this, "VictoryTween");
  child(hasStars ? "noStarMC" : "starMC").setVisible(false);
  auto& line = child<TextField>("pointsTxt");
  line.setText(points > 0 ? "+" + Util::numberFormat(points) + " Points" : "");
  if (!animated) return;

  popIn(child(hasStars ? "starMC" : "noStarMC"), 0.75, 1);
  Util::fadeIn(&line, 1, 1.25);
  Loop::later(0.5, this, [=, this] {
    if (hasStars && stars > 0) showStars(std::min<int>(stars, std::size(STARS)));
    dispatch(event::complete);
  });
}

void VictoryTween::showStars(int stars) {
  for (int i = 0; i < stars; ++i) popIn(child(STARS[i].name), 0.25, STARS[i].scale, 0.2 + 0.4 * i);
  Loop::later(0.07 + 0.04 * stars, this,
              [stars] { AudioManager::playSound(STARS[stars - 1].sound); });
}
