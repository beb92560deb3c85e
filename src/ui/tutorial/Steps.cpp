#include "ui/tutorial/Steps.h"

#include "Droskans.h"
#include "dalcs/CharacterDALC.h"
#include "events/battle/BattleEvent.h"
#include "model/character/CurrentPlayer.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/job/Jobs.h"
#include "model/zone/ZoneBook.h"
#include "runtime/core/AtStartup.h"
#include "runtime/core/Loop.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/DialogPopup.h"
#include "ui/menu/GoodNews.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/menu/MenuScreen.h"
#include "ui/zone/RevampedZoneWindow.h"

namespace Steps {

MenuScreen& menu() { return *MenuScreen::current(); }

TutorialRailManager& rails() { return *player().railManager(); }

// Postpones celebrations until after the free summon, so that they don't interrupt the guide.
static const bool holdsNews = holdNewsWhile(
    [] { return !rails().tutorialComplete() && !player().jobs()->isJobComplete(SUMMON_JOB); });

// Returns the rail if it still has steps to report, or else null.
static TutorialRail* openRail(int rail) {
  const bool isOpen = Character::current() && !rails().isRailCompleted(rail);
  return isOpen ? rails().getRail(rail) : nullptr;
}

void report(int rail, int step) {
  if (const TutorialRail* open = openRail(rail)) open->sendTutorialStepCompleteMessage(step);
}

void reportAndWait(int rail, int step) {
  constexpr bool showLoading = true;
  if (const TutorialRail* open = openRail(rail))
    open->sendTutorialStepCompleteMessage(step, showLoading);
}

void loadPage(int page) {
  if (!menu().visible()) menu().wipeIn();
  menu().setPage(page);
}

void openStarterZone() {
  menu().setPage(Page::PAGE_QUEST);
  if (!menu().zoneWindow()) RevampedZoneWindow::open(ZoneBook::getStarterZone());
}

namespace {

// Shows why a tutorial step couldn't be reported, and tries again when the player closes the
// message.
void onReportFailed(int error, const Object* owner, std::function<void()> again) {
  if (Droskans::DISCONNECTED()) return;

  if (const Ref<RevampedDialogWindow> message = DialogManager::showErrorCode(error))
    message->once(event::close, owner, [=] { Loop::nextFrame(owner, again); });
}

// Returns true for the message that confirms the end of the first part of the tutorial.
bool endsFirstRail(const ServerObject& message) {
  return message.has(EsConstants::TUTORIAL_IS_COMPLETED) &&
         message.getInteger(EsConstants::RAIL_ID, 0) == MAIN_RAIL;
}

// Starts the second part of the tutorial when the server confirms the end of the first one, unless
// a battle is still open.
void awaitSecondRail(MenuScreen& screen) {
  const auto startSecondRail = [&screen](DALCEvent& message) {
    if (endsFirstRail(message.esob) && !screen.battleScreen())
      rails().continueTutorialRail(screen.getPage(Page::PAGE_QUEST));
  };
  CharacterDALC::on(CharacterDALCEvent::UPDATE_TUTORIAL_STATUS, &screen, startSecondRail);
}

bool isHomeAfterTutorial(const MenuScreen& screen) {
  const bool isHome = screen.pageID() == Page::PAGE_HOME && !screen.battleScreen();
  return isHome && Character::current() && rails().tutorialComplete();
}

// The player's first return to the home page after the tutorial.
struct FirstReturn {
  MenuScreen& screen;
  bool isOver = false;

  // Shows the sign-in reward if the player has just returned.
  void check() {
    if (isOver || !isHomeAfterTutorial(screen)) return;
    isOver = true;
    screen.onTransitionComplete();  // asks the server for the reward
  }
};

// Shows the sign-in reward when the player first returns to the home page, either from another page
// or from a battle.
void awaitTutorialEnd(MenuScreen& screen) {
  const auto firstReturn = std::make_shared<FirstReturn>(screen);
  const auto checkInNextFrame = [&screen, firstReturn] {
    Loop::nextFrame(&screen, [firstReturn] { firstReturn->check(); });
  };
  screen.on(MenuScreen::PAGE_CHANGE, &screen, checkInNextFrame);
  screen.on(BattleEvent::BATTLE_CLOSED_TRANSITION_COMPLETE, &screen, checkInNextFrame);
}

void registerStoryStep() {
  TutorialRail::setAction(MAIN_RAIL, TutorialRail::STORY_PANEL_STEP_ID,
                          TutorialAction::on<DialogPopup>(DialogPopup::loadTutorialDialogPopup,
                                                          DialogPopup::doStoryStep));
}

void registerNameStep() {
  TutorialAction action = TutorialAction::on<MenuScreen>(
      MenuScreen::createNamePopup, [](MenuScreen*) { MenuScreen::createNamePopup(); });
  action.find = MenuScreen::current;
  TutorialRail::setAction(MAIN_RAIL, TutorialRail::NAME_PANEL_STEP_ID, action);
}

void onMenuCreated(MenuScreen& screen) {
  if (rails().tutorialComplete()) return;
  awaitSecondRail(screen);
  awaitTutorialEnd(screen);
}

const AtStartup registration([] {
  TutorialRail::services = {.doLoadZonePageInTutorial = [] { loadPage(Page::PAGE_QUEST); },
                            .removeOracle = Oracle::removeOracle,
                            .trackEventOnce = GameAnalytics::trackOnce,
                            .reportFailed = onReportFailed};
  MenuOpeners::get().onCreate.push_back(onMenuCreated);
  registerStoryStep();
  registerNameStep();
});

}  // namespace

}  // namespace Steps
