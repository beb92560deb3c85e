/*
 * Shows five stars that light up under the pointer, and turns a click into a rating. Any rating is
 * recorded as done and closes the window; its height then decides which page opens.
 */
#include "ui/home/RevampedGameRatingWindow.h"

#include "Droskans.h"
#include "model/app/AppInfo.h"
#include "model/utility/SaveState.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/WebPage.h"
#include "ui/utility/Clicks.h"

namespace {

constexpr int maxStars = 5;
constexpr int satisfiedStars = 4;  // smallest rating of a satisfied player

DisplayObject& star(const Sprite& panel, int number) {
  return panel.child("star" + std::to_string(number));
}

// Stars up to `stars` are opaque and the others faint: with 3, stars 1 to 3 get alpha 1, and 4 and
// 5 get 0.25.
void lightStars(const Sprite& panel, int stars) {
  for (int i = 1; i <= maxStars; ++i) star(panel, i).setAlpha(i <= stars ? 1 : 0.25);
}

}  // namespace

RevampedGameRatingWindow::RevampedGameRatingWindow() : BasicWindow({.title = "RATE THE GAME!"}) {
  const Ref<Sprite> panel = Art::create("GameRatingWindow");
  setContent(panel);

  for (int i = 1; i <= maxStars; ++i) {
    DisplayObject& button = star(*panel, i);
    // Captures a plain pointer, because a Ref would make the panel keep itself alive through the
    // listeners of its own stars.
    button.on(event::over, this, [panel = panel.get(), i] { lightStars(*panel, i); });
    button.on(event::out, this, [panel = panel.get()] { lightStars(*panel, maxStars); });
    Util::onClick(button, this, [this, i] { rateGame(i); });
  }
}

void RevampedGameRatingWindow::rateGame(int stars) {
  Droskans::SAVE_STATE().setRated(true);
  // The code below uses only the parameter and no members, so it still works if this releases the
  // window.
  remove();

  if (stars >= satisfiedStars)
    DialogManager::showPlatform();
  else
    showWebPage(AppInfo::SUPPORT_URL());
}
