/*
 * Builds three independent battle displays from art: a scrolling log, a wave counter and a banner
 * that hides itself. Callers push text into them, and only the banner runs on timers.
 */
#include "ui/battle/BattleNotices.h"

#include "model/character/Character.h"
#include "model/tutorial/TutorialRailManager.h"
#include "runtime/art/Art.h"
#include "runtime/display/Motion.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Layout.h"

BattleLog::BattleLog()
    : text_(ScrolledText::over(Art::fill(*this, "BattleLog").child<TextField>("logTxt"))) {
  standAtCenter();
  text_.clearLines();
  text_.maxLines = MAX_LINES + 1;  // the older lines and the latest one
  text_.autoscroll = true;
  // Lines can be added while the log is detached, so it jumps to the latest one whenever it is
  // shown again.
  on(event::toStage, this, [this] { text_.scrollToEnd(); });
  Util::onClick(child("closeBtn"), this, [this] { detach(); });
}

PlayerWaves::PlayerWaves(int maxWave) : maxWave_(maxWave) {
  Art::fill(*this, "PlayerWaves");
  setCurrWave(1);
}

void PlayerWaves::setCurrWave(int wave) {
  currWave_ = wave;
  // The second of three teams reads "2/3"; the wave isn't checked against the maximum.
  child<TextField>("waveNumberTxt").setText(std::to_string(wave) + "/" + std::to_string(maxWave_));
}

BattleNotification::BattleNotification() {
  Art::fill(*this, "BattleNotification");
  Util::disableInput(this);
  standAtCenter();
  setVisible(false);
}

void BattleNotification::show(const std::string& text, double fadeSeconds) {
  Util::setFittedText(child<TextField>("notifyTxt"), text);
  // Otherwise the fade of an earlier banner could hide this one too soon.
  Tween::stop(this);
  setVisible(true);

  // The banner shrinks into place, and fades out after a second.
  setAlpha(0);
  setScale(3);
  animate(this, 0.4, {.alpha = 1}, {.ease = ease::linear});
  animate(this, 0.5, {.scaleX = 1, .scaleY = 1});
  // The delay outlasts both animations above, so the two alpha changes don't overlap. By default,
  // hide() runs after 1 + 1.25 = 2.25 seconds.
  animate(this, fadeSeconds, {.alpha = 0}, {.delay = 1, .done = [this] { hide(); }});
}

void BattleNotification::hide() {
  Tween::stop(this);
  setVisible(false);
  // Dispatched on each call, whatever the banner announced.
  if (Character* player = Character::current())
    player->dispatch(TutorialEvent::TUTORIAL_BATTLE_3_STARTED);
}
