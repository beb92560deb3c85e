#include "ui/zone/ZonePage.h"

#include "Droskans.h"
#include "Project.h"
#include "dalcs/CharacterDALC.h"
#include "dalcs/GameDALC.h"
#include "events/battle/BattleEvent.h"
#include "model/character/CurrentPlayer.h"
#include "model/tutorial/TutorialRailManager.h"
#include "model/zone/ZoneBook.h"
#include "model/zone/Zones.h"
#include "runtime/core/AtStartup.h"
#include "runtime/display/Stage.h"
#include "ui/assets/Asset.h"
#include "ui/assets/AssetLoader.h"
#include "ui/assets/WhenLoaded.h"
#include "ui/dialog/DialogManager.h"
#include "ui/game/GameContainer.h"
#include "ui/menu/DifficultySelect.h"
#include "ui/menu/GoodNews.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/menu/MenuScreen.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/MapScroll.h"
#include "ui/utility/Panel.h"
#include "ui/zone/RevampedZoneWindow.h"
#include "ui/zone/ZoneTile.h"

namespace {

const AtStartup registration([] {
  MenuOpeners::get().pages[Page::PAGE_QUEST] = [] { return make<ZonePage>(); };
  // Preload the map, because it is the largest picture and usually the first one that players need.
  MenuOpeners::get().onCreate.push_back(
      [](MenuScreen&) { AssetLoader::preload({ZoneBook::worldRef()->getAsset()}); });
});

MenuScreen& menu() { return *MenuScreen::current(); }

// Returns the current rail of the opening tutorial, or null if the player may already go home.
const TutorialRail* openingRail() {
  const TutorialRailManager& rails = *player().railManager();
  return rails.homePageUnlocked() ? nullptr : rails.getActiveRail();
}

// Returns true if the tutorial only continues after the player has won the third battle.
bool awaitsThirdBattle() {
  const TutorialRail* rail = openingRail();
  if (!rail || rail->railID() < TutorialRailManager::BATTLE_THREE_TRIGGERED_RAIL) return false;
  return player().zones()->storyWins(TutorialRail::ZONE_ONE, TutorialRail::BATTLE_THREE) <= 0;
}

void hideBackButtonInTutorial() {
  const TutorialRail* rail = openingRail();
  if (!rail) return;

  const bool onMainRail = rail->railID() < TutorialRailManager::BATTLE_THREE_TRIGGERED_RAIL;
  if (onMainRail || awaitsThirdBattle()) menu().backBtn().setVisible(false);
}

bool isRevealingZone() {
  const Page* map = menu().getPage(Page::PAGE_QUEST);
  return map && dynamic_cast<const ZonePage&>(*map).isOpening();
}

const bool holdsNews = holdNewsWhile(isRevealingZone);

}  // namespace

ZonePage::ZonePage()
    : Page(PAGE_QUEST, {.persistant = true, .windowed = false}),
      asset_(AssetLoader::getAsset(ZoneBook::worldRef()->getAsset())),
      panel_(make<Panel>()),
      container_(make<GameContainer>()),
      scroll_(make<MapScroll>(*panel_)) {
  add(panel_).add(container_);
  followGame();
  loadMap();
}

ZonePage::~ZonePage() = default;

// Keeps the page up to date while the player fights, selects a difficulty or does the tutorial.
void ZonePage::followGame() {
  on(event::toStage, this, &ZonePage::onShown);
  menu().on(BattleEvent::BATTLE_CLOSED, this, &ZonePage::onBattleClosed);
  menu().zoneDifficultySelect().on(event::change, this, &ZonePage::onDifficultyChange);
  GameDALC::on(GameDALCEvent::ENTER_BATTLE, this,
               [this] { completedZones_ = countCompletedZones(); });
  CharacterDALC::on(CharacterDALCEvent::UPDATE_TUTORIAL_STATUS, this,
                    &ZonePage::onTutorialProgress);
}

void ZonePage::loadMap() {
  if (asset_ && !asset_->loaded()) DialogManager::showLoading();
  whenLoaded(asset_, this, [this] {
    build();
    DialogManager::hideLoading();
  });
}

void ZonePage::build() {
  if (asset_) showMap();
  for (const Record<ZoneRef>& zone : ZoneBook::records()) {
    if (!zone) continue;  // some ids aren't in use
    const auto tile = make<ZoneTile>(zone);
    tiles_.push_back(tile);
    container_->addToLayer(tile, zone->layer());
  }
  completedZones_ = countCompletedZones();

  scroll_->on(event::change, this, &ZonePage::updateVisibility);
  fitScreen();
  Droskans::STAGE()->on(event::resize, this, &ZonePage::fitScreen);
  if (const ZoneTile* last = getTile(player().zoneID())) scrollToZone(*last);
}

void ZonePage::showMap() {
  // Keep the page only if the map has loaded. If it hasn't, the next visit tries again.
  const bool hasLoaded = asset_->object() != nullptr;
  persistant_ = hasLoaded;
  Util::disableInput(asset_);
  container_->insert(asset_, 0);

  // The picture's resolution may be higher than the size of the world.
  const Point world = worldSize();
  asset_->setSize(world.x, world.y);
}

// Returns the size of the world. If the catalogue doesn't specify a width or height, uses the
// picture's.
Point ZonePage::worldSize() const {
  const ZoneWorldRef& world = *ZoneBook::worldRef();
  const DisplayObject* shown = asset_ ? asset_->object() : nullptr;
  const Rect picture = shown ? shown->bounds() : Droskans::BOUNDS();

  const double width = world.width() > 0 ? world.width() : picture.width;
  const double height = world.height() > 0 ? world.height() : picture.height;
  return {width, height};
}

// Scales the map to the height of the screen, or to its width if the map would be too narrow.
void ZonePage::fitScreen() {
  const Rect screen = Droskans::BOUNDS();
  const Point world = worldSize();
  const double scale = std::max(screen.height / world.y, screen.width / world.x);
  container_->setScale(scale);
  container_->setY((screen.height - world.y * scale) / 2);

  panel_->setSize(screen.width, screen.height);
  panel_->addBG();
  scroll_->setWidth(world.x * scale);
}

void ZonePage::updateVisibility() {
  for (const Ref<ZoneTile>& tile : tiles_) tile->setVisible(panel_->withinBounds(tile));
}

void ZonePage::scrollToZone(const ZoneTile& tile, double seconds) {
  scroll_->moveTo(tile.x() * container_->scaleX(), panel_->width() / 2, seconds);
}

ZoneTile* ZonePage::getTile(int zoneID) const {
  for (const Ref<ZoneTile>& tile : tiles_)
    if (tile->zoneRef()->id() == zoneID) return tile;
  return nullptr;
}

void ZonePage::update() {
  for (const Ref<ZoneTile>& tile : tiles_)
    if (tile != newlyOpen_) tile->update();
}

// If the map is visible, hides the change behind a flash.
void ZonePage::onDifficultyChange() {
  const auto change = [this] {
    for (const Ref<ZoneTile>& tile : tiles_) tile->createTimerAndTile();
  };
  if (!stage()) return change();

  constexpr double radius = 700, delay = 0;
  constexpr Color black = 0x000000;
  Util::flashyCircle(this, radius, delay, black);
  Loop::later(0.5, this, change);
}

// Counts the zones whose story the player has completed.
int ZonePage::countCompletedZones() const {
  int count = 0;
  for (const Ref<ZoneTile>& tile : tiles_) {
    const auto story = tile->zoneRef()->getDifficulty(ZoneDifficultyRef::TYPE_STORY);
    if (player().zones()->zoneIsCompleted(story)) ++count;
  }
  return count;
}

void ZonePage::onBattleClosed() {
  const int completedBefore = completedZones_;
  completedZones_ = countCompletedZones();
  if (completedZones_ > completedBefore) unlockNextZone();
  update();
  hideBackButtonInTutorial();
}

// Called when the player has completed a zone, which unlocks the next one.
void ZonePage::unlockNextZone() {
  // Players complete zones in the order of the tiles, so the next one follows the completed ones.
  const int next = completedZones_;
  newlyOpen_ = valueAt(tiles_, next);
  if (!newlyOpen_) return;

  menu().clearZoneWindow();
  openZone();
}

// Reveals the new zone as soon as the player can see the map.
void ZonePage::openZone() {
  const bool canSeeMap = menu().pageID() == PAGE_QUEST && isFree(menu());
  if (!canSeeMap) return Loop::nextFrame(this, [this] { openZone(); });

  constexpr double duration = 4, scrollTime = 2;  // seconds
  opening_ = true;
  Loop::later(duration, this, [this] { opening_ = false; });

  const Ref<ZoneTile> opened = std::exchange(newlyOpen_, nullptr);
  scrollToZone(*opened, scrollTime);
  opened->playUnlockTransition();
  Droskans::PROJECT()->dispatch(
      BattleEvent(BattleEvent::BATTLE_ZONE_COMPLETE, {.zone = opened->zoneRef()}));
}

void ZonePage::onShown() {
  // Do nothing when the main screen reappears after a battle.
  if (menu().battleScreen()) return;

  menu().displayNewJobFlag();
  hideBackButtonInTutorial();
  if (awaitsThirdBattle() && !menu().zoneWindow())
    RevampedZoneWindow::open(ZoneBook::getStarterZone());
}

// Shows the back button if the tutorial ends while this page is open.
void ZonePage::onTutorialProgress() {
  if (menu().pageID() == PAGE_QUEST && player().railManager()->homePageUnlocked())
    menu().backBtn().setVisible(true);
}
