#include "ui/menu/MenuScreen.h"

#include "Droskans.h"
#include "Project.h"
#include "model/audio/AudioManager.h"
#include "model/character/CurrentPlayer.h"
#include "model/seasonal/Seasonal.h"
#include "model/starterPack/StarterPacks.h"
#include "model/tutorial/TutorialRailManager.h"
#include "model/variable/VariableBook.h"
#include "runtime/display/Stage.h"
#include "ui/assets/AssetLoader.h"
#include "ui/assets/SWFAsset.h"
#include "ui/basicwindow/BasicWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/game/GameContainer.h"
#include "ui/menu/DifficultySelect.h"
#include "ui/menu/GoodNews.h"
#include "ui/menu/MenuHud.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Memory.h"
#include "ui/utility/Pictures.h"
#include "ui/utility/TransitionScreen.h"

namespace {

struct PageRow {
  int id;
  int back = Page::PAGE_HOME;  // page that the back button opens
  bool hasPage = true;         // if false, the previous page stays visible
  bool snows = false;
};

const PageRow& rowOf(int id) {
  static constexpr PageRow rows[] = {
      {.id = Page::PAGE_HOME},
      {.id = Page::PAGE_EVENTS},
      {.id = Page::PAGE_QUEST, .snows = true},
      {.id = Page::PAGE_GUILD, .snows = true},
      {.id = Page::PAGE_SHOP},
      {.id = Page::PAGE_GUILD_ZONE, .back = Page::PAGE_GUILD, .snows = true},
      {.id = Page::PAGE_BATTLEFIELD, .back = Page::PAGE_GUILD, .hasPage = false},
      {.id = Page::PAGE_BATTLEFIELD_MAP, .back = Page::PAGE_BATTLEFIELD, .hasPage = false},
      {.id = MenuScreen::NO_PAGE, .hasPage = false},
  };
  const auto row = std::ranges::find(rows, id, &PageRow::id);
  if (row == std::end(rows)) throw std::invalid_argument("Unknown Page ID: " + std::to_string(id));
  return *row;
}

// Returns true if the player may open the page. Otherwise, the gate has shown the reason.
bool passesGate(int page) {
  const auto& gates = MenuOpeners::get().gates;
  const auto gate = gates.find(page);
  return gate == gates.end() || gate->second();
}

Weak<MenuScreen>& currentScreen() {
  static auto* screen = new Weak<MenuScreen>;
  return *screen;
}

}  // namespace

MenuScreen::MenuScreen() {
  currentScreen() = this;
  setVisible(false);  // the transition will show it

  hud_ = make<MenuHud>();
  add(hud_);
  backBtn().on(event::click, this, &MenuScreen::onBack);
  player().on(CharacterEvent::JOB_CHANGE, this, &MenuScreen::updateJobDisplays);
  checkIdleTimer();
  AudioManager::playMusic("theme");

  once(event::toStage, this, [this] {
    removeBattle();  // it may have started before this screen was shown
    loadScreen();
  });
}

MenuScreen::~MenuScreen() = default;

void MenuScreen::created() {
  hud_->addSuppliedPieces();
  for (const auto& hook : MenuOpeners::get().onCreate) hook(*this);
}

MenuScreen* MenuScreen::current() { return currentScreen().get(); }

void MenuScreen::remove() {
  if (isRemoved()) return;

  const KeepAlive keep;  // the caller may be a listener of an object that is removed here
  removeBattle();
  // Empty the map first, so that nothing can find a page that is being removed.
  const auto pages = std::exchange(pages_, {});
  for (const auto& [id, page] : pages) page->destroy();
  shownPage_ = nullptr;
  currentScreen() = {};

  GameSprite::remove();
  Util::runGarbageCollection();
}

void MenuScreen::removeBattle() {
  const Ref<GameSprite> battle = std::exchange(battleScreen_, nullptr);
  Util::removeObject(battle);
}

void MenuScreen::loadScreen() {
  const bool tutorialContinues = player().railManager()->loadNextStep(*player().zones());
  if (tutorialContinues) return;

  wipeIn();
  setPage(Page::PAGE_HOME);
}

void MenuScreen::wipeIn() {
  Loop::nextFrame(this, [this] {
    const auto wipe = make<TransitionScreen>(nullptr, this);
    wipe->once(event::complete, this, &MenuScreen::onTransitionComplete);
    Droskans::CONTAINER()->addToLayer(wipe, GameContainer::LAYER_TRANSITION);
  });
}

void MenuScreen::setPage(int id) { turnTo(id, Windows::CLOSE); }

void MenuScreen::giveUpPage() { turnTo(Page::PAGE_HOME, Windows::KEEP); }

void MenuScreen::turnTo(int id, Windows windows) {
  if (id == pageID_) return;
  const PageRow& row = rowOf(id);
  if (!passesGate(id)) return;

  const KeepAlive keep;  // the caller may be a button on the page that is removed here
  if (windows == Windows::CLOSE) DialogManager::clearForPage();
  Util::removeObject(seasonalOverlay_.get());
  leavePage();

  pageID_ = id;
  dispatch(PAGE_CHANGE);
  hud_->showFor(id);
  if (row.hasPage) openPage(id);
  if (row.snows) showSeasonalOverlay();
}

void MenuScreen::leavePage() {
  const Ref<Page> page = currentPage();
  if (!page) return;

  if (!page->persistant()) pages_.erase(pageID_);
  // A page that fills the screen stays visible until showInMenu() replaces it.
  if (page->windowed()) closeWindowedPage(*page);
}

void MenuScreen::openPage(int id) {
  const bool isStillShown = shownPage_ && shownPage_->page() == id;
  if (isStillShown) {
    // leavePage() has removed it from the map, but nothing has replaced it on the screen.
    pages_[id] = shownPage_;
    return;
  }

  if (!getPage(id)) createPage(id);
  const Ref<Page> page = getPage(id);
  if (page->windowed())
    showOverMenu(page);
  else
    showInMenu(page);
}

void MenuScreen::createPage(int id) {
  clearZoneWindow();
  const Ref<Page> page = MenuOpeners::get().pages.at(id)();
  page->on(event::clear, this, [this] { setPage(); });
  pages_[id] = page;
}

void MenuScreen::showInMenu(const Ref<Page>& page) {
  if (const Ref<Page> previous = std::exchange(shownPage_, page)) {
    if (!previous->persistant()) previous->destroy();
    previous->hide();
  }
  page->show();
  insert(page, 0);
}

// Replaces the main screen with a picture of it, and shows the page in front.
void MenuScreen::showOverMenu(const Ref<Page>& page) {
  Sprite& session = Droskans::PROJECT()->container();
  snapshot_ = Util::getBitmap(*this);
  session.insert(snapshot_, 0);
  detach();

  page->show();
  session.add(page);
}

void MenuScreen::closeWindowedPage(Page& page) {
  if (page.persistant())
    page.hide();
  else
    page.destroy();
  replaceSnapshot();
}

// Shows the main screen again instead of its picture.
void MenuScreen::replaceSnapshot() {
  Util::removeObject(snapshot_);
  snapshot_ = nullptr;
  Droskans::PROJECT()->container().insert(this, 0);
}

// Shows falling snow in winter. Clicks and the back key pass through it.
void MenuScreen::showSeasonalOverlay() {
  if (VariableBook::season() != Seasonal::SEASON_WINTER) return;

  const Ref<SWFAsset> snow = AssetLoader::getSWFAsset(Seasonal::OVERLAY_SNOW);
  snow->canDoBack = false;
  snow->standAtCenter();
  Util::disableInput(snow);
  seasonalOverlay_ = snow;
  DialogManager::showDialog(snow);
}

Page* MenuScreen::getPage(int id) const {
  const auto found = pages_.find(id);
  return found == pages_.end() ? nullptr : found->second.get();
}

void MenuScreen::clearPage(int id) {
  const Ref<Page> page = getPage(id);
  if (!page) return;

  pages_.erase(id);
  if (shownPage_ == page) shownPage_ = nullptr;

  const bool coversMenu = page->windowed() && id == pageID_;
  if (coversMenu) replaceSnapshot();
  page->remove();
}

void MenuScreen::onBack() {
  AudioManager::playClick();

  const bool closedWindow = DialogManager::goBack();
  if (closedWindow) {
    // Ignore the button for a moment. Otherwise, a double click would also leave the page.
    backBtn().letClicksThrough();
    return;
  }

  const int previousPage = pageID_;
  setPage(rowOf(previousPage).back);
  clearZoneWindow();
  if (previousPage == Page::PAGE_QUEST) reportBackHome();
}

// Completes the step of the tutorial in which the player opens the home page for the first time.
void MenuScreen::reportBackHome() {
  const TutorialRailManager& rails = *player().railManager();
  if (rails.homePageUnlocked()) return;

  TutorialRail& rail = *rails.getRail(TutorialRailManager::BATTLE_THREE_TRIGGERED_RAIL);
  rail.setLastScreen(getPage(Page::PAGE_HOME));
  backBtn().setVisible(true);

  constexpr bool waitForServer = true;
  rail.sendTutorialStepCompleteMessage(TutorialRail::BACK_HOME_STEP_ID, waitForServer);
}

bool MenuScreen::doBack() {
  if (battleScreen_) return battleScreen_->doBack();
  if (disabled()) return false;

  if (pageID_ != Page::PAGE_HOME)
    Util::click(&backBtn());
  else
    doClose();
  return true;
}

void MenuScreen::doClose() {
  if (zoneWindow())
    zoneWindow()->doBack();
  else
    Droskans::exitGame();
}

void MenuScreen::showZoneWindow(const Ref<GameSprite>& window) {
  clearZoneWindow();
  zoneWindow_ = window;

  // Forget the window as soon as it starts to close. Another window may have replaced it by then.
  const auto forget = [this, window = window.get()] {
    if (zoneWindow_ == window) zoneWindow_ = {};
  };
  window->once(BasicWindow::START_TWEEN, this, forget);
  window->once(event::close, this, forget);
  add(window);
}

void MenuScreen::clearZoneWindow() { Util::removeObject(zoneWindow()); }

// Offers a new starter pack a moment after a battle, as soon as the player is free.
void MenuScreen::checkStarterPack() {
  if (!player().starterPacks()->getNewPack()) return;

  const auto offer = [this] { hud_->offerStarterPack(); };
  Loop::later(1, this, [this, offer] { whenFree(this, offer); });
}

void MenuScreen::updateStarterPack() {
  if (!player().starterPacks()->getNewestStarterPackRef()) hud_->removeStarterPack();
}

DisplayObject& MenuScreen::backBtn() const { return *hud_->backBtn; }
PageButtonRow& MenuScreen::pageButtons() const { return *hud_->pageButtons; }
DifficultySelect& MenuScreen::zoneDifficultySelect() const { return *hud_->difficultySelect; }
MenuStarLevelTile& MenuScreen::menuStarLevelTile() const { return *hud_->starLevelTile; }
RevampedHomePageIcon& MenuScreen::chatButton() const { return *hud_->chatIcon; }
RevampedHomePageIcon& MenuScreen::drosksButton() const { return *hud_->heroesIcon; }
RevampedHomePageIcon& MenuScreen::mailBtn() const { return *hud_->mailIcon; }
GameSprite* MenuScreen::questButton() const { return hud_->questButton; }
GameSprite* MenuScreen::taskProgress() const { return hud_->taskBar; }
