/*
 * Writes the player's arena standing into the text fields of its artwork. populateWithData() sets
 * all four at once, while each setNew...() method changes one of them through turnTo(), which
 * fades the old text out and the new one in. Both ways build their text in the same manner, so a
 * value looks the same before and after an animation.
 */
#include "ui/arena/CurrentArenaInfoPanel.h"

#include "model/event/EventPlayerInfo.h"
#include "model/event/EventRewards.h"
#include "runtime/art/Art.h"
#include "runtime/display/Motion.h"
#include "ui/utility/Captions.h"
#include "utility/Format.h"

namespace {

std::string streakLine(int streak) { return "WIN STREAK: " + std::to_string(streak); }
std::string multiplierLine(double value) { return "MULTIPLIER: x" + multiplierText(value); }
std::string goalLine(int goal) {
  // MAXED_OUT is a marker and not a number of points, so it must not be formatted as one.
  return goal == EventRewards::MAXED_OUT ? "Reached Max Goal" : Util::numberFormat(goal);
}

}  // namespace

CurrentArenaInfoPanel::CurrentArenaInfoPanel(int streak, double multiplier, int points,
                                             int nextGoal) {
  Art::fill(*this, "CurrentArenaInfoPanel");
  populateWithData(streak, multiplier, points, nextGoal);
}

void CurrentArenaInfoPanel::populateWithData(int streak, double multiplier, int points,
                                             int nextGoal) {
  Util::setFittedText(child<TextField>("winStreakTxt"), streakLine(streak));
  Util::setFittedText(child<TextField>("multiplierTxt"), multiplierLine(multiplier));
  Util::setFittedText(child<TextField>("currentPointsTxt"), Util::numberFormat(points));
  Util::setFittedText(child<TextField>("nextPointsTxt"), goalLine(nextGoal));
}

void CurrentArenaInfoPanel::setNewWinStreak(int streak, double delay) {
  turnTo("winStreakTxt", streakLine(streak), delay);
}

void CurrentArenaInfoPanel::setNewMultiplier(double multiplier, double delay) {
  turnTo("multiplierTxt", multiplierLine(multiplier), delay);
}

void CurrentArenaInfoPanel::setNewCurrent(int points, double delay) {
  turnTo("currentPointsTxt", Util::numberFormat(points), delay);
}

void CurrentArenaInfoPanel::setNewNext(int nextGoal, double delay) {
  turnTo("nextPointsTxt", goalLine(nextGoal), delay);
}

// Swaps the text in two steps. After the delay, the field stretches to double height and fades out
// within 0.25 s; then `show` writes the text and fades it in over 0.5 s. With a delay of 0.5, the
// text changes after 0.75 s and is fully visible after 1.25 s.
void CurrentArenaInfoPanel::turnTo(const char* name, const std::string& text, double delay) {
  TextField* field = &child<TextField>(name);
  // The text is copied, because the callback runs after this method has returned.
  const auto show = [field, text] {
    // Undoes the stretching from the first step, or the new text would stay at double height.
    field->setScaleY(1);
    Util::setFittedText(*field, text);
    animate(field, 0.5, {.alpha = 1});
  };
  animate(field, 0.25, {.scaleY = 2, .alpha = 0}, {.delay = delay, .done = show});
}
