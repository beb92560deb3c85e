#include "ui/home/RevampedGameRatingWindow.h"

#include "Droskans.h"
#include "model/app/AppInfo.h"
#include "model/utility/SaveState.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/WebPage.h"
#include "ui/utility/Clicks.h"

namespace {

constexpr int maxStars = 5, contentStars = 4;

DisplayObject& star(const Sprite& panel, int number) {
  return panel.child("star" + std::to_string(number));
}

void light(const Sprite& panel, int stars) {
  for (int i = 1; i <= maxStars; ++i) star(panel, i).setAlpha(i <= stars ? 1 : 0.25);
}

}  // namespace

RevampedGameRatingWindow::RevampedGameRatingWindow() : BasicWindow({.title = "RATE THE GAME!"}) {
  const Ref<Sprite> panel = Art::create("GameRatingWindow");
  for (int i = 1; i <= maxStars; ++i) {
    star(*panel, i).on(event::over, this, [panel = panel.get(), i] { light(*panel, i); });
    star(*panel, i).on(event::out, this, [panel = panel.get()] { light(*panel, maxStars); });
    Util::onClick(star(*panel, i), this, [this, i] { rateGame(i); });
  }
  setContent(panel);
}

void RevampedGameRatingWindow::rateGame(int stars) {
  Droskans::SAVE_STATE().setRated(true);
  remove();
  if (stars >= contentStars)
    DialogManager::showPlatform();
  else
    showWebPage(AppInfo::SUPPORT_URL());
}
