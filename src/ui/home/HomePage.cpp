/*
 * Builds the home page from its artwork and keeps its signals current. The scene's children are
 * first made deaf to the pointer, and then four islands get hover effects and a click that
 * switches the page of the MenuScreen. Two groups of listeners do the rest: one rechecks the free
 * bag and marks the shop's sign, the other refreshes the pet tiles in the scene. The seasonal
 * background isn't loaded by the constructor but by a separate call to
 * updateBackgroundForSeasons().
 */
#include "ui/home/HomePage.h"

#include "Droskans.h"
#include "model/bundles/BundleChecker.h"
#include "model/character/CurrentPlayer.h"
#include "model/seasonal/Seasonal.h"
#include "model/variable/VariableBook.h"
#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "runtime/display/Motion.h"
#include "runtime/display/Stage.h"
#include "ui/assets/ImageLoader.h"
#include "ui/assets/WhenLoaded.h"
#include "ui/dialog/DialogManager.h"
#include "ui/home/HomePetTile.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/menu/MenuScreen.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Slot.h"

namespace {

const AtStartup registration([] {
  MenuOpeners::get().pages[Page::PAGE_HOME] = [] { return make<HomePage>(); };
});

// Stops the running tween first. Otherwise the growing and shrinking tweens would compete for the
// same scale when the pointer quickly enters and leaves an island.
void scaleTo(DisplayObject* object, double scale) {
  Tween::stop(object);
  animate(object, 0.3, {.scaleX = scale, .scaleY = scale}, {.ease = ease::backOut});
}

}  // namespace

HomePage::HomePage() : Page(PAGE_HOME, {.persistant = true, .windowed = false}) {
  Art::fill(*this, "HomePage");
  Sprite& scene = child<Sprite>("scene");
  scene.setPosition(Droskans::DEFAULT_CENTER);
  Util::anchor(&scene, Util::POSITION_CENTER);
  Util::coverScreen(&scene, 1);

  // Disable everything. openPageOnClick() enables the islands again.
  for (int i = 0; i < scene.count(); ++i) Util::disableInput(scene.at(i));
  openPageOnClick(eventsBtn(), PAGE_EVENTS);
  openPageOnClick(storyBtn(), PAGE_QUEST);
  openPageOnClick(guildBtn(), PAGE_GUILD);
  openPageOnClick(shopBtn(), PAGE_SHOP);

  // The check runs whenever the page reaches the stage and whenever BundleChecker reports a
  // change, so the badge also updates while the page is open.
  on(event::toStage, this, &HomePage::checkFreeBag);
  BundleChecker::internalDispatcher().on(event::change, this, &HomePage::checkFreeBag);

  on(event::toStage, this, &HomePage::updateIndicators);
  // The main screen must already exist when this page is constructed, because its current instance
  // is used here without a check.
  MenuScreen::current()->on(MenuScreen::NEW_JOB_FLAG, this, &HomePage::updateIndicators);
  player().on(CharacterEvent::PET_CHANGE, this, &HomePage::updateIndicators);
  player().on(CharacterEvent::TEAM_CHANGE, this, &HomePage::updateIndicators);
  player().on(CharacterEvent::EQUIPMENT_CHANGE, this, &HomePage::updateIndicators);
}

Sprite& HomePage::place(const char* name) const {
  return child<Sprite>("scene").child<Sprite>(name);
}

// Expects `place` to contain a child called "sign". Enables the pointer only for this island, so
// it has to run after the loop that disables the whole scene.
void HomePage::openPageOnClick(Sprite& place, int page) {
  place.mouseEnabled = place.handCursor = true;
  Util::addPressFeedback(&place, {.over = 18, .down = -12, .scale = 0.98});

  // The island's sign grows while the pointer is over the island.
  DisplayObject* sign = &place.child("sign");
  place.on(event::over, this, [sign] { scaleTo(sign, 1.12); });
  place.on(event::out, this, [sign] { scaleTo(sign, 1); });

  Util::onClick(place, this, [page] { MenuScreen::current()->setPage(page); });
}

// Looks only at direct children of the scene. The cast gives null for islands and other artwork,
// which are skipped.
void HomePage::updateIndicators() {
  const Sprite& scene = child<Sprite>("scene");
  for (int i = 0; i < scene.count(); ++i)
    if (auto* tile = dynamic_cast<HomePetTile*>(scene.at(i))) tile->updateIndicator();
}

void HomePage::updateBackgroundForSeasons() {
  Sprite& backdrop = place("placeholderBackground");
  backdrop.setVisible(true);
  const std::string url = Seasonal::getAssetURL(VariableBook::season(), Seasonal::ASSET_HOME_PAGE);
  const ImageLoader* picture = Util::showPicture(backdrop, url);

  // Don't show the page without its background.
  MenuScreen* menu = MenuScreen::current();
  // This has to happen before whenLoaded(). If the callback ran first, the screen would be made
  // visible and then hidden again for good.
  menu->setAlpha(0);
  whenLoaded(picture->imageAsset(), menu, [menu] {
    DialogManager::hideLoading();
    menu->setAlpha(1);
  });
}

// Passes `available` on in both cases, so the glow and the badge are also removed once there is no
// free bag.
void HomePage::checkFreeBag() {
  const bool available = BundleChecker::isFreeBagAvailable();
  Sprite& sign = shopBtn().child<Sprite>("sign");
  Util::setGlow(&sign.child("board"), available);
  // Move the badge inwards, so that it stays on the screen even in a portrait window.
  Util::setBadge(&sign, available, {.fromRight = 22});
}
